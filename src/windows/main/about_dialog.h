// What the program is, and the libraries that it is made with.
#pragma once

#include "platform/window.h"

namespace qm {

void ShowAboutDialog(HWND owner);

}  // namespace qm
