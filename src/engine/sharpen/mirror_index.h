#pragma once

#include <cstdint>

namespace qm {

// The row or column that stands for one beyond the border: the picture continues as in a mirror,
// with its outermost row twice. Also right for pictures that are smaller than the step beyond.
inline int32_t MirrorIndex(int32_t index, int32_t count) {
    if (index >= 0 && index < count) return index;
    const int32_t period = 2 * count;
    const int32_t place = ((index % period) + period) % period;
    return place < count ? place : period - 1 - place;
}

}  // namespace qm
