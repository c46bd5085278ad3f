#include "engine/calibration/target_barcode.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace qm {
namespace {

constexpr size_t kBars = 5;  // of a symbol, two of them wide
constexpr size_t kMostSymbols = 7;
constexpr size_t kLeastSymbols = 6;

// By the wide bars, the first one highest. The first symbol is a letter.
struct Symbol {
    int value;
    char first;  // 0: it can't stand there
    char later;
};
constexpr Symbol kSymbols[] = {
    {24, 'D', '3'}, {9, 'E', '2'}, {6, 'R', '0'}, {17, 'T', '1'}, {3, 0, '7'},
    {5, 0, '4'},    {10, 0, '9'},  {12, 0, '6'},  {18, 0, '8'},   {20, 0, '5'},
};

}  // namespace

std::string DecodeTargetBarcode(std::span<const int> light) {
    if (light.empty()) return {};
    const auto [least, most] = std::ranges::minmax(light);
    const int threshold = least + (most - least) / 2;
    // Lengths of the dark bars.
    std::vector<int> bars;
    bool wasDark = false;
    for (const int value : light) {
        const bool isDark = value <= threshold;
        if (isDark && !wasDark) bars.push_back(0);
        if (isDark) ++bars.back();
        wasDark = isDark;
    }
    if (wasDark) bars.pop_back();  // its end isn't seen
    if (bars.size() < kLeastSymbols * kBars) return {};
    const auto [narrow, wide] = std::ranges::minmax(bars);
    const double limit = (narrow + wide) / 2.0;

    std::string code;
    for (size_t first = 0; first < bars.size() && code.size() < kMostSymbols; first += kBars) {
        if (first + kBars > bars.size()) return {};
        int value = 0;
        for (size_t i = 0; i < kBars; ++i) value = value * 2 + (bars[first + i] > limit ? 1 : 0);
        const auto symbol = std::ranges::find(kSymbols, value, &Symbol::value);
        if (symbol == std::end(kSymbols)) return {};
        const char character = code.empty() ? symbol->first : symbol->later;
        if (character == 0) return {};
        code += character;
    }
    return code.size() >= kLeastSymbols ? code : std::string();
}

std::string ReadTargetBarcode(const Rows<const uint8_t>& picture, const DoubleQuad& target,
                              bool hasLightBars) {
    // Where the strip lies, in parts of the target.
    constexpr double kLeft = 0.55, kRight = 0.95, kTop = 1.024, kBottom = 1.062;
    const auto transform = TransformQuad(target);
    if (!transform) return {};
    DoubleQuad band = QuadFromRect({kLeft, kTop, kRight - kLeft, kBottom - kTop});
    MapPointsThroughQuad(*transform, band);
    const double length = VectorLength2D(band[1] - band[0]);
    const double height = VectorLength2D(band[3] - band[0]);
    constexpr double kLongest = 100000;
    if (!(length >= 1 && height >= 1 && length < kLongest && height < kLongest)) return {};
    const int columns = static_cast<int>(length);
    const int rows = static_cast<int>(height);
    std::vector<int> light(columns);
    for (int column = 0; column < columns; ++column) {
        const double x = (column + 0.5) / columns;
        const DoublePoint top = band[0] + (band[1] - band[0]) * x;
        const DoublePoint bottom = band[3] + (band[2] - band[3]) * x;
        for (int row = 0; row < rows; ++row) {
            const DoublePoint place = top + (bottom - top) * ((row + 0.5) / rows);
            const auto px = static_cast<int32_t>(std::floor(place.x));
            const auto py = static_cast<int32_t>(std::floor(place.y));
            if (px < 0 || py < 0 || px >= picture.width || py >= picture.count) return {};
            const int level = picture.At(px, py, 1);
            light[column] += hasLightBars ? 255 - level : level;
        }
    }
    return DecodeTargetBarcode(light);
}

}  // namespace qm
