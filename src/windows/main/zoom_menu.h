// The button below the preview that shows the zoom and opens a menu of its steps.
#pragma once

#include <vector>

#include "engine/session/zoom_steps.h"
#include "windows/kit/main_window.h"

namespace qm {

// Call it when the zoom or the size of the preview has changed.
void RebuildZoomMenu();
// Opens the menu and zooms as the person chooses.
void ChooseZoom();

// The percentages that the menu offers beside the full view, with the current one among them.
std::vector<int> ListZoomSteps(const ZoomRange& range);

}  // namespace qm
