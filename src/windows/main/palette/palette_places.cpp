#include "windows/main/palette/palette_places.h"

#include <algorithm>
#include <vector>

#include "engine/base/geometry/rects.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/companion/basic_mode.h"
#include "windows/main/palette/palette.h"
#include "windows/main/tool_column.h"
#include "windows/raw/picture_settings.h"

namespace qm {
namespace {

void MoveWindowTo(HWND window, POINT place) {
    SetWindowPos(window, nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

struct PlacedWindow {
    HWND window;
    DialogPlace dialog;
};
// Those that stand beside the tools of a maximised main window, from the top.
std::vector<PlacedWindow> WindowsBesideTools() {
    std::vector<PlacedWindow> windows{{GetFrameControls(), DialogPlace::kPalette},
                                      {PictureSettingsWindow(), DialogPlace::kPictureSettings}};
    if (!IsBasicMode()) windows.push_back({GetDensitometerWindow(), DialogPlace::kDensitometer});
    return windows;
}

// Below the palette, or what stands in place of it, where the screen has the room. Else in the
// lower right corner: the palette's buttons are needed more than that part of the picture.
POINT FindPlaceOfPictureSettings(HWND panel) {
    RECT controls, place;
    GetWindowRect(panel, &place);
    const RECT room = GetRoomForWindows(GetMainWindow());
    const int lowest = room.bottom - GetRectHeight(place), title = GetTitleBarHeight(panel);
    if (GetWindowRect(GetFrameControls(), &controls) && controls.bottom + title <= lowest)
        return {controls.left, controls.bottom + title};
    return {room.right - GetRectWidth(place), lowest};
}

// One that stands below the palette follows it.
bool IsPlaceOfPictureSettingsChosen(HWND panel) {
    RECT controls, place;
    if (!IsDialogPlaceKnown(DialogPlace::kPictureSettings)) return false;
    if (!GetWindowRect(panel, &place) || !GetWindowRect(GetFrameControls(), &controls)) return true;
    const bool isBelow = place.left == controls.left && place.top >= controls.bottom;
    return !isBelow && !DoRectsMeet(place, controls);
}

}  // namespace

void PlaceMainWindowBesidePalette() {
    RECT palette, tools;
    if (!GetWindowRect(GetControlPalette(), &palette) || !GetToolsRect(&tools)) return;
    if (IsDialogPlaceKnown(DialogPlace::kMainWindow) && !DoRectsMeet(palette, tools)) return;
    constexpr int kGap = 12;
    const HWND main = GetMainWindow();
    const int gap = UnitsToPixels(main, kGap);
    const RECT room = GetRoomForWindows(main);
    // The palette may stand elsewhere than at first.
    POINT place{room.left + GetRectWidth(palette) + gap, room.top};
    tools = {place.x, place.y, place.x + GetRectWidth(tools), place.y + GetRectHeight(tools)};
    if (DoRectsMeet(palette, tools))
        place.x = palette.right < GetRectCenter(room).x ? palette.right + gap : room.left;
    GiveDialogPlace(main, DialogPlace::kMainWindow, place);
}

void ShowPictureSettingsPanel() { showPictureSettings(PlacePictureSettings); }

void PlacePictureSettings() {
    const HWND panel = PictureSettingsWindow();
    if (!panel) return;
    const bool isMaximised = IsZoomed(GetMainWindow());
    if (!isMaximised && IsPlaceOfPictureSettingsChosen(panel)) return;
    const POINT place = FindPlaceOfPictureSettings(panel);
    if (isMaximised) {
        MoveWindowTo(panel, place);
    } else {
        GiveDialogPlace(panel, DialogPlace::kPictureSettings, place);
    }
}

void FollowMaximisedWindow(bool isMaximised) {
    const HWND controls = GetFrameControls(), densitometer = GetDensitometerWindow();
    if (!controls) return;
    if (isMaximised) {
        constexpr int kGap = 8;
        const HWND main = GetMainWindow();
        POINT place{GetToolColumnRight() + UnitsToPixels(main, kGap), GetTitleBarHeight(main)};
        ClientToScreen(main, &place);
        MoveWindowTo(controls, place);
    } else {
        for (const auto& [window, dialog] : WindowsBesideTools())
            RestoreDialogPosition(window, dialog);
    }
    PlacePictureSettings();
    if (isMaximised && densitometer)
        MoveWindowTo(densitometer, FindWindowPlace(densitometer, false));
}

int GetPaletteRight() {
    constexpr int kNear = 40;
    const HWND main = GetMainWindow();
    const int nearTools = GetToolColumnRight() + UnitsToPixels(main, kNear);
    int right = 0;
    for (const auto& [window, slot] : WindowsBesideTools()) {
        RECT rect;
        if (!GetWindowRect(window, &rect)) continue;
        MapWindowPoints(nullptr, main, &rect);
        if (rect.right > 0 && rect.left <= nearTools) right = std::max(right, rect.right);
    }
    return right;
}

void KeepPlace(DialogPlace dialog, const WINDOWPOS& place) {
    if (!IsZoomed(GetMainWindow())) RememberDialogPlace(dialog, place);
}

}  // namespace qm
