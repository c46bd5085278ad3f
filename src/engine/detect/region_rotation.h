// Turns parts of a picture upright, so that what stands askew can be measured along rows and
// columns.
#pragma once

#include <cstdint>

#include "engine/base/geometry/polygon_kit.h"
#include "engine/image/row_block.h"

namespace qm {

// The pixels of `area` after the picture was turned by `angle` (radians, clockwise) about `centre`.
// Pixels that the picture doesn't have are 0.
RowBlock RotateRegionBilinear(const Rows<const uint8_t>& picture, const RECT& area,
                              const POINT& centre, float angle);
// The same with whole pixels of the picture, for measuring colours that mustn't mix.
RowBlock RotateRegionNearest(const Rows<const uint8_t>& picture, const RECT& area,
                             const POINT& centre, float angle);

}  // namespace qm
