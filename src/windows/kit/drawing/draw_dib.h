// Shows packed bitmaps in windows: previews, thumbnails, pictures of dialogs. With `orient` the
// bitmap lies as the source does and is mirrored and turned as the person has chosen for the
// preview, and its colours are those of the working space; the item then holds the turned picture
// in the colours of the monitor.
#pragma once

#include "engine/image/packed_bitmap.h"
#include "platform/base/region.h"
#include "platform/gdi.h"

namespace qm {

// The largest place with the proportions of the picture, in the middle of the rectangle; at least
// one pixel on each side.
RECT FitPictureInRect(SIZE picture, const RECT& rect);

// Rows `firstRow` on (0 rows: all) at the same place of the item; item 0 is the window itself.
void DrawDib(const PackedDib& dib, HWND window, int item, bool orient, int firstRow = 0,
             int rowCount = 0, HDC dc = nullptr);
// A rectangle of the bitmap at the same place of the item, only inside `clip` when it is given.
void DrawDibRect(const PackedDib& dib, HWND window, int item, const RECT& rect, bool orient,
                 const Region* clip = nullptr);
// A rectangle of the bitmap over the whole item. With `orient` it keeps its proportions and stands
// in the middle, with `framed` inside a black line.
void StretchDibToItem(const PackedDib& dib, HWND window, int item, const RECT& source, bool orient,
                      bool framed = false);

// A part of a picture with an orientation of its own, as large as it fits into the middle of the
// rectangle. Its colours are those of the monitor already.
void DrawOrientedDib(HDC dc, const PackedDib& dib, const RECT& source, const RECT& target,
                     Orientation orientation);

// The whole of one that stands upright, in the colours of the working space.
void DrawWorkingDib(HDC dc, const PackedDib& dib, const RECT& target);

// A rectangle of one colour of the preview.
void DrawColorSwatch(HWND window, int item, const RECT& rect, COLORREF color);

}  // namespace qm
