// Prints the current frame of the main window alone on a page.
#pragma once

#include "platform/window.h"

namespace qm {

// Explains itself the first time, and asks for the printer and the place on the page. The person is
// told when nothing could be printed.
bool RunSimplePrint(HWND owner);

}  // namespace qm
