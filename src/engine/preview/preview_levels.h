// Measurements on the 16-bit samples of a deep preview, as its file has them: darkest and brightest
// places, histograms, film base. The conversion of negatives is set up with them. Without a deep
// preview nothing is answered. Where `frame` is null, the whole preview counts.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "engine/raw/camera_color.h"

namespace qm {

struct FrameSettings;
struct PreviewGeometry;
struct PreviewPicture;

using DeepColor = std::array<uint16_t, 3>;  // red, green, blue

struct ChannelLevels {
    DeepColor lows{0, 0, 0};
    DeepColor highs{65535, 65535, 65535};
};

// The darkest and the brightest level of each channel that is left when so large fractions of the
// samples are left out. Long bluish bands, as film holders leave them, don't count.
struct LevelFractions {
    double dark = 0;
    double bright = 0;
};
std::optional<ChannelLevels> MeasureFrameMinMax(const FrameSettings* frame,
                                                LevelFractions leftOut = {}, int insetPercent = 0);

// The pixels with the smallest and the largest mean of channels, each stretched from `levels`;
// pixels outside of those don't count.
struct PreviewExtremes {
    DeepColor darkest{};
    DeepColor brightest{};
};
std::optional<PreviewExtremes> FindPreviewExtremes(const FrameSettings* frame,
                                                   const ChannelLevels& levels = {});

struct PreviewHistogramOptions {
    size_t bins = 256;
    bool stretches = false;  // from the darkest to the brightest level of each channel
    double gamma = 1;
    bool isReversed = false;
};
struct PreviewHistograms {
    std::vector<int32_t> average;
    std::vector<int32_t> red;
    std::vector<int32_t> green;
    std::vector<int32_t> blue;
    int64_t pixels = 0;
};
std::optional<PreviewHistograms> BuildPreviewHistograms(const FrameSettings* frame,
                                                        const PreviewHistogramOptions& options);

// A frame that the preview shows in part only can't be measured there.
bool IsWholeFrameShown(const FrameSettings& frame, const PreviewGeometry& preview);

// Film base of a frame: low and high of master, red, green and blue, as parts of the full range.
// `darkFraction` of the samples may be darker than the low ones. Also for a picture that isn't the
// shown one.
std::optional<std::array<float, 8>> MeasureFrameWhiteBlack(const PreviewPicture& picture,
                                                           const PreviewGeometry& geometry,
                                                           const FrameSettings& frame,
                                                           double darkFraction);

// Means over an area in inches, of what the camera saw, and over the cells of a grid on it, row by
// row. `marginX` and `marginY`, below 1, are the parts of a cell that are left out.
std::optional<ChannelAverages> MeasurePreviewArea(const DoubleRect& area,
                                                  const AverageOptions& options = {});
std::optional<std::vector<ChannelAverages>> MeasurePreviewGrid(const DoubleRect& area, int columns,
                                                               int rows, double marginX,
                                                               double marginY);

}  // namespace qm
