#include "windows/kit/places/free_places.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/base/geometry/rects.h"
#include "platform/services.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

// Units of templates. Desktops draw title bars of 20 to 37, and tell only after the window is open.
constexpr int kTitleBar = 40;
constexpr int kEdge = 8;

// Where a window begins or ends to lie over an area, along one axis.
void AddPlaces(std::vector<int>& places, int begin, int end, int size) {
    for (const int place : {begin - size, begin, end - size, end}) places.push_back(place);
}

int64_t GetCommonPixels(const RECT& a, const RECT& b) {
    const int64_t width = std::min(a.right, b.right) - std::max(a.left, b.left);
    const int64_t height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    return std::max<int64_t>(width, 0) * std::max<int64_t>(height, 0);
}

struct Weights {
    int tools;
    int picture;
    int window;
    int windowBehind;
};

std::vector<NeededArea> FindNeededAreas(HWND window, bool isModal) {
    // The tools are a narrow strip, which a window would otherwise cover rather than anything else.
    const Weights weights = isModal ? Weights{8, 4, 1, 1} : Weights{30, 3, 30, 2};
    const int title = GetTitleBarHeight(window), edge = UnitsToPixels(window, kEdge) / 2;
    std::vector<NeededArea> areas;
    // The frame of the new window must not lie over it either.
    const auto add = [&](RECT area, int above, int weight) {
        area = {area.left - edge, area.top - above, area.right + edge, area.bottom + title};
        areas.push_back({area, weight});
    };
    for (const HWND other : CollectOwnWindows()) {
        RECT area;
        if (other == window || !IsWindowVisible(other) || IsIconic(other)) continue;
        if (other == GetMainWindow()) {
            if (GetWindowRect(PreviewItem(), &area)) add(area, 0, weights.picture);
            if (GetToolsRect(&area)) add(area, 0, weights.tools);
        } else if (GetWindowRect(other, &area)) {
            add(area, title, IsBehindOwnWindows(other) ? weights.windowBehind : weights.window);
        }
    }
    return areas;
}

}  // namespace

RECT GetRoomForWindows(HWND near) {
    MONITORINFO monitor;
    if (!GetMonitorInfo(MonitorFromWindow(near), &monitor)) GetDesktopRect(&monitor.rcWork);
    RECT room = monitor.rcWork;
    const int edge = UnitsToPixels(near, kEdge);
    ShrinkRect(room, edge, edge);
    room.top = monitor.rcWork.top + GetTitleBarHeight(near);
    return room;
}

int GetTitleBarHeight(HWND window) { return UnitsToPixels(window, kTitleBar); }

POINT FindWindowPlace(SIZE window, const RECT& room, std::span<const NeededArea> needed,
                      POINT middle) {
    std::vector<int> across{middle.x - window.cx / 2}, down{middle.y - window.cy / 2};
    AddPlaces(across, room.left, room.right, window.cx);
    AddPlaces(down, room.top, room.bottom, window.cy);
    for (const NeededArea& one : needed) {
        AddPlaces(across, one.area.left, one.area.right, window.cx);
        AddPlaces(down, one.area.top, one.area.bottom, window.cy);
    }
    POINT best{room.left, room.top};
    std::pair<int64_t, int64_t> least{INT64_MAX, 0};  // what is missed, and the distance
    for (const int x : across) {
        for (const int y : down) {
            RECT place{x, y, x + window.cx, y + window.cy};
            MoveRectInside(place, room);
            std::pair<int64_t, int64_t> cost;
            for (const NeededArea& one : needed)
                cost.first += one.weight * GetCommonPixels(place, one.area);
            const POINT center = GetRectCenter(place);
            const int64_t dx = center.x - middle.x, dy = center.y - middle.y;
            cost.second = dx * dx + dy * dy;
            if (cost >= least) continue;
            least = cost;
            best = {place.left, place.top};
        }
    }
    return best;
}

POINT FindWindowPlace(HWND window, bool isModal) {
    const HWND main = GetMainWindow();
    const RECT room = GetRoomForWindows(main ? main : window);
    RECT place{}, picture = room;
    GetWindowRect(window, &place);
    GetWindowRect(PreviewItem(), &picture);
    return FindWindowPlace({GetRectWidth(place), GetRectHeight(place)}, room,
                           FindNeededAreas(window, isModal), GetRectCenter(picture));
}

}  // namespace qm
