// The tool for the adaptive contrast of the current frame.
#pragma once

#include "platform/window.h"

namespace qm {

void RunContrastOptimisationDialog(HWND owner);

}  // namespace qm
