// How bright pixels are, for the frame detectors: they measure the background of a scan by it.
#pragma once

#include <array>
#include <cstdint>

#include "engine/image/rows.h"

namespace qm {

// 0 ... 255.
inline uint8_t Luma(const Rows<const uint8_t>& picture, int32_t x, int32_t y) {
    const uint8_t* pixel = &picture.At(x, y);
    return static_cast<uint8_t>(
        (299 * pixel[0] + 587 * pixel[picture.planeStep] + 114 * pixel[2 * picture.planeStep]) /
        1000);
}

using ToneHistogram = std::array<int64_t, 256>;

// The middle of the five neighbouring tones that most pixels have; 0 when there are no pixels.
inline int FindStrongestTone(const ToneHistogram& histogram) {
    int64_t most = 0;
    int strongest = 0;
    for (int i = 2; i < 254; ++i) {
        int64_t count = 0;
        for (int k = i - 2; k <= i + 2; ++k) count += histogram[k];
        if (count <= most) continue;
        most = count;
        strongest = i;
    }
    return strongest;
}

}  // namespace qm
