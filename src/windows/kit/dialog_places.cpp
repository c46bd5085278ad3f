#include "windows/kit/dialog_places.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/base/geometry/rects.h"
#include "engine/settings/session_stores.h"
#include "platform/front.h"
#include "platform/services.h"
#include "windows/kit/free_places.h"
#include "windows/kit/main_window.h"
#include "windows/kit/preview_item.h"
#include "windows/kit/window_places.h"

namespace qm {
namespace {

constexpr int kFirstPlace = 10;
constexpr int kPageWindow = 47;

// By these a place is known that nobody has chosen.
struct DefaultPlace {
    int slot;
    POINT place;
};
constexpr DefaultPlace kDefaultPlaces[] = {{0, {282, 10}},   {17, {900, 60}}, {19, {520, 10}},
                                           {22, {282, 200}}, {27, {10, 810}}, {28, {282, 215}},
                                           {32, {10, 529}}};

// Where the program has put the windows that nobody has moved.
std::array<std::optional<POINT>, kDialogSlots> gGivenPlaces;

bool IsSlot(int slot) { return slot >= 0 && slot < kDialogSlots; }
POINT& StoredPlace(int slot) { return WritableDialogPositions()[static_cast<size_t>(slot)]; }
std::optional<POINT>& GivenPlace(int slot) { return gGivenPlaces[static_cast<size_t>(slot)]; }

// Beside its control panel, which grows with the scale of the screen.
POINT PageWindowPlace() { return {UnitsToPixels(nullptr, 710), UnitsToPixels(nullptr, 30)}; }

POINT DefaultPlaceOf(int slot) {
    if (slot == kPageWindow) return PageWindowPlace();
    const auto found = std::ranges::find(kDefaultPlaces, slot, &DefaultPlace::slot);
    return found != std::end(kDefaultPlaces) ? found->place : POINT{kFirstPlace, kFirstPlace};
}

// Desktops move windows a little, so that their title bars are seen.
bool IsNear(POINT a, POINT b) {
    const int reach = GetTitleBarHeight(nullptr);
    return std::abs(a.x - b.x) <= reach && std::abs(a.y - b.y) <= reach;
}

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
    gGivenPlaces.fill({});
    for (int slot = 0; slot < kDialogSlots; ++slot) StoredPlace(slot) = DefaultPlaceOf(slot);
    LoadDialogPositions(gPreferenceFile);
    // Older versions stored this one before it had a place of its own.
    POINT& page = StoredPlace(kPageWindow);
    if (page == POINT{kFirstPlace, kFirstPlace}) page = PageWindowPlace();
    for (POINT& place : WritableDialogPositions()) MoveOntoScreen(place);
}

bool IsDialogPlaceKnown(int slot) {
    return IsSlot(slot) && !IsNear(StoredPlace(slot), DefaultPlaceOf(slot));
}

void RestoreDialogPosition(HWND window, int slot) {
    if (slot == kCenteredSlot) CenterWindowOnScreen(window);
    if (slot < 0 || slot >= kCenteredSlot) return;
    const POINT place =
        IsDialogPlaceKnown(slot) ? StoredPlace(slot) : GivenPlace(slot).value_or(StoredPlace(slot));
    SetWindowPos(window, nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    ShowAllOfWindow(window);
}

void RestoreDialogPosition(HWND window, int slot, HWND middle) {
    if (IsDialogPlaceKnown(slot)) return RestoreDialogPosition(window, slot);
    CenterWindowOnWindow(window, middle);
    RECT place;
    if (GetWindowRect(window, &place)) GiveDialogPlace(window, slot, {place.left, place.top});
}

void RestoreFreePlace(HWND window, int slot, bool isModal) {
    if (IsDialogPlaceKnown(slot)) return RestoreDialogPosition(window, slot);
    GiveDialogPlace(window, slot, FindWindowPlace(window, isModal));
}

void GiveDialogPlace(HWND window, int slot, POINT place) {
    if (!IsSlot(slot)) return;
    StoredPlace(slot) = DefaultPlaceOf(slot);
    GivenPlace(slot) = place;
    SetWindowPos(window, nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

void RememberDialogPlace(int slot, const WINDOWPOS& moved) {
    if (!IsSlot(slot) || !AreWindowPlacesKnown()) return;
    const POINT place{moved.x, moved.y};
    const std::optional<POINT>& given = GivenPlace(slot);
    // Also when the program has moved it aside for a while.
    StoredPlace(slot) = given && IsNear(place, *given) ? DefaultPlaceOf(slot) : place;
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
