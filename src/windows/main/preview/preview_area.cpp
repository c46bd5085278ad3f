/*
 * Keeps the preview in the proportions of the picture and fits the main window around it, or fits
 * the preview into a window whose size is given. `SurroundOf` measures the margins and the
 * smallest preview; `ShownProportions` and `FitProportions` turn free room into a preview size.
 * Functions that resize the window move it first and then call `LayoutMainWindow`, which measures
 * it again, places the items and redraws. `FitWindowToPreviewAspect` only changes the rect it is
 * given, so its caller moves the window.
 */
#include "windows/main/preview/preview_area.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/main_dialog.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/preview/shown_preview.h"
#include "windows/main/preview/zoom_menu.h"
#include "windows/main/tool_column.h"

namespace qm {
namespace {

// Units of templates.
constexpr int kGap = 8;
constexpr int kStripHeight = 24;  // zoom button and help line
constexpr int kZoomButtonWidth = 72;
constexpr SIZE kSmallestPreview{240, 160};

std::optional<RECT> gPlaceBeforeTool;  // of the main window, while it leaves room for one

PreviewSurround SurroundOf(HWND window) {
    const int gap = UnitsToPixels(window, kGap);
    // 24 units for the strip, 8 above it and 4 below make 36. `LayoutMainWindow` places the strip
    // by the same numbers, so a change here needs one there.
    const int bottom = UnitsToPixels(window, kStripHeight) + gap + gap / 2;
    // The strip below the preview ends beside the column.
    const int besideColumn = GetToolColumnBottom() - gap - bottom + gap / 2;
    return {GetToolColumnRight() + gap,
            gap,
            gap,
            bottom,
            {UnitsToPixels(window, kSmallestPreview.cx),
             std::max(UnitsToPixels(window, kSmallestPreview.cy), besideColumn)}};
}

// Height for each pixel of width, of what the preview shows.
double ShownProportions() {
    const DoubleRect part = gFrameSource.preview.VisiblePart();
    // Also keeps a zero out of the divisions here and in `FitProportions`. A part of 3000 x 2000
    // gives 2/3, or 1.5 when the axes are swapped.
    if (part.width <= 0 || part.height <= 0) return 2.0 / 3;
    const double proportions = part.height / part.width;
    return gFrameSource.preview.orientation.swapAxes ? 1 / proportions : proportions;
}

// Tries the full width first and gives way to the height only if the result is too tall: at 2/3, a
// room of 600 x 300 would need a height of 400, so it becomes 450 x 300. The side worked out is at
// least one pixel.
SIZE FitProportions(SIZE room, double proportions) {
    const int height = static_cast<int>(std::lround(room.cx * proportions));
    if (height <= room.cy) return {room.cx, std::max(1, height)};
    return {std::max(1, static_cast<int>(std::lround(room.cy / proportions))), room.cy};
}

// Keeps the top left corner.
void SetPreviewRoom(HWND window, SIZE preview, int right, int bottom) {
    // `right` and `bottom` replace the usual margins, so a stored size can bring its own.
    const PreviewSurround surround = SurroundOf(window);
    RECT rect;
    if (!GetWindowRect(window, &rect)) return;
    MoveWindow(window, rect.left, rect.top, surround.left + preview.cx + right,
               surround.top + preview.cy + bottom);
    LayoutMainWindow();
}

// Of a preview that takes `part` of the size that the screen has for it.
SIZE SizeOnScreen(HWND window, double part) {
    RECT rect{};
    GetWindowRect(window, &rect);
    const PreviewSurround surround = SurroundOf(window);
    const RECT screen = GetRoomForWindows(window);
    // A window that reaches out of the screen doesn't become larger than that.
    const int left = std::max(rect.left, screen.left), top = std::max(rect.top, screen.top);
    // What is left beside and below the window's corner, without the margins. With the corner at
    // 100, a screen that ends at 1900 and margins of 60 and 8, the width is 1732.
    const int width = screen.right - left - surround.left - surround.right;
    const int height = screen.bottom - top - surround.top - surround.bottom;
    // The smallest size keeps the room positive when the corner is near the far edge of the
    // screen. After fitting, one side can still be below that size, which `FillScreen` makes up
    // for.
    return FitProportions({std::max(static_cast<int>(width * part), surround.smallest.cx),
                           std::max(static_cast<int>(height * part), surround.smallest.cy)},
                          ShownProportions());
}

// A larger part than the whole came from a smaller screen.
void FillScreen(HWND window, double part) {
    const PreviewSurround surround = SurroundOf(window);
    const SIZE picture = SizeOnScreen(window, std::min(part, 1.0));
    SetPreviewRoom(
        window,
        {std::max(picture.cx, surround.smallest.cx), std::max(picture.cy, surround.smallest.cy)},
        surround.right, surround.bottom);
}

PreviewSurround LimitWindowSize(HWND window) {
    const PreviewSurround surround = SurroundOf(window);
    SetSizeLimits(window,
                  {surround.left + surround.smallest.cx + surround.right,
                   surround.top + surround.smallest.cy + surround.bottom},
                  {});
    return surround;
}

}  // namespace

void LayoutMainWindow() {
    const HWND window = GetMainWindow();
    RECT client;
    if (!PreviewItem() || !GetClientRect(window, &client) || IsMainWindowResting()) return;
    const PreviewSurround surround = SurroundOf(window);
    const auto pixels = [window](int units) { return UnitsToPixels(window, units); };

    const int left = IsZoomed(window) ? std::max(surround.left, GetPaletteRight() + surround.right)
                                      : surround.left;
    // At least one pixel each way, so that a window smaller than its margins gives no negative
    // room.
    const RECT room{left, surround.top, std::max(left + 1, client.right - surround.right),
                    std::max(surround.top + 1, client.bottom - surround.bottom)};
    const SIZE size = FitProportions({GetRectWidth(room), GetRectHeight(room)}, ShownProportions());
    RECT preview{0, 0, size.cx, size.cy};
    CenterRectOn(preview, room);
    RECT old;
    GetItemRect(window, kPreviewItem, &old);
    if (preview != old) MoveItemToRect(window, kPreviewItem, preview);

    const int stripTop = client.bottom - pixels(kStripHeight + kGap / 2);
    const int stripBottom = stripTop + pixels(kStripHeight);
    const int zoomLeft = surround.left;
    const int zoomRight = zoomLeft + pixels(kZoomButtonWidth);
    MoveItemToRect(window, kZoomMenuCommand, {zoomLeft, stripTop, zoomRight, stripBottom});
    MoveItemToRect(
        window, kHelpLineItem,
        {zoomRight + pixels(kGap), stripTop, client.right - surround.right, stripBottom});

    // The size is set before the picture and then the overlay are drawn. This happens even when
    // the item has not moved, so a call also redraws the preview.
    SetPreviewSize(size);
    DrawPreview();
    DrawFrameOverlay();
    RebuildZoomMenu();
}

PreviewView CurrentPreviewView() {
    const ImageInfo& image = gCurrentImage.info.info;
    return {gOriginalKind,
            gFrameSource.preview.orientation.swapAxes,
            {static_cast<int32_t>(image.width), static_cast<int32_t>(image.height)},
            IsPreviewZoomed()};
}

// Takes the size stored for this view if it fits on the screen from the window's present corner,
// with its own margins. Otherwise an unzoomed preview gets all the room and a zoomed one the share
// read from the preferences.
void ResizePreviewArea() {
    const HWND window = GetMainWindow();
    const PreviewSurround surround = LimitWindowSize(window);
    if (IsZoomed(window)) return LayoutMainWindow();

    const DoubleRect part = gFrameSource.preview.VisiblePart();
    const auto stored =
        ReadPreviewSize(gPreferenceFile, CurrentPreviewView(), part.width, part.height);
    RECT rect;
    GetWindowRect(window, &rect);
    const RECT screen = GetRoomForWindows(window);
    if (stored && rect.left + surround.left + stored->width + stored->rightMargin <= screen.right &&
        rect.top + surround.top + stored->height + stored->bottomMargin <= screen.bottom) {
        SetPreviewRoom(window, {stored->width, stored->height}, stored->rightMargin,
                       stored->bottomMargin);
    } else {
        FillScreen(window, IsPreviewZoomed() ? ReadRelativeZoomSize(gPreferenceFile) : 1);
    }
}

// Moves the window sideways or narrows it when the tool covers part of the preview. If the rest
// would be narrower than the smallest preview with its margins, the window stays and no place is
// saved.
void LeaveRoomForTool(HWND tool) {
    const HWND window = GetMainWindow();
    RECT place, preview, covered;
    if (!IsMainDialogOpen() || IsZoomed(window) || !GetWindowRect(window, &place) ||
        !GetItemWindowRect(window, kPreviewItem, &preview) || !GetWindowRect(tool, &covered)) {
        return;
    }
    RECT common = preview;
    ClipRect(common, covered);
    if (IsRectEmpty(common)) return;
    const PreviewSurround surround = SurroundOf(window);
    RECT moved = place;
    if (GetRectCenter(covered).x < GetRectCenter(preview).x) {
        // The tool is on the left. With its right edge at 500, the preview's left at 200 and a
        // margin of 8, the window moves by 308. Its right edge stops at the end of the screen, so
        // it may get narrower.
        const int way = covered.right - preview.left + surround.right;
        moved.left += way;
        moved.right = std::min(moved.right + way, GetRoomForWindows(window).right);
    } else {
        moved.right = covered.left;
    }
    if (GetRectWidth(moved) < surround.left + surround.smallest.cx + surround.right) return;
    gPlaceBeforeTool = place;
    MoveWindowToRect(window, moved);
    LayoutMainWindow();
}

// Forgets the saved place after use, so a second call leaves the window alone.
void TakeRoomBack() {
    if (!gPlaceBeforeTool) return;
    MoveWindowToRect(GetMainWindow(), *gPlaceBeforeTool);
    gPlaceBeforeTool.reset();
    LayoutMainWindow();
}

void FitWindowToZoom() {
    const HWND window = GetMainWindow();
    const PreviewGeometry& preview = gFrameSource.preview;
    // Comes before the return for a maximised window, so the zoom is saved in both cases. The size
    // is the one for the whole share of the screen.
    SaveZoomInfo(gPreferenceFile, preview.orientation.swapAxes,
                 {preview.VisiblePart(), SizeOnScreen(window, 1)});
    if (IsZoomed(window)) return LayoutMainWindow();
    FillScreen(window, ReadRelativeZoomSize(gPreferenceFile));
}

void MaximisePreviewArea() {
    FillScreen(GetMainWindow(), 1);
    ReadPreview();
}

void FitWindowToScreen() {
    const HWND window = GetMainWindow();
    // The icons come first, because the limits are worked out from the edges of their column.
    LayoutToolIcons();
    LimitWindowSize(window);
    const RECT screen = GetRoomForWindows(window);
    RECT rect;
    if (!GetWindowRect(window, &rect) || (GetRectWidth(rect) <= GetRectWidth(screen) &&
                                          GetRectHeight(rect) <= GetRectHeight(screen))) {
        return;
    }
    MoveRectInside(rect, screen);
    // The two values add up to WMSZ_BOTTOMRIGHT, so the top left corner stays where
    // `MoveRectInside` has put it.
    FitWindowToPreviewAspect(WMSZ_RIGHT + WMSZ_BOTTOM, rect);
    MoveWindowToRect(window, rect);
    LayoutMainWindow();
}

void FitWindowToPreviewAspect(int edge, RECT& rect) {
    const HWND window = GetMainWindow();
    RECT screen = GetRoomForWindows(window);
    rect = FitWindowToProportions(rect, edge, ShownProportions(), SurroundOf(window), screen);
}

RECT FitWindowToProportions(const RECT& window, int edge, double proportions,
                            const PreviewSurround& surround, const RECT& screen) {
    const int besides = surround.left + surround.right;
    const int above = surround.top + surround.bottom;
    // WMSZ_LEFT is 1, WMSZ_TOPLEFT 4 and WMSZ_BOTTOMLEFT 7, which all leave 1 when divided by 3.
    // The values for the top, from WMSZ_TOP to WMSZ_TOPRIGHT, are 3 to 5.
    const bool movesLeft = edge % 3 == WMSZ_LEFT;
    const bool movesTop = edge >= WMSZ_TOP && edge < WMSZ_BOTTOM;
    // The side that stays decides how far the window can grow.
    const SIZE most{
        std::max(surround.smallest.cx,
                 (movesLeft ? window.right - screen.left : screen.right - window.left) - besides),
        std::max(surround.smallest.cy,
                 (movesTop ? window.bottom - screen.top : screen.bottom - window.top) - above)};
    const SIZE dragged{GetRectWidth(window) - besides, GetRectHeight(window) - above};

    SIZE wanted = dragged;
    if (edge == WMSZ_LEFT || edge == WMSZ_RIGHT) {
        wanted.cy = static_cast<int>(std::lround(dragged.cx * proportions));
    } else if (edge == WMSZ_TOP || edge == WMSZ_BOTTOM) {
        wanted.cx = static_cast<int>(std::lround(dragged.cy / proportions));
    } else {
        // At a corner the larger side counts.
        wanted.cx = std::max(dragged.cx, static_cast<int>(std::lround(dragged.cy / proportions)));
        // Both lines read `dragged`, so neither sees the other's result: 600 x 500 at 2/3 becomes
        // 750 x 500.
        wanted.cy = std::max(dragged.cy, static_cast<int>(std::lround(dragged.cx * proportions)));
    }
    // `most` is never below the smallest size, as `std::clamp` requires. If the screen allows only
    // 690 of those 750, the height follows to 460.
    const SIZE picture = FitProportions({std::clamp(wanted.cx, surround.smallest.cx, most.cx),
                                         std::clamp(wanted.cy, surround.smallest.cy, most.cy)},
                                        proportions);
    // The window keeps room for the smallest preview even if the picture is narrower or lower;
    // `LayoutMainWindow` centres it there.
    const int width = std::max(picture.cx, surround.smallest.cx) + besides;
    const int height = std::max(picture.cy, surround.smallest.cy) + above;
    // The corner or side opposite the dragged one stays. For the left or right edge the bottom
    // follows, for the top or bottom edge the right side.
    RECT result = window;
    (movesLeft ? result.left : result.right) =
        movesLeft ? window.right - width : window.left + width;
    (movesTop ? result.top : result.bottom) =
        movesTop ? window.bottom - height : window.top + height;
    return result;
}

}  // namespace qm
