#include "raw/camera_color.h"

#include <algorithm>

#include "tone/gamma_tables.h"
#include "tone/table_math.h"

namespace qm {
namespace {

constexpr int32_t kTop = 65535;

using Pixel = std::array<int32_t, 3>;

// Levels between which highlights turn grey. Without a white level nothing reaches them.
struct FadeRange {
    int32_t start = kTop + 1;
    int32_t end = kTop + 2;

    explicit FadeRange(double whiteLevel) {
        const auto white = static_cast<int32_t>(std::min(whiteLevel, 1.0) * kTop);
        if (white <= 0) return;
        end = white;
        start = static_cast<int32_t>(0.75 * white);
    }
    double Position(int32_t level) const {
        return static_cast<double>(level - start) / (end - start);
    }
};

void FadeToGrey(Pixel& pixel, double amount) {
    const int32_t mean = (pixel[0] + pixel[1] + pixel[2]) / 3;
    for (int32_t& value : pixel) {
        value = static_cast<int32_t>(value * (1 - amount) + mean * amount);
    }
}

Pixel Multiply(const Matrix3x3& m, const Pixel& pixel) {
    constexpr double kFarOff = 1e8;  // a damaged matrix may give anything
    Pixel result;
    for (int k = 0; k < 3; ++k) {
        const double sum =
            m[3 * k] * pixel[0] + m[3 * k + 1] * pixel[1] + m[3 * k + 2] * pixel[2] + 0.5;
        result[k] = sum > -kFarOff ? static_cast<int32_t>(std::min(sum, kFarOff)) : 0;
    }
    return result;
}

Pixel Clamped(const Pixel& pixel) {
    return {std::clamp(pixel[0], 0, kTop), std::clamp(pixel[1], 0, kTop),
            std::clamp(pixel[2], 0, kTop)};
}

int32_t Largest(const Pixel& pixel) { return std::max({pixel[0], pixel[1], pixel[2]}); }

class NeutralTables {
 public:
    explicit NeutralTables(const std::vector<std::vector<uint16_t>>& tables) : m_tables(tables) {}
    bool IsUsable() const {
        return m_tables.empty() || (m_tables.size() == 3 &&
                                    std::all_of(m_tables.begin(), m_tables.end(),
                                                [](auto& table) { return table.size() > kTop; }));
    }
    Pixel LookUp(const Pixel& pixel) const {
        if (m_tables.empty()) return pixel;
        return {m_tables[0][pixel[0]], m_tables[1][pixel[1]], m_tables[2][pixel[2]]};
    }

 private:
    const std::vector<std::vector<uint16_t>>& m_tables;
};

// Hands each pixel as read and as the neutral tables make it to `develop`, and stores what that
// answers.
template <class Out, class Develop>
bool DevelopPixels(const CameraColor& color, const Rows<const uint16_t>& in, const Rows<Out>& out,
                   const Develop& develop) {
    const NeutralTables tables(color.neutral);
    if (!tables.IsUsable() || in.planes < 3 || out.planes < 3) return false;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t x = 0; x < std::min(in.width, out.width); ++x) {
            const Pixel source{in.At(x, row, 0), in.At(x, row, 1), in.At(x, row, 2)};
            const Pixel result = develop(source, tables.LookUp(source));
            for (int plane = 0; plane < 3; ++plane) {
                out.At(x, row, plane) = static_cast<Out>(result[plane]);
            }
        }
    }
    return true;
}

}  // namespace

bool ApplyCameraMatrixLine16(const CameraColor& color, const Rows<const uint16_t>& in,
                             const Rows<uint16_t>& out) {
    const FadeRange fade(color.fadesHighlights ? color.whiteLevel : 0);
    return DevelopPixels(color, in, out, [&](const Pixel&, const Pixel& neutral) {
        Pixel pixel = Multiply(color.matrix, neutral);
        const int32_t largest = Largest(neutral);
        if (largest > fade.start) FadeToGrey(pixel, std::min(1.0, fade.Position(largest)));
        return Clamped(pixel);
    });
}

bool ApplyCameraMatrix16(const CameraColor& color, const Rows<const uint16_t>& in,
                         const Rows<uint16_t>& out) {
    const FadeRange fade(color.whiteLevel);
    return DevelopPixels(color, in, out, [&](const Pixel& source, const Pixel& neutral) {
        Pixel pixel = Multiply(color.matrix, neutral);
        if (neutral[1] > fade.start) {
            // Strong in green alone is a colour, not a blown highlight.
            const double other = std::min(1.0, std::max(neutral[0], neutral[2]) / (fade.end / 1.5));
            const double amount = other * other * other * fade.Position(source[1]);
            FadeToGrey(pixel, std::clamp(amount, 0.0, 1.0));
        }
        return Clamped(pixel);
    });
}

bool DevelopRowsToBytes(const CameraColor& color, const Rows<const uint16_t>& in,
                        const Rows<uint8_t>& out, bool useCurve) {
    std::vector<uint16_t> curve(kTop + 1);
    if (useCurve) {
        BuildGammaTable(curve, 256, 2.2, false);
        ApplyContrastSCurve(curve, 256);
    }
    const FadeRange fade(color.fadesHighlights ? color.whiteLevel : 0);
    return DevelopPixels(color, in, out, [&](const Pixel&, const Pixel& neutral) {
        Pixel pixel = Clamped(Multiply(color.matrix, neutral));
        const int32_t largest = Largest(neutral);
        if (largest > fade.start) FadeToGrey(pixel, std::min(1.0, fade.Position(largest)));
        for (int32_t& value : pixel) value = useCurve ? curve[value] : value >> 8;
        return pixel;
    });
}

ChannelAverages MeasureChannelAverages(const Rows<const uint16_t>& rows,
                                       const std::vector<std::vector<uint16_t>>& neutral,
                                       uint16_t whiteLevel,
                                       const std::array<uint16_t, 3>& reference) {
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
    const NeutralTables tables(neutral);
    if (!tables.IsUsable() || rows.planes < 3) return {};
    const int32_t clip = whiteLevel != 0 ? static_cast<int32_t>(0.75 * whiteLevel) : kTop;
    const bool hasReference = reference[0] != 0 && reference[1] != 0 && reference[2] != 0;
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
            if (Largest(tables.LookUp(pixel)) >= clip) continue;
            if (hasReference && !isNearReference(pixel)) {
                ++rejected;
                continue;
            }
            all.Add(pixel);
            if (hasReference) byBrightness[pixel[1] / 4096].Add(pixel);
        }
    }

    Sum chosen = all;
    if (hasReference && all.count * 10 > all.count + rejected) {
        // The brightest tenth of the neutral pixels; the very brightest may be partly blown and the
        // darkest are mostly noise.
        Sum brightest;
        for (int i = 14; i >= 2 && brightest.count * 10 < all.count; --i) {
            brightest.Add(byBrightness[i]);
        }
        if (brightest.count * 10 >= all.count) chosen = brightest;
    }
    ChannelAverages averages;
    averages.pixels = chosen.count;
    for (int k = 0; k < 3 && chosen.count > 0; ++k) {
        averages.mean[k] = static_cast<uint16_t>(chosen.samples[k] / chosen.count);
    }
    return averages;
}

}  // namespace qm
