// Other views of rows, in the same memory.
#pragma once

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

}  // namespace qm
