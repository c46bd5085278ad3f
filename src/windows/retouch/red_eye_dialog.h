// Darkens red pupils: the person marks the eyes on the preview with a rectangle.
#pragma once

#include "platform/window.h"

namespace qm {

void RunRedEyeDialog(HWND owner);

}  // namespace qm
