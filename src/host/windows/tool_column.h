// The column of tools at the left of the preview: which of them the current image and frame offer,
// and their places without gaps.
#pragma once

namespace qm {

// Call it when the image, the kind of the frame or its settings may have changed what is offered.
void LayoutToolIcons();
// The lowest edge of the visible tools in the main window's client area.
int GetToolColumnBottom();

// The pictures that tell the state of the current frame. `RefreshToolIcons` shows them all.
void RefreshToolIcons();

}  // namespace qm
