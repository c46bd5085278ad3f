// The page layout: a window with the page and a control panel beside it. People lay out pictures
// and texts there, and print them.
#pragma once

#include <vector>

#include "platform/window.h"
#include "windows/layout/open_layout.h"

namespace qm {

// Returns when the person has left the layout; the program's other windows wait meanwhile.
// `sources` are pictures that the caller shows and offers. Does nothing while a layout is open.
void OpenPageLayoutWindow(HWND owner, std::vector<PictureSource> sources);
bool IsLayoutWindowOpen();

}  // namespace qm
