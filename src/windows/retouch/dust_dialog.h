// The dialog for the removal of dust and scratches: up to four sets of settings, which its texts
// call levels, each perhaps inside a mask, on a picture in full size in place of the preview.
#pragma once

#include "platform/window.h"

namespace qm {

void RunDustScratchDialog(HWND owner);

}  // namespace qm
