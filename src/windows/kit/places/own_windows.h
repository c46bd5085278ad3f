// The program's own windows that stay open beside each other: preview, palette, panels, job list,
// light table. They behave like the windows of one application.
#pragma once

#include <vector>

#include "platform/window.h"

namespace qm {

// Whoever opens such a window adds it; a destroyed one is forgotten by itself. One that is `behind`
// the others never comes to lie over them when all are brought to the top.
void AddOwnWindow(HWND window, bool behind = false);
bool IsBehindOwnWindows(HWND window);
std::vector<HWND> CollectOwnWindows();

// Paints them now, after work that left them waiting.
void UpdateOwnWindows();
bool IsActiveWindowOwn();
// When a person comes back from another program: all of them stand above its windows again.
void BringOwnWindowsToTop();

}  // namespace qm
