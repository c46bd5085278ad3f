// The dialog in which a person chooses how JPEG files are compressed. The save dialog and the
// settings of jobs open it.
#pragma once

#include "platform/window.h"

namespace qm {

// Stores the choice in the preferences. False when the person cancels or it can't be stored.
bool ShowJpegOptionsDialog(HWND parent);

}  // namespace qm
