// The window that owns the program's dialogs. The main window and the host connection tell which
// one it is; every dialog asks here.
#pragma once

#include "platform/window.h"

namespace qm {

// The window with the preview, or without one that of the host; null when there is neither.
HWND GetMainWindow();
void SetPreviewWindow(HWND window);
void SetHostWindow(HWND window);

}  // namespace qm
