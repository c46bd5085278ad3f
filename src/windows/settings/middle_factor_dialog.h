// How far the automatic adjustment moves the middle tones of bright and of dark pictures.
#pragma once

#include "platform/window.h"

namespace qm {

void RunMiddleFactorDialog(HWND owner);

}  // namespace qm
