// The window of the hot folders: people say there which folders are watched and what becomes of the
// pictures that arrive, and see the program at work.
#pragma once

#include "platform/window.h"

namespace qm {

// Returns when the window is closed.
void RunHotFolderWindow(HWND owner);
// Null while it isn't open.
HWND GetHotFolderWindow();

}  // namespace qm
