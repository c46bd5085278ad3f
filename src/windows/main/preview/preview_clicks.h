// Clicks on the preview: the main window forwards them, and what `HoverState` has announced is done
// here, from drawing frames to zooming and placing measuring points.
#pragma once

#include "platform/base/types.h"

namespace qm {

// `pressed` is where the button went down, in pixels of the preview: the mouse may have moved on
// since.
void HandlePreviewMouseDown(POINT pressed);

// A measuring point on the brightest or darkest place of the current frame.
void PlaceExtremePoint(bool brightest);

}  // namespace qm
