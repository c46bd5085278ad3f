// Mirrors and turns the pixels of rows in memory. The delivery to the host, the writers, the
// printer and the preview all go through here, so that they agree with the rectangles of
// `orientation.h`.
#pragma once

#include <cstdint>
#include <utility>

#include "engine/image/orientation.h"
#include "engine/image/rows.h"

namespace qm {

// The same memory seen mirrored and turned: pixel (x, y) of the answer is the pixel that the
// orientation brings there. Costs nothing; rows of a turned view are columns in memory.
template <class Sample>
Rows<Sample> OrientedView(Rows<Sample> rows, Orientation orientation) {
    if (orientation.mirrorX) {
        rows.data += (rows.width - 1) * rows.pixelStep;
        rows.pixelStep = -rows.pixelStep;
    }
    if (orientation.mirrorY) {
        rows.data += (rows.count - 1) * rows.rowStep;
        rows.rowStep = -rows.rowStep;
    }
    if (orientation.swapAxes) {
        // Clockwise: the first displayed row is the first column, read from the bottom.
        rows.data += (rows.count - 1) * rows.rowStep;
        const ptrdiff_t step = rows.rowStep;
        rows.rowStep = rows.pixelStep;
        rows.pixelStep = -step;
        std::swap(rows.width, rows.count);
    }
    return rows;
}

// Copies the pixels of `in` to `out`, whatever the steps of both are, on all processors. Both have
// the same width, count and planes and don't overlap.
template <class Sample>
void CopyRows(const Rows<const Sample>& in, const Rows<Sample>& out);

// Writes `in` mirrored and turned to `out`, which has the turned width and count.
template <class Sample>
void TransformImageRows(const Rows<const Sample>& in, const Rows<Sample>& out,
                        Orientation orientation) {
    CopyRows(OrientedView(in, orientation), out);
}

// Mirrors rows in their own memory.
template <class Sample>
void MirrorImageRows(const Rows<Sample>& rows);

// Rows of 1-bit pixels: the first pixel is the highest bit of the first byte.
template <class Byte>
struct BitRows {
    Byte* data = nullptr;
    int32_t width = 0;  // pixels in a row
    int32_t count = 0;  // rows
    ptrdiff_t rowBytes = 0;
};

// Writes `in` mirrored and turned to `out`, which has the turned width and count and doesn't
// overlap `in`. Bits behind the last pixel of a row become 0.
void TransformBitRows(const BitRows<const uint8_t>& in, const BitRows<uint8_t>& out,
                      Orientation orientation);

}  // namespace qm
