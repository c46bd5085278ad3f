// The picture while it is decoded: four samples of 16 bits for each pixel, row by row. Of a mosaic
// only the sample of the pixel's own colour is set until the others are worked out.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>

#include "engine/raw/raw_description.h"

namespace qm {

// Zeros that cost no time and no memory until they are touched. Null when there isn't enough.
template <class T>
auto AllocateZeros(int64_t count) {
    struct Free {
        void operator()(T* block) const { std::free(block); }
    };
    return std::unique_ptr<T[], Free>(
        static_cast<T*>(std::calloc(static_cast<size_t>(count), sizeof(T))));
}
template <class T>
using ZeroBlock = decltype(AllocateZeros<T>(0));

class RawImageBuffer {
 public:
    static constexpr int kChannels = 4;

    bool Allocate(int32_t width, int32_t height, uint32_t filters) {
        m_samples = nullptr;
        if (width <= 0 || height <= 0) return false;
        m_samples = AllocateZeros<uint16_t>(int64_t{width} * height * kChannels);
        m_width = width;
        m_height = height;
        m_filters = filters;
        return m_samples != nullptr;
    }

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    uint32_t Filters() const { return m_filters; }
    int ColorAt(int64_t row, int64_t column) const { return FilterColor(m_filters, row, column); }

    uint16_t* Pixel(int64_t row, int64_t column) {
        return m_samples.get() + (row * m_width + column) * kChannels;
    }
    const uint16_t* Pixel(int64_t row, int64_t column) const {
        return m_samples.get() + (row * m_width + column) * kChannels;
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
    ZeroBlock<uint16_t> m_samples;
    int32_t m_width = 0;
    int32_t m_height = 0;
    uint32_t m_filters = 0;
};

}  // namespace qm
