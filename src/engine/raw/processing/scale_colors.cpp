/*
 * Turns raw samples into white-balanced ones on a common scale, then softens greens near their
 * limit. ScaleColors takes its multipliers from the table of white samples, else from the camera,
 * else from the average of the picture; it then rewrites the buffer without black and sets the
 * white level and the exposure still due to match. BlendGreenHighlights reads both of these and
 * may lower the exposure, so it has to come second. Row work goes through ForRows, whose workers
 * merge sums under a lock and the brightest value by an atomic exchange; a stop comes back as
 * false.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <optional>
#include <span>

#include "engine/raw/camera_rules.h"
#include "engine/raw/processing/raw_picture.h"

namespace qm {
namespace {

constexpr int kBlock = 8;
constexpr double kFullRange = 16384;  // of samples between the steps
constexpr double kSmallestCorrection = 0.11;

bool IsUsable(double multiplier) { return std::isfinite(multiplier) && multiplier > 0; }

// Some cameras store a few pixels of a white thing that they were shown.
bool BalanceByWhiteTable(RawDescription& raw) {
    // A multiplier is the inverse of a colour's mean level: two samples at 400 and 600 above black
    // give 2 / 1000 = 0.002. Only the ratios matter, as ScaleColors divides the common size out.
    std::array<double, 4> sums{}, counts{};
    for (size_t i = 0; i < raw.whiteTable.size(); ++i) {
        const int level = raw.whiteTable[i] - raw.black;
        // One sample at or below black rejects the table before any multiplier is touched, so
        // ScaleColors can go on to its next source.
        if (level <= 0) return false;
        const int color =
            FilterColor(raw.filters, static_cast<int64_t>(i / 8), static_cast<int64_t>(i % 8));
        sums[color] += level;
        counts[color] += 1;
    }
    for (size_t c = 0; c < static_cast<size_t>(raw.colors); ++c) {
        if (sums[c] > 0) raw.preMultipliers[c] = counts[c] / sums[c];
    }
    return true;
}

struct ColorSums {
    std::array<uint64_t, 4> sums{}, counts{};

    void Add(const ColorSums& other) {
        for (size_t k = 0; k < 4; ++k) {
            sums[k] += other.sums[k];
            counts[k] += other.counts[k];
        }
    }
};

// Of a square part of the picture; nothing when a pixel in it is blown.
std::optional<ColorSums> SumBlock(const RawPicture& picture, int64_t top, int64_t left) {
    const RawDescription& raw = picture.raw;
    // The white level still includes black here, since ScaleColors lowers it only after balancing,
    // so stored samples compare with it directly.
    const int limit = raw.maximum - 25;
    ColorSums block;
    for (int64_t r = top; r < std::min<int64_t>(top + kBlock, raw.height); ++r) {
        for (int64_t c = left; c < std::min<int64_t>(left + kBlock, raw.width); ++c) {
            const uint16_t* pixel = picture.image.Pixel(r, c);
            const int own = picture.image.ColorAt(r, c);
            for (int k = 0; k < 4; ++k) {
                // Of a mosaic only the pixel's own sample is set; counting the others would drag
                // the means down.
                if (raw.filters != 0 && k != own) continue;
                // The whole block goes, not just this colour, because the ratios need all colours
                // from the same places.
                if (pixel[k] > limit) return std::nullopt;
                const int level = std::max(pixel[k] - raw.black, 0);
                block.sums[k] += static_cast<uint64_t>(level);
                ++block.counts[k];
            }
        }
    }
    return block;
}

// As if the whole picture were grey on average.
bool BalanceByAverage(RawPicture& picture) {
    RawDescription& raw = picture.raw;
    ColorSums all;
    std::mutex mutex;
    // Rounded up: 20 rows make 3 rows of blocks, and SumBlock cuts the last one to 4 rows.
    const int64_t blockRows = (int64_t{raw.height} + kBlock - 1) / kBlock;
    const bool isDone = picture.progress.ForRows(blockRows, [&](int64_t first, int64_t last) {
        ColorSums own;
        for (int64_t row = first; row < last; ++row) {
            for (int64_t left = 0; left < raw.width; left += kBlock) {
                if (const auto block = SumBlock(picture, row * kBlock, left)) own.Add(*block);
            }
        }
        const std::scoped_lock lock(mutex);
        all.Add(own);
    });
    // A colour of which nothing is known can't be weighed against the others.
    const auto known = std::span(all.sums).first(raw.colors);
    // The multipliers then stay as they were, and unless somebody stopped the run ScaleColors goes
    // on with them.
    if (std::ranges::find(known, 0u) != known.end()) return isDone;
    for (size_t c = 0; c < 4; ++c) {
        if (all.sums[c] > 0) {
            raw.preMultipliers[c] =
                static_cast<double>(all.counts[c]) / static_cast<double>(all.sums[c]);
        }
    }
    return isDone;
}

}  // namespace

bool ScaleColors(RawPicture& picture) {
    RawDescription& raw = picture.raw;
    std::array<double, 4>& multipliers = raw.preMultipliers;
    if (!BalanceByWhiteTable(raw)) {
        // Red and blue must both be known. Green isn't tested, as the loop further down puts 1 in
        // place of an unusable value.
        if (IsUsable(raw.cameraMultipliers[0]) && IsUsable(raw.cameraMultipliers[2])) {
            multipliers = raw.cameraMultipliers;
        } else if (!BalanceByAverage(picture)) {
            return false;
        }
    }
    if (!IsUsable(multipliers[3])) multipliers[3] = raw.colors < 4 ? multipliers[1] : 1;
    for (double& multiplier : multipliers) {
        if (!IsUsable(multiplier)) multiplier = 1;
    }
    // From here on the white level counts from black, like the samples written below. raw.black
    // keeps its value, as the row loop still has to subtract it.
    if (raw.black < raw.maximum) raw.maximum -= raw.black;
    raw.maximum = std::max(raw.maximum, 1);  // a damaged curve may end at 0

    const size_t colors = static_cast<size_t>(raw.colors);
    const double least = *std::min_element(multipliers.begin(), multipliers.begin() + raw.colors);
    for (size_t c = 0; c < colors; ++c) multipliers[c] /= least;
    // Three colours end with green at 1: 0.002, 0.004, 0.0025 become 1, 2, 1.25 and then 0.5, 1,
    // 0.625. With another number of colours the smallest stays at 1.
    if (colors == 3) {
        const double green = multipliers[1];
        for (size_t c = 0; c < colors; ++c) multipliers[c] /= green;
    }

    // White comes near the top of the range, by doubling or halving.
    double factor = 1;
    // A white level of 3840 goes to 7680 and 15360 with a factor of 4. The result of both loops
    // lies between 8192 and 16384.
    while (raw.maximum * 2 <= kFullRange) {
        raw.maximum *= 2;
        factor *= 2;
    }
    while (raw.maximum > kFullRange) {
        raw.maximum >>= 1;
        factor /= 2;
    }
    std::array<double, 4> factors{};
    for (size_t c = 0; c < colors; ++c) factors[c] = factor * multipliers[c];
    const int black = raw.black;
    const bool isDone = picture.progress.ForRows(raw.height, [&](int64_t first, int64_t last) {
        for (int64_t r = first; r < last; ++r) {
            const std::span<uint16_t> row = picture.image.Row(r);
            for (size_t i = 0; i < row.size(); i += 4) {
                for (size_t c = 0; c < colors; ++c) {
                    // Samples below black become 0 before they could wrap around in 16 bits.
                    // Balanced colours may pass raw.maximum; only 65535 cuts them off.
                    const double level = std::max(row[i + c] - black, 0) * factors[c];
                    row[i + c] = static_cast<uint16_t>(std::min(level, 65535.0));
                }
            }
        }
    });
    picture.exposureScale = 81920.0 / raw.maximum;
    return isDone;
}

bool BlendGreenHighlights(RawPicture& picture) {
    const RawDescription& raw = picture.raw;
    RawImageBuffer& image = picture.image;
    const int threshold = static_cast<int>(0.35 * raw.maximum);
    // At least 1, so that a tiny white level can't lead to a division by zero.
    const double range = std::max(raw.maximum - threshold, 1);
    const bool isLattice = HasFujiLattice(raw);
    const int64_t step = isLattice ? 2 : 1;
    const auto hasColor = [&](int64_t r, int64_t c, int color) {
        if (raw.filters == 0) return true;
        if (!isLattice) return image.ColorAt(r, c) == color;
        // On the lattice green fills the even columns, while red and blue alternate along the odd
        // ones and swap places between rows.
        if (c % 2 == 0) return color == 1;
        return color == (((c - 1) % 4 == 0) == (r % 4 == 0) ? 2 : 0);
    };
    // Only green is changed, and only the others are looked at around it.
    const auto averageAround = [&](int64_t row, int64_t column) {
        // With the step of 2, the shift moves every other row by one column, so a green on the
        // lattice gets its four diagonal neighbours. Elsewhere the square of 3 by 3 is searched.
        int64_t sum = 0, count = 0, shift = 0;
        for (int64_t r = row - step; r <= row + step; ++r) {
            for (int64_t c = column - step + shift; c <= column + step; c += step) {
                for (const int k : {0, 2}) {
                    if (!hasColor(r, c, k)) continue;
                    sum += image.Pixel(r, c)[k];
                    ++count;
                }
            }
            if (isLattice) shift = 1 - shift;
        }
        return count > 0 ? sum / count : -1;
    };
    std::atomic<int> brightest = 0;
    // A margin of one step on each side is left out, and the loop adds it back to the row numbers.
    const int64_t rows = raw.height - 2 * step;
    const bool isDone = picture.progress.ForRows(rows, [&](int64_t first, int64_t last) {
        int ownBrightest = 0;
        for (int64_t r = first + step; r < last + step; ++r) {
            const int64_t start = step + (isLattice && (r - step) % 2 == 0 ? 1 : 0);
            for (int64_t c = start; c < raw.width - step; c += step) {
                uint16_t& green = image.Pixel(r, c)[1];
                if (green <= threshold || !hasColor(r, c, 1)) continue;
                const int64_t around = averageAround(r, c);
                if (around < 0) continue;
                // The weight grows from 0 at the threshold to 1 at the white level. With a
                // threshold of 5376 and a range of 9984, a green of 10368 has weight 0.5, and
                // surroundings of 14368 make it 12368.
                const double weight = std::min((green - threshold) / range, 1.0);
                green = static_cast<uint16_t>(
                    green * (1 - weight) +
                    static_cast<double>(std::min<int64_t>(around, 65535)) * weight);
                ownBrightest = std::max<int>(ownBrightest, green);
            }
        }
        int before = brightest;
        // A failed exchange reloads `before`, so the loop ends once this value is stored or
        // another thread has a larger one.
        while (before < ownBrightest && !brightest.compare_exchange_weak(before, ownBrightest)) {
        }
    });
    if (brightest > 0) {
        // The copy can tell only of such corrections.
        const double wanted =
            static_cast<double>(32768.0f / static_cast<float>(brightest)) / picture.exposureScale;
        // Brings the brightest blended green to about 32768 after exposure: 12288 with an exposure
        // of 5.33 gives 0.5. The upper bound of 1 means that this never brightens.
        const double correction = std::clamp(wanted, kSmallestCorrection, 1.0);
        picture.exposureScale *= correction;
        picture.scaleCorrection *= correction;
    }
    return isDone;
}

}  // namespace qm
