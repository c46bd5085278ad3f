// `BakedGrid` is a colour conversion of 16-bit rows that was baked into a grid. Colours are mixed
// in doubles and leave through a table that is read between its entries, so that dark tones aren't
// rounded before a steep curve spreads them. It is a step of `ToneChain`.
#pragma once

#include <cstdint>
#include <span>

#include "engine/color/color_grid.h"
#include "engine/image/rows.h"

namespace qm {

class BakedGrid {
 public:
    explicit BakedGrid(const ColorGrid16& nodes);

    // `rows` are planar; `table` is reached by values 0 .. 1. For many threads at once.
    void Apply(const Rows<uint16_t>& rows, std::span<const uint16_t> table) const;

 private:
    ColorGridDouble m_grid;
};

}  // namespace qm
