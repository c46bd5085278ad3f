// Where the parts of a picture's cell lie in a view of pictures: the picture in the middle, above
// it a strip for the kind of file, below it lines of text. The light table and the page layout
// place and draw their pictures with it. Rectangles are device pixels.
#pragma once

#include <cmath>

#include "platform/base/types.h"

namespace qm {

// What a view shows of its pictures.
struct CellLook {
    int sizeClass = 2;  // see `ThumbnailSizeOfClass`
    bool hasTypeStrip = true;
    bool hasNameLine = true;
    bool hasCommentLine = false;
    double scale = 1;  // device pixels of one unit

    int Pixels(int units) const { return static_cast<int>(std::lround(units * scale)); }
};

// The side of the square that holds a thumbnail, in units. Classes 1 to 6 grow from 32 to 512; all
// others have 128.
int ThumbnailSizeOfClass(int sizeClass);

RECT CellFromPicture(const RECT& picture, const CellLook& look);
RECT PictureFromCell(const RECT& cell, const CellLook& look);
// The lines exist only in looks that have them.
RECT NameLineRect(const RECT& cell, const CellLook& look);
RECT CommentLineRect(const RECT& cell, const CellLook& look);
// The cell of the smallest square that holds the rectangle.
RECT SquareCellAround(const RECT& rect, const CellLook& look);

}  // namespace qm
