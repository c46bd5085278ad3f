// The size of the finished image and its screen ruling, alone in a small dialog. The assistant
// opens it; the control palette shows the same numbers among others.
#pragma once

#include "platform/window.h"

namespace qm {

// For the current frame. False when the person cancelled; then it is as before. The dialog opens
// beside the owner, level with the item.
bool RunOutputSizeDialog(HWND owner, int item);

}  // namespace qm
