#include "windows/kit/places/window_places.h"

#include <algorithm>
#include <cstdint>

#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/free_places.h"

namespace qm {
namespace {

constexpr char kPlaceToShowAll[] = "place to show all";

// The window in whose coordinates a window is placed; null for the screen.
HWND CoordinateParent(HWND window) {
    return GetTopWindow(window) == window ? HWND() : GetParent(window);
}

}  // namespace

bool MoveWindowToRect(HWND window, const RECT& rect) {
    return MoveWindow(window, rect.left, rect.top, GetRectWidth(rect), GetRectHeight(rect));
}

bool ResizeWindow(HWND window, int width, int height) {
    RECT before;
    const bool isOpen = GetTopWindow(window) == window && IsWindowVisible(window);
    const bool grows =
        GetClientRect(window, &before) && (width > before.right || height > before.bottom);
    const bool isResized = SetWindowPos(window, nullptr, 0, 0, width, height,
                                        SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (isOpen && grows) ShowAllOfWindow(window);
    return isResized;
}

bool GetDesktopRect(RECT* rect) { return GetWindowRect(GetDesktopWindow(), rect); }

bool CenterWindowOnScreen(HWND window) {
    RECT desktop, place;
    if (!GetDesktopRect(&desktop) || !GetWindowRect(window, &place)) return false;
    const int width = GetRectWidth(place), height = GetRectHeight(place);
    return MoveWindow(window, desktop.left + GetRectWidth(desktop) / 2 - width / 2,
                      desktop.top + GetRectHeight(desktop) / 2 - height / 2, width, height);
}

bool CenterWindowOnWindow(HWND window, HWND other) {
    RECT place, below;
    if (!GetWindowRect(other, &below)) return CenterWindowOnScreen(window);
    if (!GetWindowRect(window, &place)) return false;
    CenterRectOn(place, below);
    // A dialog that is larger than the monitor shows its beginning.
    MoveRectInside(place, GetRoomForWindows(other));
    return MoveWindowToRect(window, place);
}

bool MoveWindowOntoScreen(HWND window) {
    RECT place;
    MONITORINFO monitor;
    if (!GetWindowRect(window, &place) || !GetMonitorInfo(MonitorFromWindow(window), &monitor)) {
        return false;
    }
    // Where its title bar can be gripped.
    const POINT grip{(place.left + place.right) / 2, place.top};
    POINT nearest = grip;
    if (GetMonitorInfo(MonitorFromPoint(grip), &monitor)) PinPointInRect(nearest, monitor.rcWork);
    if (nearest == grip) return true;
    MoveRectInside(place, GetRoomForWindows(window));
    return MoveWindowToRect(window, place);
}

bool ShowAllOfWindow(HWND window) {
    RECT place;
    MONITORINFO monitor;
    if (!GetWindowRect(window, &place) || !GetMonitorInfo(MonitorFromWindow(window), &monitor))
        return false;
    RECT all = place;
    all.top -= GetTitleBarHeight(window) / 2;  // enough to grip it
    RECT seen = all;
    ClipRect(seen, monitor.rcWork);
    if (seen == all) return true;
    MoveRectInside(place, GetRoomForWindows(window));
    SetProp(window, kPlaceToShowAll,
            (int64_t{place.left} << 32) | static_cast<uint32_t>(place.top));
    return MoveWindowToRect(window, place);
}

std::optional<POINT> GetPlaceToShowAll(HWND window) {
    const int64_t place = GetProp(window, kPlaceToShowAll);
    if (place == 0) return std::nullopt;
    return POINT{static_cast<int>(place >> 32), static_cast<int>(place)};
}

POINT FindPlaceBeside(HWND window, HWND other, int item) {
    constexpr int kFrame = 12;  // units, with what the desktop draws around windows
    RECT place{}, beside{}, level{};
    GetWindowRect(window, &place);
    GetWindowRect(other, &beside);
    GetItemWindowRect(other, item, &level);
    const int frame = UnitsToPixels(window, kFrame), width = GetRectWidth(place);
    const RECT room = GetRoomForWindows(other);
    const bool fits = beside.right + frame + width <= room.right;
    const int left = fits ? beside.right + frame : beside.left - frame - width;
    place = {left, level.top, left + width, level.top + GetRectHeight(place)};
    MoveRectInside(place, room);
    return {place.left, place.top};
}

HWND ItemOrWindow(HWND window, int item) { return item == 0 ? window : GetDlgItem(window, item); }

bool GetItemWindowRect(HWND window, int item, RECT* rect) {
    return GetWindowRect(ItemOrWindow(window, item), rect);
}

bool GetItemClientRect(HWND window, int item, RECT* rect) {
    return GetClientRect(ItemOrWindow(window, item), rect);
}

bool GetItemRect(HWND window, int item, RECT* rect) {
    if (!GetItemWindowRect(window, item, rect)) return false;
    MapRectBetweenWindows(nullptr, window, rect);
    return true;
}

bool MoveItemToRect(HWND window, int item, const RECT& rect, bool fromScreen) {
    const HWND target = ItemOrWindow(window, item);
    RECT place = rect;
    if (fromScreen) MapRectBetweenWindows(nullptr, CoordinateParent(target), &place);
    return MoveWindowToRect(target, place);
}

bool ResizeItem(HWND window, int item, int width, int height) {
    return ResizeWindow(ItemOrWindow(window, item), width, height);
}

bool FitItemWidthToText(HWND window, int item) {
    const HWND target = ItemOrWindow(window, item);
    RECT rect;
    if (!GetClientRect(target, &rect)) return false;
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, GetWindowFont(target));
    const SIZE text = GetTextExtent(dc, GetWindowText(target));
    DeleteDC(dc);
    return ResizeItem(window, item, text.cx, rect.bottom);
}

void MapRectBetweenWindows(HWND from, HWND to, RECT* rect) { MapWindowPoints(from, to, rect); }

bool InvalidateItem(HWND window, int item, int inset, bool erase) {
    const HWND target = ItemOrWindow(window, item);
    RECT rect;
    if (!GetClientRect(target, &rect)) return false;
    ShrinkRect(rect, inset, inset);
    return InvalidateRect(target, &rect, erase);
}

bool IsPointInItem(HWND window, int item, POINT point) {
    RECT rect;
    return GetItemWindowRect(window, item, &rect) && IsPointInRect(point, rect);
}

void ClampRectToBounds(RECT& rect, const RECT& bounds, DragHandle handle) {
    if (rect.left > rect.right) std::swap(rect.left, rect.right);
    if (rect.top > rect.bottom) std::swap(rect.top, rect.bottom);
    const auto isOneOf = [handle](std::initializer_list<DragHandle> handles) {
        return std::find(handles.begin(), handles.end(), handle) != handles.end();
    };
    using enum DragHandle;
    const bool whole = handle == Whole;
    const bool left = isOneOf({TopLeft, BottomLeft, Left});
    const bool right = isOneOf({TopRight, Right, BottomRight});
    const bool top = isOneOf({TopLeft, Top, TopRight});
    const bool bottom = isOneOf({BottomRight, Bottom, BottomLeft});
    if (rect.left < bounds.left && (whole || left)) rect.left = bounds.left;
    if (rect.left >= bounds.right && left) rect.left = bounds.right - 1;
    if (rect.right > bounds.right && (whole || right)) rect.right = bounds.right;
    if (rect.right < bounds.left && right) rect.right = bounds.left;
    if (rect.top < bounds.top && (whole || top)) rect.top = bounds.top;
    if (rect.top >= bounds.bottom && top) rect.top = bounds.bottom - 1;
    if (rect.bottom > bounds.bottom && (whole || bottom)) rect.bottom = bounds.bottom;
    if (rect.bottom < bounds.top && bottom) rect.bottom = bounds.top;
}

bool SetCursorShape(int cursor) {
    const HCURSOR shape = LoadCursor(cursor);
    if (shape) SetCursor(shape);
    return static_cast<bool>(shape);
}

}  // namespace qm
