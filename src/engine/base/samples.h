// Small conversions of runs of samples: 16 bits and floats, 1-bit rows and bytes.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

// One byte for each pixel of a 1-bit row, whose first pixel is the highest bit: a set bit is black.
void ExpandBitRow(std::span<const uint8_t> bits, std::span<uint8_t> pixels);

}  // namespace qm
