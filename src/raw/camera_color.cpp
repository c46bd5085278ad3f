/*
 * Turns camera samples in three planes into colour with a 3x3 matrix, fades blown highlights to
 * grey, and measures the mean level of each channel. The three developing functions share one
 * loop, which takes groups of pixels through the neutral tables and the matrix, then leaves
 * weighing, fading and clamping to the caller. They differ in what decides the fade, in whether
 * clamping comes before or after it, and in output depth. Measuring uses the same tables, but just
 * to find blown pixels; its averages are of the samples as read.
 */
#include "raw/camera_color.h"

#include <algorithm>

#include "base/vector_code.h"
#include "tone/gamma_tables.h"
#include "tone/pixel_groups.h"
#include "tone/table_math.h"

namespace qm {
namespace {

constexpr int32_t kTop = 65535;

using Words = PixelGroup<uint16_t>;
using Levels = PixelGroup<int32_t>;
using Weights = PixelPlane<double>;

class NeutralTables {
 public:
    explicit NeutralTables(const std::vector<std::vector<uint16_t>>& tables) : m_tables(tables) {}
    // No tables at all means that levels pass unchanged. Otherwise there must be three with at
    // least 65536 entries each, so that a 16-bit level can index them without a check; call this
    // before any lookup.
    bool IsUsable() const {
        return m_tables.empty() || (m_tables.size() == 3 &&
                                    std::all_of(m_tables.begin(), m_tables.end(),
                                                [](auto& table) { return table.size() > kTop; }));
    }
    uint16_t LookUp(int plane, uint16_t level) const {
        return m_tables.empty() ? level : m_tables[plane][level];
    }
    void LookUp(const Words& source, Words& result) const {
        result = source;
        for (int plane = 0; plane < 3 && !m_tables.empty(); ++plane) {
            for (uint16_t& level : result[plane]) level = m_tables[plane][level];
        }
    }

 private:
    // Refers to the caller's tables, which must outlive this object.
    const std::vector<std::vector<uint16_t>>& m_tables;
};

// The levels between which highlights turn grey. Without a white level nothing reaches them.
struct FadeRange {
    double start = kTop + 1;
    double end = kTop + 2;

