// Other views of rows, in the same memory.
#pragma once

#include <cstdint>
#include <utility>

#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

// The part that lies in a rectangle.
template <class Sample>
Rows<Sample> CutRows(Rows<Sample> rows, const RECT& area) {
    rows.data += area.top * rows.rowStep + area.left * rows.pixelStep;
    rows.width = area.right - area.left;
    rows.count = area.bottom - area.top;
    return rows;
}

// Columns for rows: what runs down a picture runs along it.
template <class Sample>
Rows<Sample> Transpose(Rows<Sample> rows) {
    std::swap(rows.width, rows.count);
    std::swap(rows.pixelStep, rows.rowStep);
    return rows;
}

// The high bytes of deep rows.
inline Rows<const uint8_t> HighBytes(const Rows<const uint16_t>& rows) {
    return {reinterpret_cast<const uint8_t*>(rows.data) + 1,
            rows.width,
            rows.count,
            rows.planes,
            rows.rowStep * 2,
            rows.pixelStep * 2,
            rows.planeStep * 2};
}

}  // namespace qm
