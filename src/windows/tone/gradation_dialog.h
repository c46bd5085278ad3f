// The tool for the gradation curves of the current frame.
#pragma once

#include "platform/window.h"

namespace qm {

// With `onlyMidtones` everything else is greyed: the work-flow assistant asks for them alone. True
// when the person kept the changes.
bool RunGradationDialog(HWND owner, bool onlyMidtones = false);

}  // namespace qm
