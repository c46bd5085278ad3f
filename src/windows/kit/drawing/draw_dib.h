// Shows packed bitmaps in windows: previews, thumbnails, pictures of dialogs. Where nothing else is
// said, the bitmap lies as the source does and is mirrored and turned as the person has chosen for
// the preview, and its colours are those of the working space; the item then holds the turned
// picture in the colours of the monitor.
#pragma once

#include "engine/image/packed_bitmap.h"
#include "platform/gdi.h"

namespace qm {

// The largest place with the proportions of the picture, in the middle of the rectangle; at least
// one pixel on each side.
RECT FitPictureInRect(SIZE picture, const RECT& rect);

// In the corner of the item; item 0 is the window itself.
void DrawDib(const PackedDib& dib, HWND window, int item);
// A rectangle of the bitmap at the same place of the item.
void DrawDibRect(const PackedDib& dib, HWND window, int item, const RECT& rect);
// A rectangle of the bitmap in the middle of the item, as large as it fits.
void StretchDibToItem(const PackedDib& dib, HWND window, int item, const RECT& source);

// A part of a picture with an orientation of its own, as large as it fits into the middle of the
// rectangle. Its colours are those of the monitor already.
void DrawOrientedDib(HDC dc, const PackedDib& dib, const RECT& source, const RECT& target,
                     Orientation orientation);

// The whole of a small picture of a file, as `GetThumbnailForFile` has it.
void DrawThumbnail(HDC dc, const PackedDib& dib, const RECT& target, Orientation orientation);

// The whole of one that stands upright, in the colours of the working space.
void DrawWorkingDib(HDC dc, const PackedDib& dib, const RECT& target);

// A rectangle of one colour of the preview.
void DrawColorSwatch(HWND window, int item, const RECT& rect, COLORREF color);

}  // namespace qm
