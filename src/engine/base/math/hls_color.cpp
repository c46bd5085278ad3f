/*
 * Converts colours between red, green, blue and hue, lightness, saturation. Both directions divide
 * the colour circle into six parts, starting at red and passing yellow, green, cyan, blue and
 * magenta; within a part one channel is highest, one lowest and the third moves between them.
 */
#include "engine/base/math/hls_color.h"

#include <algorithm>
#include <cmath>

namespace qm {

HlsColor RgbToHls(const RgbColor& color, double hueOfGreys) {
    const auto [red, green, blue] = color;
    const double max = std::max({red, green, blue});
    const double min = std::min({red, green, blue});
    HlsColor result{hueOfGreys, (max + min) / 2, 0};
    const double range = max - min;
    // Black and greys leave here, before the divisions by `range` and by the sums below.
    if (result.lightness <= 0 || !(range > 0)) return result;

    result.saturation = result.lightness <= 0.5 ? range / (max + min) : range / (2 - max - min);
    const double toRed = (max - red) / range;
    const double toGreen = (max - green) / range;
    const double toBlue = (max - blue) / range;
    // The highest channel picks two neighbouring sixths and the lowest decides between them.
    // Orange (1, 0.5, 0) gives 1 - 0.5 = 0.5, a hue of 1/12; pure red gives 5 + 1 = 6, a hue of 1.
    if (red == max) {
        result.hue = green == min ? 5 + toBlue : 1 - toGreen;
    } else if (green == max) {
        result.hue = blue == min ? 1 + toRed : 3 - toBlue;
    } else {
        result.hue = red == min ? 3 + toGreen : 5 - toRed;
    }
    result.hue /= 6;
    if (hueOfGreys == 0 && result.hue >= 1) result.hue -= 1;
    return result;
}

RgbColor HlsToRgb(const HlsColor& color) {
    const auto [hue, lightness, saturation] = color;
    const double high = lightness <= 0.5 ? lightness * (1 + saturation)
                                         : lightness + saturation - lightness * saturation;
    if (high <= 0) return {};
    // Lightness is the mean of `high` and `low`. With saturation 0 both are equal, so the hue has
    // no effect.
    const double low = 2 * lightness - high;
    // Whole turns don't matter; the mark for "no hue" is one of them.
    const double turned = (hue - std::floor(hue)) * 6;
    const int sextant = static_cast<int>(turned);
    const double rising = low + (high - low) * (turned - sextant);
    const double falling = high - (high - low) * (turned - sextant);
    switch (sextant) {
        case 0:
            return {high, rising, low};
        case 1:
            return {falling, high, low};
        case 2:
            return {low, high, rising};
        case 3:
            return {low, falling, high};
        case 4:
            return {rising, low, high};
        default:
            return {high, low, falling};
    }
}

}  // namespace qm
