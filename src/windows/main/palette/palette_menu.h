// The menu under the right mouse button: the pictures used last, over the Process button the
// colours of the output, and over the preview its size.
#pragma once

#include "windows/kit/dialogs/input.h"

namespace qm {

// Anywhere but in fields, which have a menu of their own.
bool AsksForPaletteMenu(const MouseInput& mouse);
// At the mouse; does what the person chooses.
void ShowPalettePopupMenu(HWND window);

}  // namespace qm