    explicit FadeRange(double whiteLevel) {
        // A white level of 0.5 gives an end of 32767 and a start of 24575. As the start is below
        // the end whenever white is at least 1, dividing by the width is safe from zero.
        const auto white = static_cast<int32_t>(std::min(whiteLevel, 1.0) * kTop);
        if (white <= 0) return;
        end = white;
        start = static_cast<int32_t>(0.75 * white);
    }
};

// How far each pixel has faded, 0 .. 1, by its brightest sample.
QM_WIDE_VECTORS void WeighByBrightest(FadeRange range, const Words& neutral, Weights& weights) {
    const double width = range.end - range.start;
    const auto& [a, b, c] = neutral;
    for (int i = 0; i < kGroupPixels; ++i) {
        const uint16_t first = a[i] > b[i] ? a[i] : b[i];
        const uint16_t largest = first > c[i] ? first : c[i];
        // With a white level of 1 the range is 49151 .. 65535, so a brightest sample of 57343
        // gives (57343 - 49151) / 16384 = 0.5.
        weights[i] = std::min(std::max((largest - range.start) / width, 0.0), 1.0);
    }
}

// By green, as read; green alone is a colour and not a blown highlight.
QM_WIDE_VECTORS void WeighByGreen(FadeRange range, const Words& source, const Words& neutral,
                                  Weights& weights) {
    const double width = range.end - range.start;
    const double strong = range.end / 1.5;
    for (int i = 0; i < kGroupPixels; ++i) {
        const uint16_t others = std::max(neutral[0][i], neutral[2][i]);
        const double share = std::min(1.0, others / strong);
        // The cube holds back pixels whose red and blue are weak. With a range end of 65535,
        // strong is 43690; if the larger of the two is 21845, the share is 0.5 and even the
        // highest green fades by just 0.125.
        const double amount = share * share * share * ((source[1][i] - range.start) / width);
        const double limited = std::min(std::max(amount, 0.0), 1.0);
        weights[i] = neutral[1][i] > range.start ? limited : 0.0;
    }
}

QM_WIDE_VECTORS void Multiply(Matrix3x3 m, const Words& source, Levels& result) {
    constexpr double kFarOff = 1e8;  // a damaged matrix may give anything
    const auto& [a, b, c] = source;
    for (int k = 0; k < 3; ++k) {
        for (int i = 0; i < kGroupPixels; ++i) {
            const double sum = m[3 * k] * a[i] + m[3 * k + 1] * b[i] + m[3 * k + 2] * c[i] + 0.5;
            // The order of the arguments matters: when the sum is not a number, std::max returns
            // its first one, -kFarOff, so the cast stays defined. The limit also lets three levels
            // be added in 32 bits when they fade.
            result[k][i] = static_cast<int32_t>(std::min(std::max(-kFarOff, sum), kFarOff));
        }
    }
}

QM_WIDE_VECTORS void Clamp(Levels& levels) {
    for (auto& plane : levels) {
        for (int32_t& level : plane) level = std::min(std::max(level, 0), kTop);
    }
}

QM_WIDE_VECTORS void FadeToGrey(const Weights& weights, Levels& levels) {
    auto& [a, b, c] = levels;
    for (int i = 0; i < kGroupPixels; ++i) {
        const double weight = weights[i];
        // Taken before any of the three is overwritten, so all move towards the same grey.
        const double grey = static_cast<int32_t>((a[i] + b[i] + c[i]) / 3.0) * weight;
        a[i] = static_cast<int32_t>(a[i] * (1 - weight) + grey);
        b[i] = static_cast<int32_t>(b[i] * (1 - weight) + grey);
        c[i] = static_cast<int32_t>(c[i] * (1 - weight) + grey);
    }
}

// Runs all rows through `develop(source, neutral, levels)`, which makes the result from the samples
// as read and as the neutral tables give them.
template <class Out, class Develop>
bool DevelopPixels(const CameraColor& color, const Rows<const uint16_t>& in, const Rows<Out>& out,
                   const Develop& develop) {
    const NeutralTables tables(color.neutral);
    // Refuses before anything is written to the output.
    if (!tables.IsUsable() || in.planes < 3 || out.planes < 3) return false;
    Words neutral;
    Levels levels;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        ConvertGroups(in, out, row, [&](const Words& source, PixelGroup<Out>& result) {
            tables.LookUp(source, neutral);
            Multiply(color.matrix, neutral, levels);
            develop(source, neutral, levels);
            for (int plane = 0; plane < 3; ++plane) {
                for (int i = 0; i < kGroupPixels; ++i) {
                    // The cast doesn't limit anything, so `develop` must leave levels that fit
                    // into Out.
                    result[plane][i] = static_cast<Out>(levels[plane][i]);
                }
            }
        });
    }
    return true;
}

}  // namespace

bool ApplyCameraMatrixLine16(const CameraColor& color, const Rows<const uint16_t>& in,
                             const Rows<uint16_t>& out) {
    const FadeRange range(color.fadesHighlights ? color.whiteLevel : 0);
    return DevelopPixels(color, in, out, [&](const Words&, const Words& neutral, Levels& levels) {
        Weights weights;
        WeighByBrightest(range, neutral, weights);
        // Fading comes before clamping, so levels above the top still count in the grey: 90000,
        // 30000, 30000 fade fully to 50000, where clamping first would give 41845.
        FadeToGrey(weights, levels);
        Clamp(levels);
    });
}

bool ApplyCameraMatrix16(const CameraColor& color, const Rows<const uint16_t>& in,
                         const Rows<uint16_t>& out) {
    // Unlike the other two, this one doesn't ask fadesHighlights; a white level alone turns fading
    // on.
    const FadeRange range(color.whiteLevel);
    return DevelopPixels(color, in, out,
                         [&](const Words& source, const Words& neutral, Levels& levels) {
                             Weights weights;
                             WeighByGreen(range, source, neutral, weights);
                             FadeToGrey(weights, levels);
                             Clamp(levels);
                         });
}

bool DevelopRowsToBytes(const CameraColor& color, const Rows<const uint16_t>& in,
                        const Rows<uint8_t>& out, bool useCurve) {
    std::vector<uint16_t> curve(kTop + 1);
    if (useCurve) {
        BuildGammaTable(curve, 256, 2.2, false);
        ApplyContrastSCurve(curve, 256);
    }
    const FadeRange range(color.fadesHighlights ? color.whiteLevel : 0);
    return DevelopPixels(color, in, out, [&](const Words&, const Words& neutral, Levels& levels) {
        Weights weights;
        WeighByBrightest(range, neutral, weights);
        // Clamped before fading here, since the results index the curve. A mix of levels within 0
        // .. 65535 stays within it, so no second clamp is needed.
        Clamp(levels);
        FadeToGrey(weights, levels);
        for (auto& plane : levels) {
            for (int32_t& level : plane) level = useCurve ? curve[level] : level >> 8;
        }
    });
}

