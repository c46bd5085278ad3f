#include "windows/kit/places/dialog_places.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/base/geometry/rects.h"
#include "engine/settings/session_stores.h"
#include "platform/front.h"
#include "platform/services.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kFirstPlace = 10;

// By these a place is known that nobody has chosen.
struct DefaultPlace {
    DialogPlace dialog;
    POINT corner;
};
constexpr DefaultPlace kDefaultPlaces[] = {
    {DialogPlace::kMainWindow, {282, 10}},     {DialogPlace::kJobs, {900, 60}},
    {DialogPlace::kAssistant, {520, 10}},      {DialogPlace::kDensitometer, {282, 200}},
    {DialogPlace::kPipettes, {10, 810}},       {DialogPlace::kNegative, {282, 215}},
    {DialogPlace::kPictureSettings, {10, 529}}};

// Where the program has put the windows that nobody has moved.
std::array<std::optional<POINT>, kDialogSlots> gGivenPlaces;

POINT& StoredPlace(DialogPlace dialog) {
    return WritableDialogPositions()[static_cast<size_t>(dialog)];
}
std::optional<POINT>& GivenPlace(DialogPlace dialog) {
    return gGivenPlaces[static_cast<size_t>(dialog)];
}

// Beside its control panel, which grows with the scale of the screen.
POINT PageWindowPlace() { return {UnitsToPixels(nullptr, 710), GetTitleBarHeight(nullptr)}; }

POINT DefaultPlaceOf(DialogPlace dialog) {
    if (dialog == DialogPlace::kPageWindow) return PageWindowPlace();
    const auto found = std::ranges::find(kDefaultPlaces, dialog, &DefaultPlace::dialog);
    return found != std::end(kDefaultPlaces) ? found->corner : POINT{kFirstPlace, kFirstPlace};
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
    for (int slot = 0; slot < kDialogSlots; ++slot) {
        const auto dialog = static_cast<DialogPlace>(slot);
        StoredPlace(dialog) = DefaultPlaceOf(dialog);
    }
    LoadDialogPositions(gPreferenceFile);
    // Older versions stored this one before it had a place of its own.
    POINT& page = StoredPlace(DialogPlace::kPageWindow);
    if (page == POINT{kFirstPlace, kFirstPlace}) page = PageWindowPlace();
    for (int slot = 0; slot < kDialogSlots; ++slot) {
        const auto dialog = static_cast<DialogPlace>(slot);
        if (IsDialogPlaceKnown(dialog)) MoveOntoScreen(StoredPlace(dialog));
    }
}

bool IsDialogPlaceKnown(DialogPlace dialog) {
    return !IsNear(StoredPlace(dialog), DefaultPlaceOf(dialog));
}

void RestoreDialogPosition(HWND window, DialogPlace dialog) {
    if (dialog == DialogPlace::kCentered) return static_cast<void>(CenterWindowOnScreen(window));
    const POINT corner = IsDialogPlaceKnown(dialog)
                             ? StoredPlace(dialog)
                             : GivenPlace(dialog).value_or(StoredPlace(dialog));
    SetWindowPos(window, nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    ShowAllOfWindow(window);
}

void RestoreDialogPosition(HWND window, DialogPlace dialog, HWND middle) {
    if (IsDialogPlaceKnown(dialog)) return RestoreDialogPosition(window, dialog);
    CenterWindowOnWindow(window, middle);
    RECT place;
    if (GetWindowRect(window, &place)) GiveDialogPlace(window, dialog, {place.left, place.top});
}

void RestoreFreePlace(HWND window, DialogPlace dialog, bool isModal) {
    if (IsDialogPlaceKnown(dialog)) return RestoreDialogPosition(window, dialog);
    GiveDialogPlace(window, dialog, FindWindowPlace(window, isModal));
}

void GiveDialogPlace(HWND window, DialogPlace dialog, POINT corner) {
    StoredPlace(dialog) = DefaultPlaceOf(dialog);
    GivenPlace(dialog) = corner;
    SetWindowPos(window, nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

void StoreDialogPosition(DialogPlace dialog, POINT corner) {
    StoreDialogPosition(static_cast<int>(dialog), corner);
}

void RememberDialogPlace(DialogPlace dialog, const WINDOWPOS& moved) {
    if (!AreWindowPlacesKnown() || IsZoomed(moved.hwnd) || IsIconic(moved.hwnd)) return;
    const POINT corner{moved.x, moved.y};
    const std::optional<POINT> whole = GetPlaceToShowAll(moved.hwnd);
    if (whole && IsNear(corner, *whole)) return;
    const std::optional<POINT>& given = GivenPlace(dialog);
    // Also when the program has moved it aside for a while.
    StoredPlace(dialog) = given && IsNear(corner, *given) ? DefaultPlaceOf(dialog) : corner;
}

void SaveMainWindowSize(const PreviewView& view) {
    const HWND window = GetMainWindow();
    if (IsZoomed(window) || IsIconic(window)) return;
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
