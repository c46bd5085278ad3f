// The button below the preview that shows the zoom and opens a menu of its steps.
#pragma once

#include "engine/session/zoom_list.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {

// Call it when the zoom or the size of the preview has changed.
void RebuildZoomMenu();
// Opens the menu and zooms as the person chooses.
void ChooseZoom();

}  // namespace qm
