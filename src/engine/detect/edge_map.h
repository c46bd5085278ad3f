// Thin lines along the edges in a grey picture, from which straight pieces are traced.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

// One byte for each pixel.
struct EdgeMap {
    static constexpr uint8_t kEdge = 255;
    static constexpr uint8_t kTraced = 128;  // an edge that belongs to a line already

    uint8_t& At(int32_t x, int32_t y) { return marks[ptrdiff_t{y} * width + x]; }
    uint8_t At(int32_t x, int32_t y) const { return marks[ptrdiff_t{y} * width + x]; }

    int32_t width = 0;
    int32_t height = 0;
    std::vector<uint8_t> marks;
};

// Smooths the picture a little first. Nothing is found within 3 pixels of its border.
EdgeMap ComputeEdgeMap(const Rows<const uint8_t>& grey);

}  // namespace qm
