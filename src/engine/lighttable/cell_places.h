// Where the cells of a view of pictures lie: one after the other in rows, or freely, as a person
// has put them; and to which cell the arrow keys lead. Everything counts from the start of the
// view's content, in the unit of the given rectangles. An empty rectangle is a picture that doesn't
// count.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "engine/base/geometry/direction.h"
#include "engine/lighttable/picture_cell.h"

namespace qm {

// The places that pictures of one size take in rows.
struct CellGrid {
    SIZE cell;
    int gap = 10;   // between cells, and at the edges of the view
    int width = 0;  // of the view

    SIZE Pitch() const { return {cell.cx + gap, cell.cy + gap}; }
    int Columns() const;
    POINT PlaceOf(size_t n) const;  // top left corner
};
CellGrid MakeCellGrid(const CellLook& look, int viewWidth);

// --- Free places ----------------------------------------------------------------------------

// For a new picture: behind the last one in the lowest row, or below it.
POINT FindFreePosition(std::span<const RECT> cells, const CellGrid& grid);
// `corner`, or further right and down as long as another cell begins nearly there, so that no
// picture hides another one completely.
POINT MoveApart(std::span<const RECT> cells, POINT corner, int distance);
// The new corners of all cells, each on the nearest free place of the grid.
std::vector<POINT> SnapToGrid(std::span<const RECT> cells, const CellGrid& grid);

// The cells as people read them: row by row, each from left to right.
std::vector<size_t> ReadingOrder(std::span<const RECT> cells);

// --- Arrow keys -----------------------------------------------------------------------------

// The outermost cell; -1 when there is none.
int FindEdgePicture(std::span<const RECT> cells, Direction direction);
// The next cell in the same row or column, else the one that comes nearest in another; -1: none.
int FindNextCell(std::span<const RECT> cells, const RECT& from, Direction direction);

}  // namespace qm
