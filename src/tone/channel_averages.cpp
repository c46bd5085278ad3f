/*
 * Averages the pixels of 16-bit rows in one pass that sums them both as a whole and in 16 bins by
 * their green level. With a reference, pixels of another tint are left out, and the bins then
 * allow the mean to be taken from the brightest ones alone without a second pass.
 */
#include "tone/channel_averages.h"

#include <algorithm>

namespace qm {
namespace {

constexpr size_t kBins = 16;
constexpr double kNearNeutral = 0.05;

struct Sums {
    std::array<double, 3> colors{};
    int64_t pixels = 0;

    void Add(const std::array<uint16_t, 3>& pixel) {
        for (size_t c = 0; c < 3; ++c) colors[c] += pixel[c];
        ++pixels;
    }
    void Add(const Sums& other) {
        for (size_t c = 0; c < 3; ++c) colors[c] += other.colors[c];
        pixels += other.pixels;
    }
};

bool IsNearNeutral(const std::array<uint16_t, 3>& pixel, const std::array<uint16_t, 3>& reference) {
    std::array<double, 3> ratios;
    for (size_t c = 0; c < 3; ++c) ratios[c] = double(pixel[c]) / reference[c];
    const double mean = (ratios[0] + ratios[1] + ratios[2]) / 3;
    return std::all_of(ratios.begin(), ratios.end(), [mean](double ratio) {
        return ratio > (1 - kNearNeutral) * mean && ratio < (1 + kNearNeutral) * mean;
    });
}

// The brightest pixels, at least a tenth of all. The highest bin may hold clipped ones, the two
// lowest are mostly noise.
Sums TakeBrightest(const std::array<Sums, kBins>& bins, const Sums& all) {
    Sums taken;
    for (size_t bin = kBins - 2; bin >= 2; --bin) {
        taken.Add(bins[bin]);
        // Of 1000 pixels, 40 in bin 14 aren't enough; 70 more from bin 13 make 110, and the search
        // stops.
        if (taken.pixels * 10 >= all.pixels) return taken;
    }
    return all;
}

}  // namespace

ChannelAverages MeasureChannelAverages(const Rows<const uint16_t>& rows,
                                       const AverageOptions& options) {
    const int limit = options.whiteLevel != 0 ? options.whiteLevel * 3 / 4 : 65535;
    const auto& reference = options.reference;
    const bool hasReference = reference[0] != 0 && reference[1] != 0 && reference[2] != 0;
    Sums all;
    int64_t rejected = 0;
    std::array<Sums, kBins> bins;
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            const std::array<uint16_t, 3> pixel{rows.At(x, y, 0), rows.At(x, y, 1),
                                                rows.At(x, y, 2)};
            if (*std::max_element(pixel.begin(), pixel.end()) >= limit) continue;
            if (hasReference && !IsNearNeutral(pixel, reference)) {
                ++rejected;
                continue;
            }
            all.Add(pixel);
            bins[pixel[1] / 4096].Add(pixel);
        }
    }
    // The brightest are chosen only if more than a tenth of the unclipped pixels are near the
    // reference. Otherwise all near ones are averaged.
    const bool isNeutral = hasReference && all.pixels * 10 > all.pixels + rejected;
    const Sums counted = isNeutral ? TakeBrightest(bins, all) : all;
    ChannelAverages result;
    // Counts all accepted pixels, even where the means come from the brightest alone.
    result.pixels = all.pixels;
    for (size_t c = 0; counted.pixels > 0 && c < 3; ++c) {
        result.means[c] =
            static_cast<uint16_t>(counted.colors[c] / static_cast<double>(counted.pixels));
    }
    return result;
}

}  // namespace qm
