// Tables of selective colour correction, made from the percentages that people set: one form for
// the six colours, one for the twelve colour ranges. The kernels in "selective/apply_corrections.h"
// run pixels through them; selective layers, the global saturation correction, the conversion to
// grey and the calibration correction all use them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/selective/layer_mask.h"

namespace qm {

// The six colours, in the order of rows and columns of every table. As a component, a colour is
// what a positive value adds to the pixel.
enum SelectiveColor { kRed, kGreen, kBlue, kCyan, kMagenta, kYellow };

constexpr int kColorRanges = 12;  // 30 degrees of hue each: red, orange, yellow ... rose
constexpr int kColorComponents = 6;

// Tables hold percentages of up to 32,767, beyond any that make sense.
int16_t ToPercentage(int value);

// What happens to the pixels of one colour or colour range.
struct ColorClassTable {
    std::array<float, kColorComponents> factors{};  // percentage / 100 of each component
    // For each amount of the colour in a pixel of 8 bits: what is added to its cyan, magenta and
    // yellow by all components together; the fourth number is 0.
    std::array<std::array<int32_t, 4>, 256> steps{};
    bool isActive = false;  // any factor isn't 0
};

// A correction in prepared form; without tables it changes nothing.
template <int Classes>
struct CorrectionRecord {
    std::vector<ColorClassTable> tables;  // one for each of `Classes`, or none
    LayerMask mask;

    bool IsNeutral() const { return tables.empty(); }
};
using SixColorTableRecord = CorrectionRecord<kColorComponents>;
using RangeCorrectionRecord = CorrectionRecord<kColorRanges>;

// Rewrites amounts of red, green and blue as the two of cyan, magenta and yellow that they stand
// for, in each range that already has one of those two.
std::array<int16_t, 72> NormaliseRangeTable(std::span<const int16_t, 72> percentages);

// Rows of the percentages are colours or ranges, columns are components.
SixColorTableRecord BuildSixColorTables(std::span<const int16_t, 36> percentages);
RangeCorrectionRecord BuildSelectiveColorTables(std::span<const int16_t, 72> percentages);

}  // namespace qm
