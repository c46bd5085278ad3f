// The tool for the selective colour correction of the current frame: up to four layers, each with
// its own table, mask and number of colours. A row of a table belongs to one colour of the picture:
// its six numbers say how many percent of red, green, blue, cyan, magenta and yellow are added
// there. In the dialog the rows stand side by side.
#pragma once

#include "platform/window.h"

namespace qm {

void RunSelectiveColorDialog(HWND owner);

}  // namespace qm
