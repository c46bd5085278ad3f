// What other rooms get to know about a camera raw file. Records of its kind are stored, so the
// layout is fixed.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qm {

struct RawInfo {
    int16_t columnAspect = 1;  // 2: a column (row) stands for two of square pixels
    int16_t rowAspect = 1;
    char make[64] = {};
    char model[64] = {};
    char secondModel[64] = {};
    uint8_t flag = 0;
    uint8_t reserved1[3] = {};
    uint32_t thumbnailOffset = 0;
    int32_t mode = 1;  // 4 for some cameras of Kodak
    float unitFactor = 1;
    uint32_t whiteLevel = 0;  // above 8192 and up to 16384
    uint32_t blackLevel = 0;
    float redRatio = 0;  // multipliers of the white balance, relative to green
    float blueRatio = 0;
    uint8_t reserved2[60] = {};
    double exposureDivisor = 1;
};
static_assert(sizeof(RawInfo) == 296);
static_assert(offsetof(RawInfo, flag) == 196 && offsetof(RawInfo, thumbnailOffset) == 200 &&
              offsetof(RawInfo, redRatio) == 220 && offsetof(RawInfo, exposureDivisor) == 288);

}  // namespace qm
