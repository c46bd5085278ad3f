// The Picture Settings panel: beside the preview, always open, with the values by which a camera
// raw picture is developed. Ordinary pictures have fewer of them.
#pragma once

#include <functional>

#include "platform/window.h"

namespace qm {

// Opens the panel, or brings it up to date; call it after another picture was opened. `place` gives
// a new one its place before it is shown. Basic mode has only the page "Advanced".
void showPictureSettings(std::function<void()> place = {});
void ClosePictureSettings();
HWND PictureSettingsWindow();  // null while there is none
// After the development was changed elsewhere.
void RefreshPictureSettings();
// For a tool that works on the preview and has all windows held back: while the navigator is shown,
// the person may go on moving the view with it, but not leave its page.
void LockNavigator(bool isLocked);

}  // namespace qm
