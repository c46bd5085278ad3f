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

int LinesHeight(const CellLayout& layout) {
    return (layout.hasNameLine + layout.hasCommentLine) * layout.Pixels(kLineHeight);
}

int StripHeight(const CellLayout& layout) {
    return layout.hasTypeStrip ? layout.Pixels(kStripHeight) : 0;
}

// The last line of text, or one above or below it.
RECT LineFromBottom(RECT cell, const CellLayout& layout, int line) {
    ShrinkRect(cell, layout.Pixels(kTextInset), layout.Pixels(kTextInset));
    cell.bottom -= line * layout.Pixels(kLineHeight);
    cell.top = cell.bottom - layout.Pixels(kLineHeight);
    return cell;
}

}  // namespace

int ThumbnailSizeOfClass(int sizeClass) {
    constexpr int kSizes[] = {32, 64, 96, 128, 256, 512};
    return sizeClass >= 1 && sizeClass <= 6 ? kSizes[sizeClass - 1] : 128;
}

RECT CellFromPicture(const RECT& picture, const CellLayout& layout) {
    RECT cell = picture;
    ShrinkRect(cell, -layout.Pixels(kMargin), -layout.Pixels(kMargin));
    cell.top -= StripHeight(layout);
    cell.bottom += LinesHeight(layout);
    return cell;
}

RECT PictureFromCell(const RECT& cell, const CellLayout& layout) {
    RECT picture = cell;
    picture.top += StripHeight(layout);
    picture.bottom -= LinesHeight(layout);
    ShrinkRect(picture, layout.Pixels(kMargin), layout.Pixels(kMargin));
    return picture;
}

RECT NameLineRect(const RECT& cell, const CellLayout& layout) {
    return LineFromBottom(cell, layout, layout.hasCommentLine ? 1 : 0);
}

RECT CommentLineRect(const RECT& cell, const CellLayout& layout) {
    return LineFromBottom(cell, layout, layout.hasCommentLine ? 0 : -1);
}

RECT SquareCellAround(const RECT& rect, const CellLayout& layout) {
    const int side = std::max(GetRectWidth(rect), GetRectHeight(rect));
    const POINT center = GetRectCenter(rect);
    const int left = center.x - side / 2, top = center.y - side / 2;
    return CellFromPicture({left, top, left + side, top + side}, layout);
}

}  // namespace qm
