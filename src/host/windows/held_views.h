// What the preview shows while a key is held down: F5 the darkest place of the current frame, F6
// the brightest, F7 its selection mask. Windows in which these keys work hand them over.
#pragma once

#include "platform/window.h"

namespace qm {

// True when the message was one of these keys.
bool HandleViewKey(const MSG& message);
// For when the release of the key will go to another program.
void EndHeldView();

}  // namespace qm
