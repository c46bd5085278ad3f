// Clicks on the preview: the main window forwards them, and what `HoverState` has announced is done
// here, from drawing frames to zooming and placing measuring points.
#pragma once

#include "platform/window.h"

namespace qm {

// For WM_LBUTTONDOWN over the preview.
void HandlePreviewMouseDown();

// With Shift, a click places, moves or removes a measuring point.
void PlaceMeasurePoint();
// A measuring point on the brightest or darkest place of the current frame.
void PlaceExtremePoint(bool brightest);

}  // namespace qm
