/*
 * Computes the rectangles of a picture's cell and its parts from a `CellLook`. `CellFromPicture`
 * and `PictureFromCell` undo each other because they use the same margin, strip and line heights,
 * each rounded to pixels by itself. The text lines are measured upwards from the bottom of the
 * cell.
 */
#include "engine/lighttable/picture_cell.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

// In units.
constexpr int kMargin = 5;
constexpr int kStripHeight = 11;
constexpr int kLineHeight = 16;
constexpr int kTextInset = 4;

int LinesHeight(const CellLook& look) {
    return (look.hasNameLine + look.hasCommentLine) * look.Pixels(kLineHeight);
}

int StripHeight(const CellLook& look) { return look.hasTypeStrip ? look.Pixels(kStripHeight) : 0; }

// The last line of text, or one above or below it.
RECT LineFromBottom(RECT cell, const CellLook& look, int line) {
    ShrinkRect(cell, look.Pixels(kTextInset), look.Pixels(kTextInset));
    cell.bottom -= line * look.Pixels(kLineHeight);
    cell.top = cell.bottom - look.Pixels(kLineHeight);
    return cell;
}

}  // namespace

int ThumbnailSizeOfClass(int sizeClass) {
    constexpr int kSizes[] = {32, 64, 96, 128, 256, 512};
    return sizeClass >= 1 && sizeClass <= 6 ? kSizes[sizeClass - 1] : 128;
}

RECT CellFromPicture(const RECT& picture, const CellLook& look) {
    RECT cell = picture;
    // Negative amounts make the rectangle grow. With the default look at scale 1, a picture of 64
    // x 64 gets a cell of 74 x 101.
    ShrinkRect(cell, -look.Pixels(kMargin), -look.Pixels(kMargin));
    cell.top -= StripHeight(look);
    cell.bottom += LinesHeight(look);
    return cell;
}

RECT PictureFromCell(const RECT& cell, const CellLook& look) {
    RECT picture = cell;
    picture.top += StripHeight(look);
    picture.bottom -= LinesHeight(look);
    ShrinkRect(picture, look.Pixels(kMargin), look.Pixels(kMargin));
    return picture;
}

RECT NameLineRect(const RECT& cell, const CellLook& look) {
    return LineFromBottom(cell, look, look.hasCommentLine ? 1 : 0);
}

RECT CommentLineRect(const RECT& cell, const CellLook& look) {
    return LineFromBottom(cell, look, look.hasCommentLine ? 0 : -1);
}

RECT SquareCellAround(const RECT& rect, const CellLook& look) {
    const int side = std::max(GetRectWidth(rect), GetRectHeight(rect));
    const POINT center = GetRectCenter(rect);
    // The far edges are `left + side` and `top + side`, so an odd side keeps its full length
    // although its half is rounded down.
    const int left = center.x - side / 2, top = center.y - side / 2;
    return CellFromPicture({left, top, left + side, top + side}, look);
}

}  // namespace qm
