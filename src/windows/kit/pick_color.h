// Lets the person choose a colour, in the host's own dialog where it has one.
#pragma once

#include <optional>

#include "platform/window.h"

namespace qm {

// Nothing when they cancel.
std::optional<COLORREF> PickColor(HWND owner, COLORREF initial);

}  // namespace qm
