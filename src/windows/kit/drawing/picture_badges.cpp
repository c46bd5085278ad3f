/*
 * Draws the text strip with a picture's file extension and the small signs on its cell. Both entry
 * points shrink the cell by an inset and leave the placing to DrawSigns, so strip and corners
 * follow the same rules and differ in bitmaps and size. Lengths are in units that are multiplied
 * by the scale of the look.
 */
#include "windows/kit/drawing/picture_badges.h"

#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "windows/kit/panes/pane_drawing.h"

namespace qm {
namespace {

// The same signs for the strip and for the corners of cells.
struct Signs {
    int marked, processed, cached;
    int size;  // units
};
constexpr Signs kSmallSigns{505, 508, 507, 10};
constexpr Signs kLargeSigns{7141, 364, 479, 16};

void DrawSigns(HDC dc, const PictureItem& item, const Signs& signs, const RECT& place, int scale) {
    const int size = signs.size * scale;
    if (item.mark != 0) {
        DrawPaneBitmap(dc, {place.right - size, place.top, place.right, place.top + size},
                       signs.marked);
    }
    // There is room for one sign on the left, so a processed picture hides that it also has a
    // cached copy. 0 means no sign.
    const int left = item.isProcessed ? signs.processed : item.hasConvertedCopy ? signs.cached : 0;
    if (left) {
        DrawPaneBitmap(dc, {place.left, place.top, place.left + size, place.top + size}, left);
    }
}

}  // namespace

void DrawTypeBadge(HDC dc, const PictureItem& item, const CellLook& look, const RECT& cell) {
    constexpr int kInset = 4, kHeight = 11, kPoints = 7;
    RECT strip = cell;
    ShrinkRect(strip, kInset * look.scale, kInset * look.scale);
    // At scale 2, a cell whose top is 0 gets a strip from 8 to 30.
    strip.bottom = strip.top + kHeight * look.scale;
    const std::string extension = SplitPath(item.path).extension;
    SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
    SetBkMode(dc, TRANSPARENT);
    {
        const ScaledFont font(dc, kPoints);
        RECT text = strip;
        // The first character, the dot, is cut off. A name with no extension, or with a mere dot,
        // shows question marks.
        DrawText(dc, extension.size() > 1 ? ToUpperAscii(extension.substr(1)) : "???", &text,
                 DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX);
    }
    // Signs of 10 units fit into the strip's height of 11.
    if (look.sizeClass != 1) DrawSigns(dc, item, kSmallSigns, strip, look.scale);
}

void DrawStatusBadges(HDC dc, const PictureItem& item, const CellLook& look, const RECT& cell) {
    constexpr int kInset = 5;
    RECT place = cell;
    ShrinkRect(place, kInset * look.scale, kInset * look.scale);
    DrawSigns(dc, item, kLargeSigns, place, look.scale);
}

}  // namespace qm
