/*
 * Paints a picture's cell from its item and look, and builds the small image that follows the
 * cursor in a drag. Both use DrawPicture, which falls back to a stock bitmap when there is no
 * thumbnail. The steps in a cell paint over each other, so their order decides what stays visible:
 * background, type strip, picture, progress bar, frames, status badges and then the text lines.
 * Nothing is kept between calls.
 */
#include "windows/lighttable/picture_cells.h"

#include <algorithm>
#include <string>

#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/drawing/picture_badges.h"
#include "windows/kit/panes/pane_drawing.h"

namespace qm {
namespace {

constexpr int kPictureFile = 61902;  // picture
constexpr COLORREF kUnsavedTurn = RGB(0xD6, 0x45, 0x45);

RECT Moved(RECT rect, int dx, int dy) {
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

void Fill(HDC dc, const RECT& rect, COLORREF color) { FillRect(dc, rect, SolidBrush(color)); }

// How much of the file has been converted.
void DrawProgress(HDC dc, const PictureItem& item, const RECT& picture, int scale) {
    constexpr int kHeight = 8;
    constexpr COLORREF kDone = RGB(0x2F, 0x7F, 0xD1);
    RECT bar = picture;
    // The bar covers the lower edge of the picture and is 8 units high, so 16 pixels at a scale of
    // 2.
    bar.top = bar.bottom - kHeight * scale;
    FillRect(dc, bar, GetSysColorBrush(COLOR_WINDOW));
    FrameRect(dc, bar, GetSysColorBrush(COLOR_WINDOWTEXT));
    // Leaves an empty bar and keeps the division below from having a zero divisor.
    if (item.progressTotal <= 0) return;
    ShrinkRect(bar, scale, scale);
    const double done = double(item.progressDone) / double(item.progressTotal);
    // Adding 0.5 rounds to the nearest pixel: 2 of 3 parts in a bar 100 wide give 67. The clamp
    // holds the bar in its frame when more is done than was announced.
    bar.right = bar.left + static_cast<int>(std::clamp(done, 0.0, 1.0) * GetRectWidth(bar) + 0.5);
    Fill(dc, bar, kDone);
}

void DrawLabel(HDC dc, const std::string& text, RECT place, COLORREF color) {
    SetTextColor(dc, color);
    SetBkMode(dc, TRANSPARENT);
    DrawText(dc, text, &place,
             DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

std::string FirstLine(const std::string& text) {
    // Without a line break the search gives npos, and substr then returns the whole text.
    return text.substr(0, text.find_first_of("\r\n"));
}

std::string LabelOf(const PictureItem& item, bool isWhole) {
    const std::string& path = item.usesDisplayPath ? item.displayPath : item.path;
    return isWhole ? ExtractPathFileName(path) : SplitPath(path).name;
}

}  // namespace

void DrawPicture(HDC dc, const PictureItem& item, const RECT& place) {
    const std::shared_ptr<const PackedDib>& thumbnail = item.GetThumbnail();
    if (thumbnail) {
        DrawThumbnail(dc, *thumbnail, place, item.GetOrientation());
    } else {
        DrawPaneBitmap(dc, place, kPictureFile);
    }
}

void DrawPictureCell(HDC dc, const PictureItem& item, const CellLook& look, const RECT& place,
                     bool showsWholeName) {
    const bool isMarked = item.IsSelected() || item.IsMarked();
    // The item's rectangles count from the corner of the content, so the picture is shifted by as
    // much as its cell. With the cell at 100, 200 and the picture at 110, 220, a place at 0, 0
    // puts the picture at 10, 20.
    const RECT picture =
        Moved(item.pictureRect, place.left - item.cellRect.left, place.top - item.cellRect.top);
    FillRect(dc, place, GetSysColorBrush(isMarked ? COLOR_WINDOW : COLOR_BTNFACE));
    if (look.hasTypeStrip) DrawTypeBadge(dc, item, look, place);
    DrawPicture(dc, item, picture);
    if (item.progressTotal > 0) DrawProgress(dc, item, picture, look.Pixels(1));

    FrameRect(dc, place, GetSysColorBrush(COLOR_BTNSHADOW));
    if (isMarked) {
        constexpr int kInset = 1, kWidth = 2;
        RECT frame = place;
        ShrinkRect(frame, look.Pixels(kInset), look.Pixels(kInset));
        // FrameRect draws a line one pixel wide, so a thicker frame is made of nested ones, each a
        // pixel further in.
        for (int line = 0; line < look.Pixels(kWidth); ++line) {
            FrameRect(dc, frame, GetSysColorBrush(COLOR_HIGHLIGHT));
            ShrinkRect(frame, 1, 1);
        }
    }
    // Drawn after the picture and the frames, as these badges may lie over them. With a type
    // strip, DrawTypeBadge has been called instead.
    if (!look.hasTypeStrip) DrawStatusBadges(dc, item, look, place);
    const COLORREF textColor = GetSysColor(isMarked ? COLOR_WINDOWTEXT : COLOR_BTNTEXT);
    if (look.hasNameLine) {
        // Without a type strip the label carries the extension, as nothing else in the cell would
        // tell it. Red marks a turn that still waits as well as a duplicate name.
        DrawLabel(dc, LabelOf(item, showsWholeName || !look.hasTypeStrip),
                  NameLineRect(place, look),
                  item.GetTurn() || item.hasDuplicateName ? kUnsavedTurn : textColor);
    }
    if (look.hasCommentLine) {
        const std::string comment = FirstLine(item.comment);
        // A comment that begins with a line break has an empty first line and so shows "<>" too.
        DrawLabel(dc, comment.empty() ? "<>" : comment, CommentLineRect(place, look), textColor);
    }
}

HBITMAP MakePictureDragImage(const PictureItem& held, int count, const CellLook& look) {
    constexpr int kMargin = 3, kBadge = 18;
    RECT picture = held.pictureRect;
    if (const auto& thumbnail = held.GetThumbnail()) {
        SIZE size{GetDibWidth(*thumbnail), GetDibHeight(*thumbnail)};
        // A quarter turn swaps the sides: a thumbnail of 160 by 120 is fitted as 120 by 160.
        // Without this the highlighted margin wouldn't follow the visible picture.
        if (held.GetOrientation().swapAxes) std::swap(size.cx, size.cy);
        picture = FitPictureInRect(size, held.pictureRect);
    }
    const int margin = look.Pixels(kMargin);
    const int width = GetRectWidth(picture) + 2 * margin;
    const int height = GetRectHeight(picture) + 2 * margin;
    const HBITMAP image = CreateBitmap(width, height);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, image);
    FillRect(dc, {0, 0, width, height}, GetSysColorBrush(COLOR_HIGHLIGHT));
    DrawPicture(dc, held, {margin, margin, width - margin, height - margin});
    if (count > 1) {
        const ScaledFont font(dc, kCellLabelPoints);
        const int badge = look.Pixels(kBadge);
        // The count stands in the upper right corner, twice as wide as high. On an image narrower
        // than that it begins at the left edge instead of outside.
        const RECT place{std::max(width - 2 * badge, 0), 0, width, badge};
        FillRect(dc, place, GetSysColorBrush(COLOR_HIGHLIGHT));
        DrawLabel(dc, std::to_string(count), place, GetSysColor(COLOR_HIGHLIGHTTEXT));
    }
    DeleteDC(dc);
    return image;
}

}  // namespace qm
