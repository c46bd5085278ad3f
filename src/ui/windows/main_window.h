// The window that owns the program's dialogs. The main window tells which one it is; every dialog
// asks here.
#pragma once

#include "platform/menu.h"

namespace qm {

// The window with the preview; null when it isn't open.
HWND GetMainWindow();
void SetPreviewWindow(HWND window);

// Its item with the text about what is under the mouse.
inline constexpr int kHelpLineItem = 1214;

// Commands that keys give to every dialog.
inline constexpr int kUndoCommand = 40001;       // Ctrl+Z
inline constexpr int kCloseCommand = 40007;      // Ctrl+W
inline constexpr int kSelectAllCommand = 40008;  // Ctrl+A

// The keys of the main window, which work in dialogs too. Without a main window there are the three
// above.
HACCEL GetMainAccelerators();
void SetMainAccelerators(HACCEL keys);

}  // namespace qm
