// Asks how DCS files are made, and keeps the answer in the preferences.
#pragma once

#include "platform/window.h"

namespace qm {

// False when the person cancels it.
bool ShowDcsOptionsDialog(HWND parent);

}  // namespace qm
