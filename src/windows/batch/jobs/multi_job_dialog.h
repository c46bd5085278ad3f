// Runs several saved jobs one after the other.
#pragma once

#include "platform/window.h"

namespace qm {

void RunMultiJobDialog(HWND owner);

}  // namespace qm
