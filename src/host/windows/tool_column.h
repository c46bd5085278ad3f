// The column of tools at the left of the preview: which of them the current image and frame offer,
// and their places without gaps.
#pragma once

namespace qm {

// Call it when the image, the kind of the frame or its settings may have changed what is offered.
void LayoutToolIcons();
// In the main window's client area.
int GetToolColumnRight();
int GetToolColumnBottom();

// The pictures that tell the state of the current frame.
void RefreshToolIcons();

}  // namespace qm
