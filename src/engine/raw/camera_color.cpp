/*
 * Turns 16-bit samples of a sensor into colours of the working space, a group of pixels at a time.
 * The public functions check tables and planes with `CanDevelop`, put the values of the picture
 * into `CameraSteps` and run `DevelopRows`, whose template argument picks the fading. How far a
 * pixel fades is judged by samples from before the matrix, but it is the levels behind the matrix
 * that fade. `MeasureChannelAverages` stands apart: it averages samples as read and uses the
 * tables just to find blown pixels.
 */
#include "engine/raw/camera_color.h"

#include <algorithm>
#include <cmath>

#include "engine/base/math/table_math.h"
#include "engine/base/threads/vector_code.h"
#include "engine/color/matrix_groups.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

constexpr int32_t kTop = 65535;

using Words = PixelGroup<uint16_t>;
using Weights = PixelPlane<double>;

// The levels between which highlights turn grey, whole numbers. Nothing reaches the default ones.
struct FadeRange {
    double start = 65536;
    double end = 65537;
};

// The order matters when the matrix gives 90000, 30000, 30000 at full weight: faded first, the
// grey is 50000; limited first, 65535 counts in place of 90000 and the grey is 41845.
enum class Fading {
    kByBrightest,
    kLimitedByBrightest,  // levels are limited to the range of samples before they fade
    kByGreen,
};

// What happens to a pixel, in this order.
struct CameraSteps {
    // A view of the vectors in `CameraColor`, which must outlive the steps.
    std::span<const std::vector<uint16_t>> neutral;  // three complete tables or none
    Matrix3x3 matrix{};                              // from `LimitFactors`
    FadeRange range;
};

void LookUpPlane(const uint16_t* table, const PixelPlane<uint16_t>& levels,
                 PixelPlane<uint16_t>& result) {
    for (int i = 0; i < kGroupPixels; ++i) result[i] = table[levels[i]];
}

class NeutralTables {
 public:
    explicit NeutralTables(std::span<const std::vector<uint16_t>> tables) : m_tables(tables) {}
    // The lookups check nothing, so this has to be asked before them. More than 65535 entries
    // means that every 16-bit level has one.
    bool IsUsable() const {
        return m_tables.empty() || (m_tables.size() == 3 &&
                                    std::all_of(m_tables.begin(), m_tables.end(),
                                                [](auto& table) { return table.size() > kTop; }));
    }
    uint16_t LookUp(int plane, uint16_t level) const {
        return m_tables.empty() ? level : m_tables[plane][level];
    }
    // The answer may be either of the two.
    const Words& LookUp(const Words& source, Words& result) const {
        if (m_tables.empty()) return source;
        for (int k = 0; k < 3; ++k) LookUpPlane(m_tables[k].data(), source[k], result[k]);
        return result;
    }

 private:
    std::span<const std::vector<uint16_t>> m_tables;
};

// Without a white level nothing fades.
FadeRange FindFadeRange(double whiteLevel) {
    const auto white = static_cast<int32_t>(std::min(whiteLevel, 1.0) * kTop);
    if (white <= 0) return {};
    // A white level of 1 gives 49151 .. 65535. From a white of 1 up the end lies above the start,
    // so the weights never divide by zero.
    return {.start = std::trunc(0.75 * white), .end = static_cast<double>(white)};
}

// How far each pixel has faded, 0 .. 1, by its brightest sample.
QM_WIDE_VECTORS void WeighByBrightest(FadeRange range, const Words& neutral, Weights& weights) {
    const double width = range.end - range.start;
    const auto& [a, b, c] = neutral;
    for (int i = 0; i < kGroupPixels; ++i) {
        const uint16_t first = a[i] > b[i] ? a[i] : b[i];
        const uint16_t largest = first > c[i] ? first : c[i];
        // With the range 49151 .. 65535, a brightest sample of 57343 gives 8192 / 16384 = 0.5.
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
        // Red and blue count in full from two thirds of the white level on, and the cube makes
        // weaker ones count for little: at a white of 65535, others of 21845 give a share of 0.5,
        // and a full green then fades by just 0.125.
        const double share = std::min(1.0, others / strong);
        const double amount = share * share * share * ((source[1][i] - range.start) / width);
        const double limited = std::min(std::max(amount, 0.0), 1.0);
        // This condition looks at green behind the tables, while the amount uses green as read.
        weights[i] = neutral[1][i] > range.start ? limited : 0.0;
    }
}

