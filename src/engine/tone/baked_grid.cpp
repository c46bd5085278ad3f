#include "engine/tone/baked_grid.h"

#include <algorithm>
#include <vector>

#include "engine/base/vector_code.h"
#include "engine/base/wide_registers.h"

namespace qm {
namespace {

QM_WIDE_VECTORS void DivideByFull(const uint16_t* __restrict levels, int32_t count,
                                  double* __restrict values) {
    for (int32_t x = 0; x < count; ++x) values[x] = levels[x] / 65535.0;
}

// Between the entries of a table that is reached by values 0 .. 1.
QM_WIDE_VECTORS void LookUp(std::span<const uint16_t> table, const double* __restrict values,
                            int32_t count, uint16_t* __restrict levels) {
    const uint16_t* entries = table.data();
    const auto last = static_cast<int32_t>(table.size() - 1);
    for (int32_t x = 0; x < count; ++x) {
        const double position = last * values[x];
        const auto index = static_cast<int32_t>(position);
        const double fraction = position - index;
        levels[x] = static_cast<uint16_t>(static_cast<int32_t>(
            entries[index] * (1 - fraction) + entries[std::min(index + 1, last)] * fraction + 0.5));
    }
}

}  // namespace

BakedGrid::BakedGrid(const ColorGrid16& nodes) {
    DivideByFull(nodes.samples.data(), 3 * kGridColors, m_grid.samples.data());
#ifdef QM_WIDE_REGISTERS
    if (HasWideRegisters()) m_cells = ArrangeCells(nodes);
#endif
}

// Why the quick form gives the results of the doubles: level / 65535 * (65535 / 2048) is exactly
// level / 2048 in doubles, for every level, so both find the same nodes and shares. The quick form
// goes on without rounding errors, in steps of 1/4096 of a level. The doubles are less than 1e-10
// levels off before the table, and less than 1e-5 behind the steepest one. That shows only where a
// result lies exactly between two levels; such pixels, about one in 1000, are left to them.
void BakedGrid::Apply(const Rows<uint16_t>& rows, std::span<const uint16_t> table) const {
#ifdef QM_WIDE_REGISTERS
    if (!m_cells.empty() && HasWideRegisters() && table.size() == 65536) {
        for (int32_t y = 0; y < rows.count; ++y) {
            const Rows<uint16_t> row = rows.Part(y, 1);
            ApplyInDoublesAt(row, LookUpThroughTable(m_cells, table.data(), row), table);
        }
        return;
    }
#endif
    ApplyInDoubles(rows, table);
}

void BakedGrid::ApplyInDoubles(const Rows<uint16_t>& rows, std::span<const uint16_t> table) const {
    std::vector<double> colors(size_t{3} * rows.width);
    const Rows<double> row = PlanarRows(colors.data(), rows.width, 1, 3);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int plane = 0; plane < 3; ++plane) {
            DivideByFull(rows.Row(y, plane), rows.width, row.Row(0, plane));
        }
        ApplyColorGrid<double>(m_grid, row, row);
        for (int plane = 0; plane < 3; ++plane) {
            LookUp(table, row.Row(0, plane), rows.width, rows.Row(y, plane));
        }
    }
}

void BakedGrid::ApplyInDoublesAt(const Rows<uint16_t>& row, std::span<const int32_t> places,
                                 std::span<const uint16_t> table) const {
    if (places.empty()) return;
    std::vector<uint16_t> samples;
    for (int plane = 0; plane < 3; ++plane) {
        for (const int32_t x : places) samples.push_back(row.At(x, 0, plane));
    }
    ApplyInDoubles(PlanarRows(samples.data(), static_cast<int32_t>(places.size()), 1, 3), table);
    auto next = samples.begin();
    for (int plane = 0; plane < 3; ++plane) {
        for (const int32_t x : places) row.At(x, 0, plane) = *next++;
    }
}

}  // namespace qm
