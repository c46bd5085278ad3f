// The program's own windows that stay open beside each other: preview, palette, panels, job list,
// light table. They are held back together while a modal dialog runs, and behave like the windows
// of one application.
#pragma once

#include <vector>

#include "platform/window.h"

namespace qm {

// Whoever opens such a window adds it; a destroyed one is forgotten by itself.
void AddOwnWindow(HWND window);
std::vector<HWND> OwnWindows();

// Counts nested dialogs: the windows are held back from the first `false` to the last `true`. A
// `true` too many does nothing. `DialogPanelBase` calls it around every modal run.
void EnableOwnWindows(bool enable);

// Paints them now, after work that left them waiting.
void UpdateOwnWindows();
bool IsActiveWindowOwn();

}  // namespace qm
