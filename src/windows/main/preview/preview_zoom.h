// Zooming the preview with the mouse and by steps. Each function shows the enlarged picture at once
// and then reads the part again from the file; a click meanwhile interrupts that and zooms on.
#pragma once

#include "engine/frames/frame_settings.h"
#include "engine/session/zoom_steps.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {

// A click zooms one step in, a drag of 10 pixels or more zooms to the area that is drawn.
void ZoomToolClick(POINT pressed);
// A box of the size that this percentage shows follows the cursor until a click.
void ZoomBoxAtPercent(int percent);
// Before a command changes a frame that nobody sees: shows the whole picture in place of that.
// False when the preview shows something of the frame.
bool ShowWholeFor(const FrameSettings& frame);
// Reads the part to its end when the click that had interrupted it led to no other one. For a timer
// of the main window while it is idle.
void FinishOvertakenZoom();
}  // namespace qm
