#include "windows/kit/dialog_places.h"

#include "engine/base/rects.h"
#include "engine/settings/session_stores.h"
#include "platform/front.h"
#include "platform/services.h"
#include "windows/kit/main_window.h"
#include "windows/kit/preview_item.h"
#include "windows/kit/window_places.h"

namespace qm {
namespace {

constexpr int kFirstPlace = 10;
constexpr size_t kPageWindow = 47;

struct DefaultPlace {
    size_t slot;
    POINT place;
};
constexpr DefaultPlace kDefaultPlaces[] = {{0, {282, 10}},   {17, {900, 60}}, {19, {520, 10}},
                                           {22, {282, 200}}, {27, {10, 810}}, {28, {282, 215}},
                                           {32, {10, 529}}};

// Beside its control panel, which grows with the scale of the screen.
POINT PageWindowPlace() { return {UnitsToPixels(nullptr, 710), UnitsToPixels(nullptr, 30)}; }

void MoveOntoScreen(POINT& place) {
    MONITORINFO monitor;
    if (!GetMonitorInfo(MonitorFromPoint(place), &monitor)) return;
    const RECT& area = monitor.rcWork;
    if (place.x < area.left) place.x = area.left + kFirstPlace;
    if (place.y < area.top) place.y = area.top + kFirstPlace;
    if (place.x >= area.right) place.x = kFirstPlace;
    if (place.y >= area.bottom) place.y = kFirstPlace;
}

}  // namespace

void LoadDialogPositions() {
    gDialogPositions.fill({kFirstPlace, kFirstPlace});
    for (const DefaultPlace& place : kDefaultPlaces) gDialogPositions[place.slot] = place.place;
    LoadDialogPositions(gPreferenceFile);
    // Older versions stored this one before it had a place of its own.
    POINT& page = gDialogPositions[kPageWindow];
    if (page == POINT{kFirstPlace, kFirstPlace}) page = PageWindowPlace();
    for (POINT& place : gDialogPositions) MoveOntoScreen(place);
}

void RememberDialogPlace(int slot, const WINDOWPOS& place) {
    if (AreWindowPlacesKnown()) StoreDialogPosition(slot, {place.x, place.y});
}

void RestoreDialogPosition(HWND window, int slot) {
    if (slot == kCenteredSlot) CenterWindowOnScreen(window);
    if (slot < 0 || slot >= kCenteredSlot) return;
    const POINT place = gDialogPositions[static_cast<size_t>(slot)];
    SetWindowPos(window, nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

bool IsDialogPlaceKnown(int slot) {
    POINT first{kFirstPlace, kFirstPlace};
    MoveOntoScreen(first);
    return gDialogPositions[static_cast<size_t>(slot)] != first;
}

void RestoreDialogPosition(HWND window, int slot, HWND middle) {
    if (IsDialogPlaceKnown(slot)) {
        RestoreDialogPosition(window, slot);
    } else {
        CenterWindowOnWindow(window, middle);
    }
}

void SaveMainWindowSize(const PreviewView& view) {
    const HWND window = GetMainWindow();
    RECT all, preview;
    if (!GetWindowRect(window, &all) || !GetItemWindowRect(window, kPreviewItem, &preview)) return;
    const PreviewSize size{GetRectWidth(preview), GetRectHeight(preview),
                           static_cast<int16_t>(all.right - preview.right),
                           static_cast<int16_t>(all.bottom - preview.bottom)};
    SavePreviewSize(gPreferenceFile, view, size);
    if (view.isZoomed)
        SaveRelativeZoomSize(gPreferenceFile, view.axesSwapped, {size.width, size.height});
}

}  // namespace qm
