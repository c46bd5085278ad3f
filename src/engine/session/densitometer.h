// What the densitometer shows: a colour before and after the corrections, in the numbers of one of
// seven colour models.
#pragma once

#include <array>

#include "engine/session/host_colors.h"

namespace qm {

struct GeneralSettings;

// As the general settings store them.
enum class ColorModel { kRgb, kCmyk, kLab, kCmy, kHsl, kGrey, kLch };
constexpr int kColorModels = 7;

struct ColorReading {
    std::array<int, 4> values{};
    int total = 0;  // of all inks, in CMYK
    // A colour that the output can't show, and what comes out in its place.
    bool isOutOfGamut = false;
    ByteColor printed{};
};
// Whether the colours of the output are those of a profile, which the preview can simulate.
bool HasOutputProfile(const GeneralSettings& settings);
// Whether finished images have inks in place of red, green and blue.
bool HasInkOutput(const GeneralSettings& settings);

// Hides a channel of those that are shown (a set bit each) or shows it again; `all` of them when
// none would be left.
uint8_t ToggleShownChannel(uint8_t shown, uint8_t all, int channel);

// How many of the values the model has.
int CountChannels(ColorModel model);
// Their letters; empty ones are left over.
std::array<const char*, 4> GetChannelLabels(ColorModel model);
// Frames without colours, and the model "grey", have grey readings; on the screen they look as the
// profile of grey pictures says.
ByteColor GetMeasuredColor(const ByteColor& color, ColorModel model, bool isGreyFrame);
ColorReading ReadColor(const ByteColor& measured, ColorModel model,
                       const GeneralSettings& settings);

}  // namespace qm
