// `Rows` is a view of pixels in memory. One template serves planar rows, interleaved rows and
// packed bitmaps, because the steps between pixels, rows and planes are part of the view. Colour
// planes are in the order red, green, blue (cyan, magenta, yellow, black; L, a, b) everywhere.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qm {

template <class Sample>
struct Rows {
    Sample* data = nullptr;  // first sample of the first plane in the first row
    int32_t width = 0;       // pixels in a row
    int32_t count = 0;       // rows
    int32_t planes = 1;
    // Steps are counted in samples, not in bytes.
    ptrdiff_t rowStep = 0;
    ptrdiff_t pixelStep = 1;
    ptrdiff_t planeStep = 0;

    Sample* Row(int32_t row, int32_t plane = 0) const {
        return data + row * rowStep + plane * planeStep;
    }
    Sample& At(int32_t x, int32_t row, int32_t plane = 0) const {
        return Row(row, plane)[x * pixelStep];
    }
    // Rows `first` up to `first + number`, in the same memory.
    Rows Part(int32_t first, int32_t number) const {
        Rows part = *this;
        part.data += first * rowStep;
        part.count = number;
        return part;
    }
    operator Rows<const Sample>() const {
        return {data, width, count, planes, rowStep, pixelStep, planeStep};
    }
};

// Each row holds its planes one behind the other: all red samples, all green, all blue.
template <class Sample>
Rows<Sample> PlanarRows(Sample* data, int32_t width, int32_t count, int32_t planes) {
    return {data, width, count, planes, ptrdiff_t{width} * planes, 1, width};
}

// Each pixel holds its samples side by side.
template <class Sample>
Rows<Sample> InterleavedRows(Sample* data, int32_t width, int32_t count, int32_t planes) {
    return {data, width, count, planes, ptrdiff_t{width} * planes, planes, 1};
}

}  // namespace qm
