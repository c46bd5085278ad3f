// Quick stages wait for memory: processors foresee a stream or two, not three planes that are read
// and three that are written. Stages that work on parts of a row say with `FetchAhead` which part
// comes later.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <type_traits>

#include "engine/image/rows.h"

namespace qm {

// `count` pixels from `x` on, as far as the row has them. Costs next to nothing.
// Always inline: the compiler drops calls of functions that do nothing else.
template <class Sample>
[[gnu::always_inline]] inline void FetchAhead(const Rows<Sample>& rows, int32_t row, int32_t x,
                                              int32_t count) {
    constexpr ptrdiff_t kLine = 64 / sizeof(Sample);  // samples that memory brings at once
    const auto step = static_cast<int32_t>(
        std::max<ptrdiff_t>(kLine / std::max<ptrdiff_t>(std::abs(rows.pixelStep), 1), 1));
    const int32_t end = std::min(x + count, rows.width);
    for (int32_t plane = 0; plane < rows.planes; ++plane) {
        for (int32_t i = x; i < end; i += step) {
            __builtin_prefetch(&rows.At(i, row, plane), std::is_const_v<Sample> ? 0 : 1);
        }
    }
}

// For loops that run straight through their samples and call this for every 64 bytes. It looks
// beyond the end of a row too, where the next one usually lies; a fetch can't fail.
template <class Sample>
[[gnu::always_inline]] inline void FetchAhead(Sample* current) {
    constexpr uintptr_t kDistance = 1024 * sizeof(Sample);
    __builtin_prefetch(reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(current) + kDistance),
                       std::is_const_v<Sample> ? 0 : 1);
}

}  // namespace qm
