// Draws one picture in its cell, as the overview, the albums and the page layout show it.
#pragma once

#include "engine/lighttable/picture_item.h"
#include "platform/gdi.h"

namespace qm {

// The size of names and comments.
inline constexpr int kCellLabelPoints = 8;

// `place` is where the item's cell lies in the dc, which has a `ScaledFont` of that size. The type
// may stand above the picture, in capitals; `showsWholeName` is for those that it can't tell apart.
void DrawPictureCell(HDC dc, const PictureItem& item, const CellLook& look, const RECT& place,
                     bool showsWholeName = false);

// The picture alone, as large as it fits into the middle of the rectangle.
void DrawPicture(HDC dc, const PictureItem& item, const RECT& place);

// What follows the cursor while pictures are dragged: the one under the hand, and how many there
// are. The caller deletes it.
HBITMAP MakePictureDragImage(const PictureItem& held, int count, const CellLook& look);

}  // namespace qm
