// The picture that the session works with, and what was found out about its file when it was
// opened. Windows and tools read `gCurrentImage`; only the functions of this file and of
// `source_session.h` change it. The file isn't kept open.
//
// For every picture the program offers negatives, automatic sharpening and the light table; what
// only scanners have (focus, lamps, exposure, adapters) is offered for none.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/double_rect.h"
#include "formats/image_info.h"
#include "pipeline/image_profile.h"
#include "pipeline/orientation.h"

namespace qm {

struct FrameSettings;

struct CurrentImage {
    std::string path;  // absolute; empty before the first image
    // Resolutions are between 1 and 32767 also when the file has none.
    ImageFileInfo info;
    // The small picture that the file holds beside the full one and that may stand in for it.
    std::optional<ImageInfo> reducedInfo;
    bool isDeep = false;  // more than 8 bits a sample
    bool isCameraRaw = false;
    bool isRawCameraKnown = false;
    bool hasInfrared = false;
    int32_t infraredChannelCode = 0;

    // Pixels per inch that the person can choose from, ascending.
    std::vector<int32_t> resolutionSteps;
    // Full extent in inches.
    double width = 0;
    double height = 0;

    ImageProfileAssignment profile;
    // Newly chosen: the main window makes its preview, and then clears this.
    bool needsPreview = false;
};
extern CurrentImage gCurrentImage;

// Scales, in percent of the frame's size, that the person can choose.
constexpr int kMinimumScalePercent = 10;
int MaximumScalePercent(const CurrentImage& image);

// 50, 100, 200 and so on with the picture's own resolution among them, up to five times that.
std::vector<int32_t> BuildResolutionSteps(const ImageInfo& info);

// Reads all that a `CurrentImage` holds but for the profile's assignment. Answers a ReadResult.
int DescribeImageFile(const std::string& path, CurrentImage& image);

// Makes a file the current image. With `select` it also becomes the current entry of the source
// list, and a failure is shown. False, and nothing changed, when it can't be opened.
bool SourceOpenImage(const std::string& path, bool select);
void CloseCurrentImage();

// Brings `gFrameSource` up to date with the current image, the entry of the source list and the
// preview's orientation. Call it after the orientation was set in another way than by opening.
void UpdateFrameSource();

// Horizontal, in pixels per inch; 0 without an image.
int32_t GetSourceXResolution();
// Nothing when the file stores none; camera raw pictures are linear.
std::optional<double> SourceGetImageGamma();

// The frame's resolution step and percentage, its place in output pixels, and its output size. The
// image can't be made, and the size is cut, when the answer is false: a side would have more than
// 65,535 pixels.
bool ChooseResolutionSteps(FrameSettings& frame);
// The part of that which an area in inches decides.
bool SourceSetScanArea(const DoubleRect& area, FrameSettings& frame);
int32_t SourceScanResolutionForFrame(const FrameSettings& frame);

}  // namespace qm
