// Asks for the grid of the page. The page shows each change while the dialog is open.
#pragma once

#include <functional>

#include "windows/layout/open_layout.h"

namespace qm {

// For the layout that stands open.
void ChooseGrid(HWND owner, OpenLayout& open);
// True when the person accepted; `grid` is as it was after Cancel. `show` displays the grid as it
// is being changed.
bool RunGridDialog(HWND owner, GridSettings& grid, const std::function<void()>& show);

}  // namespace qm
