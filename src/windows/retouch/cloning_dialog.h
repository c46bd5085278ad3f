// Retouches the current frame with pixels from other places of it, painted on the preview.
#pragma once

#include "platform/window.h"

namespace qm {

void RunPixelCloningDialog(HWND owner);

}  // namespace qm
