// The tool for the selective colour correction of the current frame: up to four layers, each with
// its own table, mask and number of colours.
#pragma once

#include "platform/window.h"

namespace qm {

void RunSelectiveColorDialog(HWND owner);

}  // namespace qm
