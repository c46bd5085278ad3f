// How strongly each pixel under a cloning brush takes the copied one. Brushes have one of fifteen
// shapes, from soft dots to half discs at an edge.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/frames/cloning_record.h"
#include "engine/image/orientation.h"

namespace qm {

class BrushMask {
 public:
    BrushMask() = default;  // of no size
    // The size of the brush is in pixels here.
    explicit BrushMask(const CloneBrush& brush);

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    // 0 leaves the pixel as it is, 255 replaces it.
    uint8_t At(int32_t x, int32_t y) const { return Row(y)[x >> m_shift]; }
    const uint8_t* Row(int32_t y) const {
        return m_values.data() + size_t{1} * (y >> m_shift) * m_storedWidth;
    }
    // Very large brushes are stored smaller: one value of a row for 1 << `Shift()` pixels.
    int Shift() const { return m_shift; }

 private:
    int32_t m_width = 0;
    int32_t m_height = 0;
    int32_t m_storedWidth = 0;
    int m_shift = 0;
    std::vector<uint8_t> m_values;
};

// The shape that looks like this one when the picture under it is mirrored and turned.
uint8_t OrientBrushShape(uint8_t shape, Orientation orientation);

}  // namespace qm
