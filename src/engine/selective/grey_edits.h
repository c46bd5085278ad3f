// What the grey conversion dialog changes: the shares of the three channels, which always add up to
// one, and how dark six colours become in grey.
#pragma once

#include <span>

#include "engine/base/bytes/four_char_code.h"
#include "engine/selective/grey_conversion.h"

namespace qm {

// On a bar that is divided into the shares of red, green and blue.
enum class GreyBoundary { kRedGreen, kGreenBlue };
// `place` runs from 0 to 1. Every channel keeps a share.
void MoveGreyBoundary(GreyConversionSettings& settings, GreyBoundary boundary, double place);

// Of a `SelectiveColor`, in percent; negative values make it lighter.
int GetGreyDarkness(const GreyConversionSettings& settings, int color);
void StepGreyDarkness(GreyConversionSettings& settings, int color, int step);

inline constexpr FourCharCode kGreyPresetType = MakeFourCharCode("GrL2");
// Whether a preset has the values that the mode of the settings uses.
bool IsGreyPreset(std::span<const uint8_t> record, const GreyConversionSettings& settings);
// Takes over everything but the mode. False, and nothing changed, when it isn't such a preset.
bool ApplyGreyPreset(std::span<const uint8_t> record, GreyConversionSettings& settings);

}  // namespace qm