ChannelAverages MeasureChannelAverages(const Rows<const uint16_t>& rows,
                                       const AverageOptions& options) {
    using Pixel = std::array<int32_t, 3>;
    struct Sum {
        std::array<int64_t, 3> samples{};
        int64_t count = 0;
        void Add(const Pixel& pixel) {
            for (int k = 0; k < 3; ++k) samples[k] += pixel[k];
            ++count;
        }
        void Add(const Sum& other) {
            for (int k = 0; k < 3; ++k) samples[k] += other.samples[k];
            count += other.count;
        }
    };
    const NeutralTables tables(options.neutral);
    if (!tables.IsUsable() || rows.planes < 3) return {};
    const auto& reference = options.reference;
    // A white level of 40000 makes 30000 the first blown level. Without one, just 65535 itself
    // counts as blown.
    const int32_t clip = options.whiteLevel != 0 ? options.whiteLevel * 3 / 4 : kTop;
    const bool hasReference = reference[0] != 0 && reference[1] != 0 && reference[2] != 0;
    // Compares the proportions of the channels and not their brightness. For a reference of 2000,
    // 4000, 3000 the pixel 1000, 2000, 1500 has three ratios of 0.5 and passes; with 1100 in
    // front, 0.55 exceeds 1.05 times the mean of 0.517 and it fails. Black fails too, as 0 isn't
    // greater than 0.
    const auto isNearReference = [&](const Pixel& pixel) {
        std::array<double, 3> ratio;
        for (int k = 0; k < 3; ++k) ratio[k] = static_cast<double>(pixel[k]) / reference[k];
        const double mean = (ratio[0] + ratio[1] + ratio[2]) / 3;
        return std::all_of(ratio.begin(), ratio.end(), [&](double value) {
            return value > 0.95 * mean && value < 1.05 * mean;
        });
    };

    Sum all;
    std::array<Sum, 16> byBrightness;
    int64_t rejected = 0;
    for (int32_t row = 0; row < rows.count; ++row) {
        for (int32_t x = 0; x < rows.width; ++x) {
            const Pixel pixel{rows.At(x, row, 0), rows.At(x, row, 1), rows.At(x, row, 2)};
            bool isBlown = false;
            // Blown is judged after the neutral tables, and one channel is enough. Such pixels
            // count neither as accepted nor as rejected.
            for (int k = 0; k < 3; ++k) isBlown |= tables.LookUp(k, rows.At(x, row, k)) >= clip;
            if (isBlown) continue;
            if (hasReference && !isNearReference(pixel)) {
                ++rejected;
                continue;
            }
            all.Add(pixel);
            // Sixteen steps of 4096 levels, by green as read.
            if (hasReference) byBrightness[pixel[1] / 4096].Add(pixel);
        }
    }

    Sum chosen = all;
    // Narrows the choice just when more than a tenth of the unblown pixels are near the reference.
    // Otherwise the average covers all the accepted ones, however few.
    if (hasReference && all.count * 10 > all.count + rejected) {
        // The brightest tenth of the neutral pixels; the very brightest may be partly blown and the
        // darkest are mostly noise.
        Sum brightest;
        // Of 1000 accepted pixels, 60 in step 14 and 50 in step 13 make 110, and the loop ends
        // there. Step 15 and the two lowest are left out; if the rest hold less than a tenth, all
        // accepted pixels are used.
        for (int i = 14; i >= 2 && brightest.count * 10 < all.count; --i) {
            brightest.Add(byBrightness[i]);
        }
        if (brightest.count * 10 >= all.count) chosen = brightest;
    }
    ChannelAverages averages;
    averages.pixels = chosen.count;
    // With no pixel chosen the division is skipped, and a count of 0 tells the caller that the
    // means say nothing.
    for (int k = 0; k < 3 && chosen.count > 0; ++k) {
        averages.means[k] = static_cast<uint16_t>(chosen.samples[k] / chosen.count);
    }
    return averages;
}

}  // namespace qm
