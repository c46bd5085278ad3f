// A selective correction as a grid of colours, which takes the same time however many ranges it
// corrects.
#pragma once

#include "engine/color/color_grid.h"
#include "engine/selective/correction_tables.h"

namespace qm {

// The correction as a grid, without its mask.
ColorGrid8 BuildColorGrid8(const RangeCorrectionRecord& tables);

// For a grid that stands for a masked correction. `place` is where the first pixel lies.
void ApplyMaskedColorGrid(const ColorGrid8& grid, const LayerMask& mask,
                          const Rows<const uint8_t>& in, const Rows<uint8_t>& out,
                          PixelPlace place);

}  // namespace qm
