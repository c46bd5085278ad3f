// The colours and colour ranges that a selective correction tells apart, and the rules by which a
// person corrects one without knowing its six components: lighter, more colourful, another hue.
// The selective colour dialog and the conversion to grey use them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "engine/frames/selective_color_layer.h"
#include "engine/selective/correction_tables.h"
#include "platform/base/types.h"

namespace qm {

// What is added to the pixels of one colour: percentages of the six components.
using ColorRow = std::span<int16_t, kColorComponents>;

// The two forms of a correction differ in their number of rows.
constexpr int CountColorRows(int32_t form) {
    return form == kSixColors ? kColorComponents : kColorRanges;
}

// Rows and ranges are on the circle of hues: range 0 is red, 1 orange, 2 yellow ... 11 rose. The
// rows of the form with six colours are the ranges with even numbers, in the order of the
// components.
int RangeOfRow(int32_t form, int row);
// `hue` in degrees, 0 to 359.
int RowOfHue(int32_t form, int hue);
// The hue of a colour in whole degrees; greys count as red.
int HueOf(COLORREF color);

// The colour of a range, mixed with white: 1 is the full colour, 0 white.
COLORREF GetRangeColor(int range, double strength = 1);

enum class ColorStep { kHue, kSaturation, kLightness };
// A positive step turns the hue from red towards yellow, makes the colour duller or darker.
void StepColorRow(ColorRow row, int range, ColorStep what, int step);

}  // namespace qm
