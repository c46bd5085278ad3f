/*
 * Sends rows of 16-bit colours through a colour grid and then through a table, in place. The
 * constructor turns the nodes into doubles of 0 to 1 once; Apply does the same with each row, lets
 * ApplyColorGrid work on it, and looks the results up in the table, which leads back to 16 bits.
 */
#include "engine/tone/baked_grid.h"

#include <algorithm>
#include <vector>

#include "engine/base/threads/vector_code.h"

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
        // Values must lie in 0 to 1 and the table must not be empty. With 256 entries, 0.5 falls
        // on 127.5, halfway between entries 127 and 128. At 1 the index is the last entry, and the
        // limit on its neighbour prevents a read past the end.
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
}

void BakedGrid::Apply(const Rows<uint16_t>& rows, std::span<const uint16_t> table) const {
    // One row of three planes, used again for every row.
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

}  // namespace qm
