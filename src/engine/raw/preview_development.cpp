#include "engine/raw/preview_development.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/raw/camera_matrix.h"
#include "engine/raw/white_balance.h"

namespace qm {
namespace {

constexpr std::array<double, 3> kLuminance{0.299, 0.587, 0.114};

using Pixel = std::array<int, 3>;

Pixel Read(const Rows<uint8_t>& rows, int32_t x, int32_t y) {
    return {rows.At(x, y, 0), rows.At(x, y, 1), rows.At(x, y, 2)};
}

template <class Visit>
void ForPixels(const Rows<uint8_t>& rows, const Visit& visit) {
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) visit(x, y, Read(rows, x, y));
    }
}

// What makes the picture grey on average, as if blown pixels weren't there.
std::array<double, 3> FindGains(const Rows<uint8_t>& rows, int limit) {
    std::array<int64_t, 3> sums{};
    int64_t count = 0;
    ForPixels(rows, [&](int32_t, int32_t, const Pixel& pixel) {
        if (std::ranges::max(pixel) >= limit) return;
        for (size_t c = 0; c < 3; ++c) sums[c] += pixel[c];
        ++count;
    });
    std::array<double, 3> gains{1, 1, 1};
    if (std::ranges::min(sums) == 0) return gains;
    const auto largest = static_cast<double>(std::ranges::max(sums));
    for (size_t c = 0; c < 3; ++c) gains[c] = largest / static_cast<double>(sums[c]);
    return gains;
}

void StretchLevels(const Rows<uint8_t>& rows) {
    constexpr int kLeastRange = 84;  // flat pictures keep a part of their flatness
    int lowest = 255, highest = 0;
    ForPixels(rows, [&](int32_t, int32_t, const Pixel& pixel) {
        const int mean = (pixel[0] + pixel[1] + pixel[2]) / 3;
        lowest = std::min(lowest, mean);
        highest = std::max(highest, mean);
    });
    if (highest < lowest) return;
    const int range = highest - lowest;
    const double factor = range > kLeastRange ? 255.0 / range : 3;
    const double offset =
        range > kLeastRange ? lowest : static_cast<int>(lowest * 170.0 / (255 - range) + 0.5);
    ForPixels(rows, [&](int32_t x, int32_t y, const Pixel& pixel) {
        for (int c = 0; c < 3; ++c) {
            const double level = (pixel[c] - offset) * factor;
            rows.At(x, y, c) = static_cast<uint8_t>(std::clamp(level, 0.0, 255.0));
        }
    });
}

}  // namespace

void DevelopRawForPreview(const RawFileIdentity& camera, const Rows<const uint16_t>& in,
                          const Rows<uint8_t>& out) {
    RawDevelopEngine engine;
    engine.SelectCameraProfile(camera);
    BalanceAsShot(engine, [&](const AverageOptions& options) {
        return std::optional(MeasureChannelAverages(in, options));
    });
    const Matrix3x3 toSrgb = InvertMatrix3x3(GetRgbToXyzMatrix()).value();
    DevelopRowsToBytes(engine.MakeCameraColor(toSrgb), in, out);
}

void DevelopEmbeddedPreview(const RawInfo& camera, const Rows<uint8_t>& pixels) {
    constexpr double kSaturation = 1.25, kWhite = 255, kFadeStart = 0.75 * kWhite;
    const int white = static_cast<uint8_t>(camera.whiteLevel >> 6);
    const int limit = white == 0 ? 255 : white * 3 / 4;
    const std::array<double, 3> gains = FindGains(pixels, limit);
    const bool isTovek = std::string_view(camera.make) == "TOVEK";
    ForPixels(pixels, [&](int32_t x, int32_t y, const Pixel& pixel) {
        std::array<double, 3> balanced;
        double luminance = 0;
        for (size_t c = 0; c < 3; ++c) {
            balanced[c] = pixel[c] * gains[c];
            luminance += kLuminance[c] * balanced[c];
        }
        std::array<double, 3> result;
        for (size_t c = 0; c < 3; ++c)
            result[c] = kSaturation * balanced[c] + (1 - kSaturation) * luminance;
        if (pixel[1] > kFadeStart) {
            // Where green is blown and the others nearly are, there is no colour left.
            const int other = isTovek ? std::min(pixel[0], pixel[2]) : std::max(pixel[0], pixel[2]);
            const double others = std::min(1.0, other / (kWhite / 1.5));
            const double amount = (pixel[1] - kFadeStart) / (kWhite - kFadeStart);
            const double weight = std::clamp(others * others * others * amount, 0.0, 1.0);
            const double mean = (result[0] + result[1] + result[2]) / 3;
            for (double& level : result) level = level * (1 - weight) + mean * weight;
        }
        for (int c = 0; c < 3; ++c) {
            const double level = result[c];
            pixels.At(x, y, c) = static_cast<uint8_t>(std::clamp(level, 0.0, 255.0));
        }
    });
    StretchLevels(pixels);
}

}  // namespace qm
