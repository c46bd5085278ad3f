// Units of measure and resolutions that people choose from in the control windows.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

// Units in an inch, by unit code: inches, centimetres, picas, points. Code 4 is pixels, of which an
// inch has as many as the resolution says.
constexpr double kUnitsPerInch[] = {1.0, 2.54, 6.0, 72.0};
constexpr int kPixelUnit = 4;

// Inches; 0 for an unknown unit and for a resolution of 0.
double ConvertFromUnit(double value, int unit, double resolution);

// The number, from 1, of the smallest step that is at least `value`; one more than there are when
// all are smaller. The steps rise.
int FindResolutionStep(std::span<const int32_t> steps, int value);

}  // namespace qm
