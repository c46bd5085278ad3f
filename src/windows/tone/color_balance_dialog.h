// The tool for the colour balance of the current frame, called global colour correction.
#pragma once

#include "platform/window.h"

namespace qm {

void RunGlobalColorDialog(HWND owner);

}  // namespace qm
