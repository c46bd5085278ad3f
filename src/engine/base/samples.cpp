#include "engine/base/samples.h"

#include <algorithm>

namespace qm {

void ExpandBitRow(std::span<const uint8_t> bits, std::span<uint8_t> pixels) {
    for (size_t x = 0; x < pixels.size(); ++x) {
        pixels[x] = bits[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
    }
}

}  // namespace qm
