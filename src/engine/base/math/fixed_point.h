// Numbers with 16 binary places in 32 bits (65536 is 1.0), in which hosts exchange resolutions and
// colour profiles store their values. Results beyond the range end at its limits.
#pragma once

#include <algorithm>
#include <cstdint>

namespace qm {

using Fixed = int32_t;

constexpr double FixedToDouble(Fixed value) { return value / 65536.0; }

constexpr Fixed DoubleToFixed(double value) {
    const double shifted = value * 65536.0 + 0.5;
    if (shifted != shifted) return 0;
    return static_cast<Fixed>(std::clamp(shifted, -2147483648.0, 2147483647.0));
}

constexpr Fixed MakeFixedRatio(int32_t a, int32_t b) {
    return b == 0 ? 0 : DoubleToFixed(static_cast<double>(a) / b);
}

constexpr Fixed MultiplyFixed(Fixed a, Fixed b) {
    return DoubleToFixed(FixedToDouble(a) * FixedToDouble(b));
}

}  // namespace qm
