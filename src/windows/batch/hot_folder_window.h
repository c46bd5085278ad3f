// The window of the hot folders: people say there which folders are watched and what becomes of the
// pictures that arrive, and see the program at work.
#pragma once

#include "platform/window.h"

namespace qm {

struct HotFolderDialog;

// Returns when the window is closed. With a dialog of another library people see that one, and the
// window does the work unseen.
void RunHotFolderWindow(HWND owner, const HotFolderDialog* dialog = nullptr);
// Null while it isn't open.
HWND GetHotFolderWindow();

}  // namespace qm
