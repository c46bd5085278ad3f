// The question before pages are printed as the soft proof shows them.
#pragma once

#include "platform/window.h"

namespace qm {

// True when the person wants to print. `dontAskAgain` may be null; then there is no box for it.
bool ConfirmPrinting(HWND owner, bool* dontAskAgain);

}  // namespace qm
