#include "engine/image/random_dither_table.h"

namespace qm {

RandomDitherTable::RandomDitherTable(int valueCount, int bits, uint32_t seed)
    : m_bits(bits),
      m_table(static_cast<size_t>(valueCount) << bits),
      m_offsets(size_t{16} << bits) {
    std::minstd_rand random(seed);
    for (uint32_t& offset : m_offsets) offset = (random() >> 8) & ((1u << bits) - 1);
}

void RandomDitherTable::Apply(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) {
    const size_t mask = m_offsets.size() - 1;
    for (int32_t row = 0; row < in.count; ++row) {
        const uint8_t* from = in.Row(row);
        uint8_t* to = out.Row(row);
        for (int32_t x = 0; x < in.width; ++x) {
            m_next = (m_next + 1) & mask;
            to[x * out.pixelStep] =
                m_table[static_cast<size_t>(from[x * in.pixelStep]) << m_bits | m_offsets[m_next]];
        }
    }
}

}  // namespace qm
