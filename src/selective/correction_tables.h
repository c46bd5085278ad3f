// Tables of selective colour correction, made from the percentages that people set: one form for
// the six colours, one for the twelve colour ranges. The kernels in "selective/apply_corrections.h"
// run pixels through them; selective layers, the global saturation correction, the conversion to
// grey and the calibration correction all use them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "selective/layer_mask.h"

namespace qm {

// The six colours, in the order of rows and columns of every table. As a component, a colour is
// what a positive value adds to the pixel.
enum SelectiveColor { kRed, kGreen, kBlue, kCyan, kMagenta, kYellow };

constexpr int kColorRanges = 12;  // 30 degrees of hue each: red, orange, yellow ... rose
constexpr int kColorComponents = 6;

// The effect of one cell of a 6 x 6 table that isn't zero.
struct SixColorTableEntry {
    int32_t color = 0;                  // the SelectiveColor that selects the pixels
    int32_t component = 0;              // the SelectiveColor that is added
    float factor = 0;                   // percentage / 100
    std::array<int16_t, 256> deltas{};  // what is added for each amount of the colour, 8 bits
};

// Without entries nothing is corrected.
struct SixColorTableRecord {
    std::vector<SixColorTableEntry> entries;
    LayerMask mask;
};

struct RangeTableEntry {
    float factor = 0;  // percentage / 100
    std::array<int16_t, 256> deltas{};
};

// Holds 72 entries, range by range, or none.
struct RangeCorrectionRecord {
    std::vector<RangeTableEntry> entries;
    bool anyNonZero = false;
    LayerMask mask;
};

// Rewrites amounts of red, green and blue as the two of cyan, magenta and yellow that they stand
// for, in each range that already has one of those two.
std::array<int16_t, 72> NormaliseRangeTable(std::span<const int16_t, 72> percentages);

SixColorTableRecord BuildSixColorTables(std::span<const int16_t, 36> percentages);
RangeCorrectionRecord BuildSelectiveColorTables(std::span<const int16_t, 72> percentages);

}  // namespace qm
