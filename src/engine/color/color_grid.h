// `ColorGrid` is a cube of 33 x 33 x 33 colours that stands for a whole correction: a pixel is
// looked up between its neighbouring nodes. The preview simulates the output with such a grid, the
// final image bakes input profiles of devices into one, and a selective correction can become one.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

constexpr int kGridNodes = 33;  // along each axis
constexpr int kGridColors = kGridNodes * kGridNodes * kGridNodes;

// Red, green and blue of each node; blue varies fastest. The last node of an axis stands for the
// largest sample, the others are 8 (8 bits) or 2048 (16 bits) apart; doubles run from 0 to 1.
template <class Sample>
struct ColorGrid {
    // Four more than the nodes need, so that loops may read a little further than they have to.
    std::vector<Sample> samples = std::vector<Sample>(size_t{kGridColors} * 3 + 4);

    // All nodes as one row of pixels, for running the grid through a correction.
    Rows<Sample> AsRow() { return InterleavedRows(samples.data(), kGridColors, 1, 3); }
};
using ColorGrid8 = ColorGrid<uint8_t>;
using ColorGrid16 = ColorGrid<uint16_t>;
using ColorGridDouble = ColorGrid<double>;

// The grid that changes nothing.
template <class Sample>
ColorGrid<Sample> MakeIdentityGrid();

// Grids for 8 and 16 bits from one in doubles.
template <class Sample>
ColorGrid<Sample> ConvertColorGrid(const ColorGridDouble& grid);

// Looks the colours of rows up in the grid; both may be the same rows. For many threads at once.
template <class Sample>
void ApplyColorGrid(const ColorGrid<Sample>& grid, const Rows<const Sample>& in,
                    const Rows<Sample>& out);

}  // namespace qm
