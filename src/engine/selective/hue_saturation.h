// Saturation by hue: six values of a frame that raise or lower the colourfulness of reds, yellows,
// greens, cyans, blues and magentas. They are computed from how colourful the picture is, and reach
// the pixels as a table of the six-colour kernel.
#pragma once

#include <array>
#include <cstdint>

#include "engine/selective/correction_tables.h"

namespace qm {

constexpr int kHueSectors = 6;  // red, yellow, green, cyan, blue, magenta

// Pixels of a picture by hue sector and by colourfulness 0-255.
struct HueSectorHistograms {
    std::array<std::array<int32_t, 256>, kHueSectors> counts{};
    std::array<int32_t, kHueSectors> pixels{};
};

using HueColorfulness = std::array<int32_t, kHueSectors>;
// How colourful the sectors are, 0-255. They share one value: the correction keeps the balance of
// the hues.
HueColorfulness ComputeHueSectorColorfulness(const HueSectorHistograms& histograms);

// Percentages -25 .. 200 that bring the measured amounts towards a target, which `strength`
// -50 .. 50 moves. Amounts below 1 become 1.
std::array<int16_t, kHueSectors> ComputeSixColorAdjustments(HueColorfulness& measured,
                                                            int strength);

bool HasSixColorAdjustments(const std::array<int16_t, kHueSectors>& values);

// The table for `ApplySixColorTable`; without entries when all values are 0.
SixColorTableRecord PrepareGlobalColorCorrection(const std::array<int16_t, kHueSectors>& values);

}  // namespace qm
