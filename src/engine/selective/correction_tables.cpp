/*
 * Turns percentages into tables that give, for each amount of a colour, what is added to cyan,
 * magenta and yellow. Both forms share BuildRecord, but the twelve ranges pass through
 * NormaliseRangeTable first.
 */
#include "engine/selective/correction_tables.h"

#include <algorithm>
#include <limits>

namespace qm {
namespace {

// Which of cyan, magenta and yellow (bits 1, 2, 4) each component adds to.
constexpr std::array<int, kColorComponents> kInksOfComponent{2 | 4, 1 | 4, 1 | 2, 1, 2, 4};

ColorClassTable BuildClassTable(std::span<const int16_t, kColorComponents> percentages) {
    ColorClassTable table;
    for (int component = 0; component < kColorComponents; ++component) {
        const double factor = percentages[component] / 100.0;
        if (factor == 0) continue;
        table.isActive = true;
        table.factors[component] = static_cast<float>(factor);
        for (int amount = 0; amount < 256; ++amount) {
            // Each component is rounded by itself before the sum. With red at 50 and magenta at
            // 10, the amount 200 adds 100 + 20 to magenta and 100 to yellow.
            const auto delta = static_cast<int32_t>(amount * factor + 0.5);
            for (int ink = 0; ink < 3; ++ink) {
                if (kInksOfComponent[component] & 1 << ink) table.steps[amount][ink] += delta;
            }
        }
    }
    return table;
}

template <int Classes>
CorrectionRecord<Classes> BuildRecord(std::span<const int16_t> percentages) {
    CorrectionRecord<Classes> record;
    // One value other than 0 is enough to build the tables of all classes, even inactive ones, so
    // that a class can serve as the index.
    if (std::ranges::all_of(percentages, [](int16_t value) { return value == 0; })) return record;
    for (int i = 0; i < Classes; ++i) {
        record.tables.push_back(BuildClassTable(
            percentages.subspan(i * kColorComponents).template first<kColorComponents>()));
    }
    return record;
}

}  // namespace

int16_t ToPercentage(int value) {
    constexpr int kLargest = std::numeric_limits<int16_t>::max();
    // The range is symmetric: -32768 becomes -32767.
    return static_cast<int16_t>(std::clamp(value, -kLargest, kLargest));
}

std::array<int16_t, 72> NormaliseRangeTable(std::span<const int16_t, 72> percentages) {
    std::array<int16_t, 72> result;
    std::ranges::copy(percentages, result.begin());
    // The two inks that make up red, green and blue.
    constexpr int kInks[3][2] = {{kMagenta, kYellow}, {kCyan, kYellow}, {kCyan, kMagenta}};
    for (int range = 0; range < kColorRanges; ++range) {
        const auto source = percentages.subspan(range * kColorComponents, kColorComponents);
        int16_t* row = &result[range * kColorComponents];
        for (int color = 0; color < 3; ++color) {
            const auto [first, second] = kInks[color];
            // Tests the source, not the row being changed, so inks written for one colour don't
            // cause another to be rewritten. Red 10, blue 20 and yellow 5 become magenta 10,
            // yellow 15 and still blue 20.
            if (source[color] == 0 || (source[first] == 0 && source[second] == 0)) continue;
            row[first] = ToPercentage(row[first] + source[color]);
            row[second] = ToPercentage(row[second] + source[color]);
            row[color] = 0;
        }
    }
    return result;
}

SixColorTableRecord BuildSixColorTables(std::span<const int16_t, 36> percentages) {
    return BuildRecord<kColorComponents>(percentages);
}

RangeCorrectionRecord BuildSelectiveColorTables(std::span<const int16_t, 72> percentages) {
    return BuildRecord<kColorRanges>(NormaliseRangeTable(percentages));
}

}  // namespace qm
