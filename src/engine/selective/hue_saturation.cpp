#include "engine/selective/hue_saturation.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

// The middle between the mean colourfulness of a sector and that of its most colourful twentieth.
// A hue with hardly any pixels counts as colourful, so that faintly toned black and white pictures
// keep their tone.
int32_t MeasureSector(const std::array<int32_t, 256>& counts, int32_t pixels) {
    const auto threshold = static_cast<int32_t>(pixels * 0.05);
    int32_t top = 0;
    int64_t above = 0;
    for (int level = 255; level >= 0; --level) {
        above += counts[level];
        if (above >= threshold) {
            top = level;
            break;
        }
    }
    int64_t sum = 0;
    for (int level = 1; level < 256; ++level) sum += int64_t{level} * counts[level];
    const int64_t colored = int64_t{pixels} - counts[0];
    const int64_t mean = colored > 0 ? sum / colored : 0;
    return static_cast<int32_t>((top + mean + 1) / 2);
}

}  // namespace

HueColorfulness ComputeHueSectorColorfulness(const HueSectorHistograms& histograms) {
    HueColorfulness amounts;
    for (int k = 0; k < kHueSectors; ++k)
        amounts[k] = MeasureSector(histograms.counts[k], histograms.pixels[k]);
    int32_t sum = 0;
    for (int k = 0; k < kHueSectors; ++k) {
        const int32_t own = amounts[k];
        const int32_t previous = amounts[(k + 5) % kHueSectors];
        const int32_t next = amounts[(k + 1) % kHueSectors];
        // A sector that is duller than its neighbours is drawn up to them.
        if (own < previous && own < next) {
            sum += (next + 2 * own + previous) / 4;
        } else if (own < previous) {
            sum += (own + previous) / 2;
        } else if (own < next) {
            sum += (own + next) / 2;
        } else {
            sum += own;
        }
    }
    amounts.fill(sum / kHueSectors);
    return amounts;
}

std::array<int16_t, kHueSectors> ComputeSixColorAdjustments(HueColorfulness& measured,
                                                            int strength) {
    const auto target =
        static_cast<int32_t>(40 * std::pow(4.0, std::clamp(strength, -50, 50) / 50.0));
    std::array<int16_t, kHueSectors> values;
    for (int k = 0; k < kHueSectors; ++k) {
        int32_t& amount = measured[k];
        amount = std::max(amount, 1);
        const double value = amount < target ? (target - amount) * 30.0 / amount + 0.5
                                             : (amount - target + 1) * -0.5;
        values[k] = static_cast<int16_t>(std::clamp(value, -25.0, 200.0));
    }
    return values;
}

bool HasSixColorAdjustments(const std::array<int16_t, kHueSectors>& values) {
    return std::any_of(values.begin(), values.end(), [](int16_t value) { return value != 0; });
}

SixColorTableRecord PrepareGlobalColorCorrection(const std::array<int16_t, kHueSectors>& values) {
    if (!HasSixColorAdjustments(values)) return {};
    // The tables count their colours as red, green, blue, cyan, magenta, yellow.
    constexpr std::array<int, kHueSectors> kSectorOfColor{0, 2, 4, 3, 5, 1};
    std::array<int16_t, 36> matrix{};
    for (int color = 0; color < kColorComponents; ++color) {
        const int complement = (color + 3) % kColorComponents;
        const int value = values[kSectorOfColor[color]];
        // Cyan, magenta and yellow act on one ink only and so count twice.
        matrix[color * kColorComponents + color] =
            static_cast<int16_t>(color < kCyan ? value : 2 * value);
        matrix[color * kColorComponents + complement] =
            static_cast<int16_t>(complement < kCyan ? -value : -2 * value);
    }
    return BuildSixColorTables(matrix);
}

}  // namespace qm
