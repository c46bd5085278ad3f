// Places the items of the page window for its present size: tools at the left, the page with its
// rulers beside them, the tabs of the pages above it.
#pragma once

#include "windows/layout/page_view.h"

namespace qm {

// For the view, in a window of this size.
RECT GetRoomForPage(HWND window, SIZE size);
void PlacePageItems(HWND window, const PageView& view);

}  // namespace qm
