// The picture with the program's name that is on the screen while the program starts. Whatever
// dialog is shown next takes its place.
#pragma once

#include "platform/window.h"

namespace qm {

// `statusText` says what is going on.
void ShowSplash(int statusText);
// The desktop takes a moment to put it on the screen, and nothing waits for that. Whatever is done
// meanwhile calls this afterwards.
void PaintSplash();
void CloseSplash();
bool IsSplash(HWND window);

// Fills the controls that the splash has in common with the about dialog.
void ShowProgramName(HWND window);

}  // namespace qm
