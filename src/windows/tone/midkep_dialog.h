// The tool that shows as numbers what the neutral pipette has set, which is called MidKep.
#pragma once

#include "platform/window.h"

namespace qm {

void RunMidKepDialog(HWND owner);

}  // namespace qm
