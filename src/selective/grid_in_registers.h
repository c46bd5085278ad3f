// The quick form of looking colours up in a `ColorGrid` of 8 or 16 bits. It is called only where
// `HasWideRegisters` says so, and gives the colours of `ApplyColorGrid`.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "pipeline/rows.h"

namespace qm {

template <class Sample>
struct ColorGrid;

// The nodes of four cells that follow each other along blue, so that one load brings a whole cell.
template <class Sample>
struct alignas(64) CellRun {
    std::array<Sample, 64> samples;
};
template <class Sample>
using GridCells = std::vector<CellRun<Sample>>;

template <class Sample>
GridCells<Sample> ArrangeCells(const ColorGrid<Sample>& grid);

// Rows for the functions below are planar and at least this wide. `in` and `out` may be the same.
constexpr int32_t kLeastQuickWidth = 64;

template <class Sample>
void LookUpInRegisters(const GridCells<Sample>& cells, const Rows<const Sample>& in,
                       const Rows<Sample>& out);

// Colours of 16 bits are mixed with this many more, which are cut off in the end.
constexpr int kGridFractionBits = 12;

// Gives those bits too: the mixed colour is `out + fractions / 4096` without any rounding.
void LookUpInRegisters(const GridCells<uint16_t>& cells, const Rows<const uint16_t>& in,
                       const Rows<uint16_t>& out, const Rows<uint16_t>& fractions);

}  // namespace qm
