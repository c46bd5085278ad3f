#include "engine/selective/color_ranges.h"

#include <algorithm>
#include <cmath>

#include "engine/base/math/hls_color.h"

namespace qm {
namespace {

// The components in the order of their hues, 60 degrees apart.
constexpr std::array<int, kColorComponents> kByHue{kRed, kYellow, kGreen, kCyan, kBlue, kMagenta};

int ComponentAt(int place) { return kByHue[(place + kColorComponents) % kColorComponents]; }

void Add(ColorRow row, int place, int change) {
    int16_t& value = row[ComponentAt(place)];
    value = ToPercentage(value + change);
}

// Of the range at `place` among the six colours. Amounts of red, green and blue count twice as much
// as those of cyan, magenta and yellow, because each stands for two of them.
void StepHue(ColorRow row, int place, int step) {
    const bool isInk = place % 2 != 0;
    const int own = (isInk ? 2 : 1) * std::abs(step);
    const int beside = (isInk ? 1 : 2) * std::abs(step);
    const int towards = step > 0 ? place + 1 : place - 1;
    const int away = step > 0 ? place - 1 : place + 1;
    // An earlier step the other way is taken back first.
    if (row[ComponentAt(away)] > 0) {
        Add(row, place, own);
        Add(row, away, -beside);
    } else {
        Add(row, place, -own);
        Add(row, towards, beside);
    }
}

}  // namespace

int RangeOfRow(int32_t form, int row) {
    if (form != kSixColors) return row;
    return 2 * static_cast<int>(std::ranges::find(kByHue, row) - kByHue.begin());
}

int RowOfHue(int32_t form, int hue) {
    if (form == kSixColors) return ComponentAt((hue + 30) / 60);
    return (hue + 15) / 30 % kColorRanges;
}

int HueOf(COLORREF color) {
    const HlsColor hls =
        RgbToHls({GetRValue(color) / 255.0, GetGValue(color) / 255.0, GetBValue(color) / 255.0});
    return static_cast<int>(std::lround(hls.hue * 360)) % 360;
}

COLORREF GetRangeColor(int range, double strength) {
    // How far each channel falls below white.
    struct Depth {
        int red, green, blue;
    };
    static constexpr Depth kDepths[kColorRanges] = {
        {0, 255, 255}, {0, 127, 255}, {0, 0, 255},   {63, 0, 255},  {255, 0, 255}, {255, 0, 63},
        {255, 0, 0},   {255, 127, 0}, {255, 255, 0}, {127, 255, 0}, {0, 255, 0},   {0, 255, 91}};
    const Depth& depth = kDepths[range];
    const auto mix = [strength](int below) { return static_cast<int>(255 - below * strength); };
    return RGB(mix(depth.red), mix(depth.green), mix(depth.blue));
}

void StepColorRow(ColorRow row, int range, ColorStep what, int step) {
    const int place = range / 2;
    const bool isBetween = range % 2 != 0;  // two of the six colours
    const bool isInk = place % 2 != 0;
    constexpr int kOpposite = 3;
    switch (what) {
        case ColorStep::kLightness:
            Add(row, place, step);
            Add(row, place + kOpposite, step);
            return;
        case ColorStep::kSaturation:
            if (isBetween) {
                for (int side : {place, place + 1}) {
                    Add(row, side, -step);
                    Add(row, side + kOpposite, step);
                }
                return;
            }
            Add(row, place, isInk ? -2 * step : -step);
            Add(row, place + kOpposite, isInk ? step : 2 * step);
            return;
        case ColorStep::kHue:
            if (!isBetween) return StepHue(row, place, step);
            Add(row, place - 1, -step);
            Add(row, place + 2, step);
            return;
    }
}

}  // namespace qm
