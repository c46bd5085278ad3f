// What the buttons of the control palette show and say: their pictures tell of the current frame,
// their texts follow the keys that are held.
#pragma once

#include "platform/window.h"

namespace qm {

void ShowPaletteTools(HWND palette);
void ShowProcessPicture(HWND palette);
void ShowPaletteButtonTexts(HWND palette);
// Where the help table has another text for the present state (`SetHelpVariant`).
int FindPaletteHelp(int control);

}  // namespace qm
