// The page layout: a window with the page and a control panel beside it. People lay out pictures
// and texts there, and print them.
#pragma once

#include <vector>

#include "platform/window.h"
#include "windows/layout/open_layout.h"

namespace qm {

// Returns when the person has left the layout; the program's other windows wait meanwhile.
// Does nothing while a layout is open.
void OpenPageLayoutWindow(HWND owner, LayoutOffer offer);
bool IsLayoutWindowOpen();
// As "Quit" there does, which keeps everything. Any thread may call it.
void LeavePageLayout();

}  // namespace qm
