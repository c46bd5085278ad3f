#include "windows/kit/drawing/draw_dib.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "engine/image/orientation.h"
#include "engine/preview/display_colors.h"
#include "engine/source/preview_orientation.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

RECT CutToDib(RECT rect, const PackedDib& dib) {
    const RECT all = GetDibRect(dib);
    return {std::clamp(rect.left, 0, all.right), std::clamp(rect.top, 0, all.bottom),
            std::clamp(rect.right, 0, all.right), std::clamp(rect.bottom, 0, all.bottom)};
}

// The part of the bitmap, mirrored and turned, in the colours of the monitor.
PackedDib ShownPart(const PackedDib& dib, const RECT& rect, Orientation orientation) {
    PackedDib turned = OrientDib(dib, rect, orientation);
    if (turned) ConvertToDisplayColors(GetDibRows(turned));
    return turned;
}

}  // namespace

RECT FitPictureInRect(SIZE picture, const RECT& rect) {
    const float scale = std::max(static_cast<float>(picture.cx) / GetRectWidth(rect),
                                 static_cast<float>(picture.cy) / GetRectHeight(rect));
    const auto side = [scale](int32_t length) {
        return std::max(1, static_cast<int32_t>(length / scale + 0.5F));
    };
    RECT place{0, 0, side(picture.cx), side(picture.cy)};
    CenterRectOn(place, rect);
    return place;
}

void DrawDib(const PackedDib& dib, HWND window, int item) {
    DrawDibRect(dib, window, item, GetDibRect(dib));
}

void DrawDibRect(const PackedDib& dib, HWND window, int item, const RECT& wanted) {
    const RECT rect = CutToDib(wanted, dib);
    RECT client;
    if (IsRectEmpty(rect) || !GetItemClientRect(window, item, &client)) return;
    const Orientation orientation = CurrentOrientation();
    if (orientation.swapAxes) SwapRectSize(client);
    RECT place = rect;
    MirrorRectInBounds(place, client, orientation);
    const PackedDib turned = ShownPart(dib, rect, orientation);
    if (!turned) return;
    SetDIBitsToDevice(DrawingContext(ItemOrWindow(window, item)), place.left, place.top,
                      GetDibWidth(turned), GetDibHeight(turned), 0, 0, &turned.Header(),
                      GetDibBits(turned));
}

void StretchDibToItem(const PackedDib& dib, HWND window, int item, const RECT& wanted) {
    const RECT source = CutToDib(wanted, dib);
    RECT client;
    if (IsRectEmpty(source) || !GetItemClientRect(window, item, &client) || IsRectEmpty(client))
        return;
    const PackedDib turned = ShownPart(dib, source, CurrentOrientation());
    if (!turned) return;
    const DrawingContext dc(ItemOrWindow(window, item));
    FillRect(dc, client, GetSysColorBrush(COLOR_BTNFACE));
    DrawOrientedDib(dc, turned, GetDibRect(turned), client, {});
}

void DrawOrientedDib(HDC dc, const PackedDib& dib, const RECT& source, const RECT& target,
                     Orientation orientation) {
    if (IsRectEmpty(target)) return;
    const PackedDib turned = OrientDib(dib, source, orientation);
    if (!turned) return;
    const RECT place = FitPictureInRect({GetDibWidth(turned), GetDibHeight(turned)}, target);
    SetStretchBltMode(dc, HALFTONE);
    StretchDIBits(dc, place, GetDibRect(turned), &turned.Header(), GetDibBits(turned));
}

void DrawThumbnail(HDC dc, const PackedDib& dib, const RECT& target, Orientation orientation) {
    const PackedDib shown = OrientDib(dib, GetDibRect(dib), orientation);
    if (!shown) return;
    ConvertThumbnailToDisplay(GetDibRows(shown));
    DrawOrientedDib(dc, shown, GetDibRect(shown), target, {});
}

void DrawWorkingDib(HDC dc, const PackedDib& dib, const RECT& target) {
    const PackedDib shown = ShownPart(dib, GetDibRect(dib), {});
    if (shown) DrawOrientedDib(dc, shown, GetDibRect(shown), target, {});
}

void DrawColorSwatch(HWND window, int item, const RECT& rect, COLORREF color) {
    FillItemRect(window, item, rect, ToDisplayColor(color));
}

}  // namespace qm