QM_WIDE_VECTORS uint16_t FindBrightest(const PixelPlane<uint16_t>& plane) {
    uint16_t brightest = 0;
    for (const uint16_t sample : plane) brightest = sample > brightest ? sample : brightest;
    return brightest;
}

// `Level` is int32_t or, for levels that are limited already, uint16_t.
template <class Level>
QM_WIDE_VECTORS void FadeToGrey(const Weights& weights, PixelGroup<Level>& levels) {
    auto& [a, b, c] = levels;
    for (int i = 0; i < kGroupPixels; ++i) {
        const double weight = weights[i];
        // For whole numbers of this size the whole part is that of the slower division by 3.
        const double mean = (static_cast<double>(a[i]) + b[i] + c[i]) * (1 / 3.0);
        // A weight of 0.5 takes 60000, 30000, 30000 to 50000, 35000, 35000, halfway to their mean
        // of 40000.
        const double grey = static_cast<int32_t>(mean) * weight;
        a[i] = static_cast<Level>(static_cast<int32_t>(a[i] * (1 - weight) + grey));
        b[i] = static_cast<Level>(static_cast<int32_t>(b[i] * (1 - weight) + grey));
        c[i] = static_cast<Level>(static_cast<int32_t>(c[i] * (1 - weight) + grey));
    }
}

template <class Level>
void FadeByBrightest(FadeRange range, const Words& neutral, PixelGroup<Level>& levels) {
    const auto fades = [&](const auto& plane) { return FindBrightest(plane) > range.start; };
    // With no sample above the start each weight would be 0, so the slower work in doubles is left
    // out.
    if (std::none_of(neutral.begin(), neutral.end(), fades)) return;
    Weights weights;
    WeighByBrightest(range, neutral, weights);
    FadeToGrey(weights, levels);
}

void FadeByGreen(FadeRange range, const Words& source, const Words& neutral, LevelGroup& levels) {
    if (FindBrightest(neutral[1]) <= range.start) return;
    Weights weights;
    WeighByGreen(range, source, neutral, weights);
    FadeToGrey(weights, levels);
}

template <class Out>
bool CanDevelop(const CameraColor& color, const Rows<const uint16_t>& in, const Rows<Out>& out) {
    return NeutralTables(color.neutral).IsUsable() && in.planes >= 3 && out.planes >= 3;
}

CameraSteps PrepareSteps(const CameraColor& color, bool fades) {
    // With a white level of 0 `FindFadeRange` answers the default range, so `DevelopRows` needs no
    // switch of its own for pictures that don't fade.
    return {color.neutral, LimitFactors(color.matrix), FindFadeRange(fades ? color.whiteLevel : 0)};
}

template <Fading kFading>
void DevelopRows(const CameraSteps& steps, const Rows<const uint16_t>& in,
                 const Rows<uint16_t>& out) {
    const NeutralTables tables(steps.neutral);
    Words lookedUp;
    LevelGroup levels;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        ConvertGroups(in, out, row, [&](const Words& source, Words& result) {
            // The weights come from `neutral` and not from `levels`: the matrix mixes the
            // channels, which hides whether one of them was full.
            const Words& neutral = tables.LookUp(source, lookedUp);
            MultiplyGroup(steps.matrix, neutral, levels);
            if (kFading == Fading::kByBrightest) FadeByBrightest(steps.range, neutral, levels);
            if (kFading == Fading::kByGreen) FadeByGreen(steps.range, source, neutral, levels);
            // Negative or large factors can give levels below 0 or above 65535, which would wrap
            // round if they were stored unlimited.
            LimitLevels<uint16_t>(levels, 0, kTop, result);
            if (kFading == Fading::kLimitedByBrightest)
                FadeByBrightest(steps.range, neutral, result);
        });
    }
}

