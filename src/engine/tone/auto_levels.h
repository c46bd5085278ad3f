// The automatic adjustment of a frame: from the histograms of its picture to shadow and highlight
// points, middle tones and contrast of its channels. The palette's automatic command, the pass over
// whole images and the removal of colour casts use it; whoever has the preview counts the pixels.
#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "engine/tone/motive_presets.h"

namespace qm {

struct FrameSettings;
struct GeneralSettings;

// All five count the same pixels.
struct LevelHistograms {
    enum { kGrey, kRed, kGreen, kBlue, kMean };  // the mean is (red + green + blue) / 3
    std::array<std::array<int32_t, 256>, 5> counts{};
};

struct AutoLevelsInput {
    // For the removal of colour casts: each channel gets its own points, and the master tone record
    // stays.
    bool levelsOnly = false;
    bool fromCamera = false;
    bool transparent = false;    // film originals
    bool fullToneRange = false;  // more than 8 bits a sample
    CastChoice cast;
    // How far the middle tones of dark and of bright pictures are moved.
    float lightBaseFactor = -3;
    float shadowBaseFactor = 3;
    // Mean colour of the pixels whose level lies in low .. high; the level is the grey value or the
    // mean of the three samples. Black when there are none. Given only when the points shall follow
    // the colours of the brightest and darkest places instead of each channel's own histogram.
    std::function<std::array<uint8_t, 3>(int low, int high, bool byGreyValue)> measureColor;
};

// False when there are no pixels: the frame's tones then stay. `motives` holds the stored motives.
bool ComputeAutoLevels(const LevelHistograms& histograms, const AutoLevelsInput& input,
                       const GeneralSettings& settings, const ResourceFile& motives,
                       FrameSettings& frame);

}  // namespace qm
