// The settings of the soft proof, which show on the preview at once, and the question before a
// proof is printed.
#pragma once

#include "platform/window.h"

namespace qm {

// `withPrinter`: the conversions for the proof printer follow the choices too.
void RunSoftProofDialog(HWND owner, bool withPrinter);

// True when the person wants to print. `dontAskAgain` may be null; then there is no box for it.
bool ConfirmPrinting(HWND owner, bool* dontAskAgain);

}  // namespace qm
