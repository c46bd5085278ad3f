// `RowBlock` owns the memory of some rows on the road of an image: 8 or 16 bits a sample, planes
// one behind the other in each row.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

class RowBlock {
 public:
    // Makes room for `count` rows; what they hold is not defined.
    void Reset(int32_t width, int32_t count, int32_t planes, int sampleBytes) {
        m_width = width;
        m_count = count;
        m_planes = planes;
        m_sampleBytes = sampleBytes;
        const size_t size = RowBytes() * static_cast<size_t>(count);
        if (m_bytes.size() < size) m_bytes.resize(size);
    }
    void Shorten(int32_t count) { m_count = count; }

    int32_t Width() const { return m_width; }
    int32_t Count() const { return m_count; }
    int32_t Planes() const { return m_planes; }
    int SampleBytes() const { return m_sampleBytes; }
    size_t RowBytes() const { return size_t{1} * m_width * m_planes * m_sampleBytes; }
    uint8_t* Data() { return m_bytes.data(); }
    const uint8_t* Data() const { return m_bytes.data(); }

    // `Sample` must be as wide as the block's samples.
    template <class Sample>
    Rows<Sample> As() {
        return PlanarRows(reinterpret_cast<Sample*>(m_bytes.data()), m_width, m_count, m_planes);
    }
    template <class Sample>
    Rows<const Sample> As() const {
        return PlanarRows(reinterpret_cast<const Sample*>(m_bytes.data()), m_width, m_count,
                          m_planes);
    }

 private:
    int32_t m_width = 0;
    int32_t m_count = 0;
    int32_t m_planes = 1;
    int m_sampleBytes = 1;
    std::vector<uint8_t> m_bytes;
};

}  // namespace qm
