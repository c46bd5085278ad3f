// Pixels in groups of fixed size, plane by plane. Kernels with much arithmetic work on them,
// because loops of a constant length over plain arrays are what the compiler turns into vector
// instructions. Keep factors in local copies there and compute both sides of a choice before
// choosing.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>

#include "engine/image/fetch_ahead.h"
#include "engine/image/rows.h"

namespace qm {

constexpr int kGroupPixels = 128;

template <class Value>
using PixelPlane = std::array<Value, kGroupPixels>;
template <class Value>
using PixelGroup = std::array<PixelPlane<Value>, 3>;

// Planes are copied by the library, also whole ones: it moves as many bytes at once as the
// processor can. The compiler's own copies are made of small pieces, for which wide instructions
// have to wait.
template <class Sample>
void LoadGroup(const Rows<const Sample>& rows, int32_t row, int32_t x, int32_t count,
               PixelGroup<Sample>& group) {
    for (int32_t plane = 0; plane < std::min(rows.planes, 3); ++plane) {
        const Sample* from = &rows.At(x, row, plane);
        if (rows.pixelStep == 1) {
            std::memcpy(group[plane].data(), from, count * sizeof(Sample));
        } else {
            for (int32_t i = 0; i < count; ++i) group[plane][i] = from[i * rows.pixelStep];
        }
    }
}

template <class Sample>
void StoreGroup(const PixelGroup<Sample>& group, const Rows<Sample>& rows, int32_t row, int32_t x,
                int32_t count) {
    for (int32_t plane = 0; plane < std::min(rows.planes, 3); ++plane) {
        Sample* to = &rows.At(x, row, plane);
        if (rows.pixelStep == 1) {
            std::memcpy(to, group[plane].data(), count * sizeof(Sample));
        } else {
            for (int32_t i = 0; i < count; ++i) to[i * rows.pixelStep] = group[plane][i];
        }
    }
}

// Runs one row through `kernel(in, out)`. The last group may hold fewer pixels of the row; the rest
// are zeros or old ones.
template <class In, class Out, class Kernel>
void ConvertGroups(const Rows<const In>& in, const Rows<Out>& out, int32_t row,
                   const Kernel& kernel) {
    PixelGroup<In> source{};
    PixelGroup<Out> result{};
    const int32_t width = std::min(in.width, out.width);
    for (int32_t x = 0; x < width; x += kGroupPixels) {
        const int32_t count = std::min(kGroupPixels, width - x);
        FetchAhead(in, row, x + 4 * kGroupPixels, kGroupPixels);
        FetchAhead(out, row, x + 4 * kGroupPixels, kGroupPixels);
        LoadGroup(in, row, x, count, source);
        kernel(source, result);
        StoreGroup(result, out, row, x, count);
    }
}

}  // namespace qm
