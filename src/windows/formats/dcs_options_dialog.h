// Asks how DCS files are made, and keeps the answer in the preferences.
#pragma once

#include "engine/formats/output_options.h"
#include "platform/window.h"

namespace qm {

// False when the person cancels it.
bool ShowDcsOptionsDialog(HWND parent, DcsOptions* options = nullptr);

}  // namespace qm
