// The Options dialog: all preferences that a person can set, on four pages. It changes the
// session's settings at once, so that the preview can show what they do, and puts everything back
// on Cancel.
#pragma once

#include "platform/window.h"

namespace qm {

// Returns when the person has closed it. Does nothing while it is open.
void RunOptionsDialog(HWND owner);

}  // namespace qm
