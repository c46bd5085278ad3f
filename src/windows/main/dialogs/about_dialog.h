// What the program is, and the libraries that it is made with.
#pragma once

#include "platform/window.h"

namespace qm {

// The buttons lead on; a host shows it without them.
void ShowAboutDialog(HWND owner, bool hasButtons);

}  // namespace qm
