// Colours that a person chooses, in the host's own dialog where it has one.
#pragma once

#include <optional>

#include "platform/window.h"

namespace qm {

// Nothing when they cancel.
std::optional<COLORREF> PickColor(HWND owner, COLORREF initial);
// A button that leads there shows the chosen colour.
void ShowButtonColor(HWND window, int item, COLORREF color);

}  // namespace qm
