// How many pixels a frame of the current image becomes: the resolutions and scales that people
// choose from, and the output size that follows from a frame's settings.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "engine/image/image_info.h"
#include "platform/base/types.h"

namespace qm {

struct CurrentImage;
struct FrameSettings;
struct ScanLimits;

// Pixels per inch that a picture is offered at, ascending: 50, 100, 200 and so on with the
// picture's own resolution among them, up to five times that.
std::vector<int32_t> BuildResolutionSteps(const ImageInfo& info);

// Scales, in percent of the frame's size, that the person can choose.
constexpr int kMinimumScalePercent = 10;
int MaximumScalePercent(const CurrentImage& image);
// The same and the picture's extent, for those who don't know pictures.
ScanLimits GetScanLimits(const CurrentImage& image);

// The frame's resolution step and percentage, its place in output pixels, and its output size. The
// image can't be made, and the size in the frame is cut, when the answer is false: it is too large,
// or no image is open.
bool ChooseResolutionSteps(FrameSettings& frame);
int32_t SourceScanResolutionForFrame(const FrameSettings& frame);

// Output pixels per inch.
struct OutputScale {
    double x = 0;
    double y = 0;

    SIZE SizeOf(const DoubleRect& area) const;
    SIZE WholeImage() const;  // at least one pixel a side
};
OutputScale GetOutputScale(const FrameSettings& frame);

}  // namespace qm
