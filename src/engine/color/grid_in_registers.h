// The quick form of looking colours up in a `ColorGrid` of 8 or 16 bits. It is called only where
// `HasWideRegisters` says so.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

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

constexpr int32_t kLeastQuickWidth = 64;

// The rows are planar and at least `kLeastQuickWidth` wide; both may be the same. The colours are
// those of `ApplyColorGrid`.
template <class Sample>
void LookUpInRegisters(const GridCells<Sample>& cells, const Rows<const Sample>& in,
                       const Rows<Sample>& out);

// Looks one planar row of any width up in place, without cutting the colours to whole levels, reads
// them between the entries of `table` (65536 of them) and rounds that. Answers the pixels that it
// has left as they were: those with a result exactly between two levels, and a few at the end.
std::vector<int32_t> LookUpThroughTable(const GridCells<uint16_t>& cells, const uint16_t* table,
                                        const Rows<uint16_t>& row);

}  // namespace qm
