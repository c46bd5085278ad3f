// The quick form of looking colours up in a `ColorGrid`, for processors that can keep parts of it
// in registers.
#pragma once

#include <array>
#include <cstdint>

#include "selective/color_grid.h"

namespace qm {

// Gives up to `count` pixels the same colours as the portable form does; `source` and `result` are
// planes and may be the same. Returns how many pixels are done: it stops early where neighbouring
// pixels differ so much that the portable form is quicker, and does none on other processors.
template <class Sample>
int32_t LookUpInRegisters(const ColorGrid<Sample>& grid, const std::array<const Sample*, 3>& source,
                          const std::array<Sample*, 3>& result, int32_t count);

}  // namespace qm
