// The settings of the soft proof, which show on the preview at once.
#pragma once

#include "platform/window.h"

namespace qm {

// `withPrinter`: the conversions for the proof printer follow the choices too.
void RunSoftProofDialog(HWND owner, bool withPrinter);

}  // namespace qm
