#include "engine/settings/units.h"

#include <algorithm>

namespace qm {

double ConvertFromUnit(double value, int unit, double resolution) {
    double factor = 0;
    if (unit == kPixelUnit) factor = resolution;
    if (unit >= 0 && unit < kPixelUnit) factor = kUnitsPerInch[unit];
    return factor == 0 ? 0 : value / factor;
}

int FindResolutionStep(std::span<const int32_t> steps, int value) {
    return static_cast<int>(std::ranges::lower_bound(steps, value) - steps.begin()) + 1;
}

}  // namespace qm
