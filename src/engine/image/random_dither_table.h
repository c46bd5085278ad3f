// Random dithering for the preview: spreads the steps of a tone table with many levels over
// neighbouring pixels. The preview keeps one for each colour channel and fills it itself.
#pragma once

#include <cstdint>
#include <random>
#include <span>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

class RandomDitherTable {
 public:
    // `valueCount` input values with 2^bits random offsets each.
    RandomDitherTable(int valueCount, int bits, uint32_t seed = std::random_device{}());

    // To be filled by the owner: entry (v << bits) | o is the output for value v at offset o.
    std::span<uint8_t> Table() { return m_table; }
    // Each pixel takes the next offset, also across calls, so rows are given in their order. Input
    // values lie below `valueCount`.
    void Apply(const Rows<const uint8_t>& in, const Rows<uint8_t>& out);

 private:
    int m_bits;
    std::vector<uint8_t> m_table;
    std::vector<uint32_t> m_offsets;
    size_t m_next = 0;
};

}  // namespace qm
