// Small conversions of runs of samples: 16 bits and floats, 1-bit rows and bytes.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

// One byte for each pixel of a 1-bit row, whose first pixel is the highest bit: a set bit is black.
void ExpandBitRow(std::span<const uint8_t> bits, std::span<uint8_t> pixels);
// 65535 is 1.0. The second span is the destination and at least as long as the first.
void ConvertWordsToFloats(std::span<const uint16_t> words, std::span<float> floats);
void ConvertFloatsToWords(std::span<const float> floats, std::span<uint16_t> words);

}  // namespace qm
