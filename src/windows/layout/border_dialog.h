// Asks for the lines around the selected frames, up to five for each. The page shows each change
// while the dialog is open.
#pragma once

#include "windows/layout/open_layout.h"

namespace qm {

void RunBorderDialog(HWND owner, OpenLayout& open);

}  // namespace qm
