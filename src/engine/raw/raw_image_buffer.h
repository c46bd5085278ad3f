// The picture while it is decoded: four samples of 16 bits for each pixel, row by row. Of a mosaic
// only the sample of the pixel's own colour is set until the others are worked out. Some room
// around the picture spares the steps that look at neighbours a test at each edge.
#pragma once

#include <cstdint>
#include <span>

#include "engine/image/large_block.h"
#include "engine/raw/raw_description.h"

namespace qm {

class RawImageBuffer {
 public:
    static constexpr int kChannels = 4;
    static constexpr int64_t kPadding = 8;  // pixels on each side, which may be used like others

    bool Allocate(int32_t width, int32_t height, uint32_t filters) {
        m_block = {};
        if (width <= 0 || height <= 0) return false;
        m_block =
            LargeBlock(sizeof(uint16_t) * kChannels * static_cast<size_t>(width + 2 * kPadding) *
                       static_cast<size_t>(height + 2 * kPadding));
        m_width = width;
        m_height = height;
        m_filters = filters;
        return m_block.Data() != nullptr;
    }

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    // Pixels from one row to the next.
    int64_t Stride() const { return m_width + 2 * kPadding; }
    int ColorAt(int64_t row, int64_t column) const { return FilterColor(m_filters, row, column); }

    uint16_t* Pixel(int64_t row, int64_t column) {
        return static_cast<uint16_t*>(m_block.Data()) + Offset(row, column);
    }
    const uint16_t* Pixel(int64_t row, int64_t column) const {
        return static_cast<const uint16_t*>(m_block.Data()) + Offset(row, column);
    }
    std::span<uint16_t> Row(int64_t row) {
        return {Pixel(row, 0), static_cast<size_t>(m_width) * kChannels};
    }

    // Places outside of the picture are left out, so loaders can run over its edges.
    bool Has(int64_t row, int64_t column) const {
        return row >= 0 && row < m_height && column >= 0 && column < m_width;
    }
    // The sample of the pixel's own colour.
    void Put(int64_t row, int64_t column, int64_t value) {
        if (Has(row, column))
            Pixel(row, column)[ColorAt(row, column)] = static_cast<uint16_t>(value);
    }
    void PutChannel(int64_t row, int64_t column, int channel, int64_t value) {
        if (Has(row, column) && channel < kChannels) {
            Pixel(row, column)[channel] = static_cast<uint16_t>(value);
        }
    }

 private:
    int64_t Offset(int64_t row, int64_t column) const {
        return ((row + kPadding) * Stride() + column + kPadding) * kChannels;
    }

    LargeBlock m_block;
    int32_t m_width = 0;
    int32_t m_height = 0;
    uint32_t m_filters = 0;
};

}  // namespace qm
