// The Picture Settings panel: beside the preview, always open, with the values by which a camera
// raw picture is developed. Ordinary pictures have fewer of them.
#pragma once

#include "platform/window.h"

namespace qm {

// Opens the panel, or brings it up to date; call it after another picture was opened. It stands
// clear of `palette`, which may be null. Basic mode has only the page "Advanced".
void showPictureSettings(HWND palette);
void ClosePictureSettings();
// After `palette` has moved.
void PlacePictureSettingsBeside(HWND palette);
HWND PictureSettingsWindow();                    // null while there is none
inline constexpr int kPictureSettingsSlot = 32;  // in the table of remembered places
// After the development was changed elsewhere.
void RefreshPictureSettings();
// For a tool that works on the preview and has all windows held back: while the navigator is shown,
// the person may go on moving the view with it, but not leave its page.
void LockNavigator(bool isLocked);

}  // namespace qm
