// The kernels of selective colour correction: they run rows of red, green and blue through prepared
// tables or colour grids, at 8 and 16 bits. Source and destination may be the same rows. All may be
// called from many threads at once.
#pragma once

#include <optional>

#include "pipeline/rows.h"
#include "selective/color_grid.h"
#include "selective/correction_tables.h"

namespace qm {

// `place` says where the first pixel lies in the image, for the mask of the tables. Colours that
// have no place in the image (cells of a colour cube) go without one, and the mask doesn't count.
template <class Sample>
void ApplySixColorTable(const SixColorTableRecord& tables, const Rows<const Sample>& in,
                        const Rows<Sample>& out, std::optional<PixelPlace> place = {});

template <class Sample>
void ApplyRangeTables(const RangeCorrectionRecord& tables, const Rows<const Sample>& in,
                      const Rows<Sample>& out, std::optional<PixelPlace> place = {});

// Looks the colours up in a grid. `Sample` is uint8_t, uint16_t or double (0 up to 1).
template <class Sample>
void ApplyColorGrid(const ColorGrid<Sample>& grid, const Rows<const Sample>& in,
                    const Rows<Sample>& out);

// The same for a grid that holds a masked correction.
void ApplyMaskedColorGrid(const ColorGrid8& grid, const LayerMask& mask,
                          const Rows<const uint8_t>& in, const Rows<uint8_t>& out,
                          PixelPlace place);

}  // namespace qm
