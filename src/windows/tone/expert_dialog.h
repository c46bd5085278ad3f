// The tool that shows the gradation of the current frame as numbers: curves, tone ranges and
// midtones, one column for each channel.
#pragma once

#include "platform/window.h"

namespace qm {

void RunExpertDialog(HWND owner);

}  // namespace qm
