// The control of the main window that shows the preview, and the mouse on it. Frames, masks,
// pipettes and tools draw into its overlay and follow drags with `FollowDrag`.
#pragma once

#include <functional>

#include "frames/preview_geometry.h"
#include "platform/gdi.h"

namespace qm {

constexpr int kPreviewItem = 1047;  // of the main window

HWND PreviewItem();  // null while there is none
// The cursor in the pixels of the preview, also when it is outside of it.
POINT CursorOnPreview();
bool IsCursorOverPreview();
// What the whole image covers on the screen, in pixels of the preview; larger than the preview
// while that is zoomed.
RECT ShownImageRect(const PreviewGeometry& preview);

// Calls `move` with the cursor's place on a window, kept inside its client area, each time it has
// changed while the left button is down. Answers the last place.
POINT FollowDrag(HWND window, const std::function<void(POINT)>& move);

}  // namespace qm
