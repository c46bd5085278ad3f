// What the preview shows only as long as a person holds something down. With a key: F5 the darkest
// place of the current frame, F6 the brightest, F7 its selection mask. With the mouse on the main
// window's icon for such places: one of the first two.
#pragma once

#include "platform/window.h"

namespace qm {

// While the main window is open, these keys work in all windows beside the preview.
void WatchViewKeys(bool isOpen);
// Until `EndHeldView`.
void HoldExtremePoint(bool brightest);
// Also for when the release of the key will go to another program.
void EndHeldView();

}  // namespace qm
