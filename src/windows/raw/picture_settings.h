// The Picture Settings panel: beside the preview, always open, with the values by which a camera
// raw picture is developed. Ordinary pictures have fewer of them.
#pragma once

#include "platform/window.h"

namespace qm {

// Opens the panel, or brings it up to date; call it after another picture was opened. It stands
// clear of `palette`, which may be null.
void showPictureSettings(HWND palette);
void ClosePictureSettings();
HWND PictureSettingsWindow();                    // null while there is none
inline constexpr int kPictureSettingsSlot = 32;  // in the table of remembered places
// After the development was changed elsewhere.
void RefreshPictureSettings();

}  // namespace qm
