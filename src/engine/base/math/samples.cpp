/*
 * Converts runs of samples one by one into a destination that the caller provides, without
 * allocating.
 */
#include "engine/base/math/samples.h"

#include <algorithm>

namespace qm {

void ExpandBitRow(std::span<const uint8_t> bits, std::span<uint8_t> pixels) {
    for (size_t x = 0; x < pixels.size(); ++x) {
        // Pixel 0 shifts by 7 and pixel 7 by 0; pixel 8 starts the next byte, so 10 pixels need 2
        // bytes.
        pixels[x] = bits[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
    }
}

void ConvertWordsToFloats(std::span<const uint16_t> words, std::span<float> floats) {
    for (size_t i = 0; i < words.size(); ++i) floats[i] = static_cast<float>(words[i]) / 65535.0f;
}

void ConvertFloatsToWords(std::span<const float> floats, std::span<uint16_t> words) {
    for (size_t i = 0; i < floats.size(); ++i) {
        // The order of the arguments turns "not a number" into 0.
        words[i] =
            static_cast<uint16_t>(std::min(std::max(0.0f, floats[i] * 65535.0f + 0.5f), 65535.0f));
    }
}

}  // namespace qm