// A gamma of 2.2 and a contrast curve, for 16-bit levels.
std::vector<uint8_t> BuildQuickCurve() {
    std::vector<uint16_t> curve(kTop + 1);
    BuildGammaTable(curve, 256, 2.2);
    ApplyContrastSCurve(curve, 256);
    // The copy narrows each entry to a byte, so the curve must not go above 255.
    return {curve.begin(), curve.end()};
}

}  // namespace

bool ApplyCameraMatrixLine16(const CameraColor& color, const Rows<const uint16_t>& in,
                             const Rows<uint16_t>& out) {
    if (!CanDevelop(color, in, out)) return false;
    DevelopRows<Fading::kByBrightest>(PrepareSteps(color, color.fadesHighlights), in, out);
    return true;
}

bool ApplyCameraMatrix16(const CameraColor& color, const Rows<const uint16_t>& in,
                         const Rows<uint16_t>& out) {
    if (!CanDevelop(color, in, out)) return false;
    DevelopRows<Fading::kByGreen>(PrepareSteps(color, true), in, out);
    return true;
}

bool DevelopRowsToBytes(const CameraColor& color, const Rows<const uint16_t>& in,
                        const Rows<uint8_t>& out) {
    static const std::vector<uint8_t> kCurve = BuildQuickCurve();
    if (!CanDevelop(color, in, out)) return false;
    const CameraSteps steps = PrepareSteps(color, color.fadesHighlights);
    // One row of 16-bit levels, used again for each row of the picture, since the curve needs them
    // before they become bytes.
    std::vector<uint16_t> memory(size_t{3} * in.width);
    Rows<uint16_t> words = PlanarRows(memory.data(), in.width, 1, 3);
    words.rowStep = 0;  // it is its own next row, for those who fetch ahead
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        DevelopRows<Fading::kLimitedByBrightest>(steps, in.Part(row, 1), words);
        ApplyChannelTables<uint16_t, uint8_t>({&kCurve, 1}, words, out.Part(row, 1));
    }
    return true;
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
    // A white level of 16000 makes samples from 12000 on count as blown; without one, just 65535
    // itself does.
    const int32_t clip = options.whiteLevel != 0 ? options.whiteLevel * 3 / 4 : kTop;
    const bool hasReference = reference[0] != 0 && reference[1] != 0 && reference[2] != 0;
    // Compares ratios, so that brightness cancels out. For a reference of 2000, 4000, 3000 the
    // pixel 1000, 2000, 1500 passes with three ratios of 0.5; with a red of 1100 it fails, as 0.55
    // is more than 1.05 times the mean of 0.517. A black pixel fails too, since 0 isn't greater
    // than 0.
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
            // One blown channel drops the whole pixel. The test is on the level behind the tables,
            // the sums are of samples as read.
            for (int k = 0; k < 3; ++k) isBlown |= tables.LookUp(k, rows.At(x, row, k)) >= clip;
            if (isBlown) continue;
            if (hasReference && !isNearReference(pixel)) {
                ++rejected;
                continue;
            }
            all.Add(pixel);
            // Green stands for the brightness: 0 .. 65535 falls into 16 bins of 4096 levels.
            if (hasReference) byBrightness[pixel[1] / 4096].Add(pixel);
        }
    }

    Sum chosen = all;
    // Needs more than a tenth of the unblown pixels near the reference: 50 near and 400 rejected
    // are enough, as 500 > 450. Otherwise all the near ones are averaged.
    if (hasReference && all.count * 10 > all.count + rejected) {
        // The brightest tenth of the neutral pixels; the very brightest may be partly blown and the
        // darkest are mostly noise.
        Sum brightest;
        // From the bin at 57344 down to the one at 8192. Bins are added whole, so the result can
        // hold more than a tenth; if all of them hold less, the average stays that of `all`.
        for (int i = 14; i >= 2 && brightest.count * 10 < all.count; --i) {
            brightest.Add(byBrightness[i]);
        }
        if (brightest.count * 10 >= all.count) chosen = brightest;
    }
    ChannelAverages averages;
    averages.pixels = chosen.count;
    for (int k = 0; k < 3 && chosen.count > 0; ++k) {
        averages.means[k] = static_cast<uint16_t>(chosen.samples[k] / chosen.count);
    }
    return averages;
}

}  // namespace qm
