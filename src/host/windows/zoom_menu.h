// The button below the preview that shows the zoom and opens a menu of its steps.
#pragma once

namespace qm {

// Call it when the zoom or the size of the preview has changed.
void RebuildZoomMenu();
// Forgets at which zoom the whole image fits: another image, or another size of the preview.
void ResetZoomMenu();
// Opens the menu and zooms as the person chooses.
void ChooseZoom();

}  // namespace qm
