// Small pictures that the detectors make for themselves, and views of the caller's rows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

// Owns interleaved pixels of 8 bits, which begin as 0.
class PixelBlock {
 public:
    PixelBlock(int32_t width, int32_t height, int32_t planes)
        : m_samples(size_t{1} * width * height * planes),
          m_rows(InterleavedRows(m_samples.data(), width, height, planes)) {}
    PixelBlock(PixelBlock&&) = default;
    PixelBlock& operator=(PixelBlock&&) = default;

    const Rows<uint8_t>& Pixels() const { return m_rows; }

 private:
    std::vector<uint8_t> m_samples;
    Rows<uint8_t> m_rows;
};

// Columns for rows: what runs down a picture runs along it.
template <class Sample>
Rows<Sample> Transpose(Rows<Sample> rows) {
    std::swap(rows.width, rows.count);
    std::swap(rows.pixelStep, rows.rowStep);
    return rows;
}

// The high bytes of deep rows, in the same memory. Samples are little-endian.
inline Rows<const uint8_t> HighBytes(const Rows<const uint16_t>& rows) {
    return {reinterpret_cast<const uint8_t*>(rows.data) + 1,
            rows.width,
            rows.count,
            rows.planes,
            rows.rowStep * 2,
            rows.pixelStep * 2,
            rows.planeStep * 2};
}

}  // namespace qm
