// Between three planes and packed pixels: by far the most frequent change of layout, so it has
// loops of its own that become vector instructions. `CopyRows` uses them.
#pragma once

#include <cstdint>

namespace qm {

void PackThreePlanes(const uint8_t* const (&planes)[3], uint8_t* pixels, int32_t count);
void PackThreePlanes(const uint16_t* const (&planes)[3], uint16_t* pixels, int32_t count);
void PackThreePlanes(const float* const (&planes)[3], float* pixels, int32_t count);

void UnpackThreePlanes(const uint8_t* pixels, uint8_t* const (&planes)[3], int32_t count);
void UnpackThreePlanes(const uint16_t* pixels, uint16_t* const (&planes)[3], int32_t count);
void UnpackThreePlanes(const float* pixels, float* const (&planes)[3], int32_t count);

}  // namespace qm
