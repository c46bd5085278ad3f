// Asks for the grid of the page. The page shows each change while the dialog is open.
#pragma once

#include <functional>

#include "engine/layout/page_guides.h"
#include "platform/window.h"

namespace qm {

// True when the person accepted; `grid` is as it was after Cancel. `show` displays the grid as it
// is being changed.
bool RunGridDialog(HWND owner, GridSettings& grid, const std::function<void()>& show);

}  // namespace qm
