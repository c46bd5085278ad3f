// The tools that show the gradation of the current frame as numbers, one column for each channel.
#pragma once

#include "platform/window.h"

namespace qm {

// Curves, tone ranges and midtones.
void RunExpertDialog(HWND owner);
// What the neutral pipette has set, which is called MidKep.
void RunMidKepDialog(HWND owner);

}  // namespace qm
