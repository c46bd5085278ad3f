// The program's windows among those of other programs: which one is in front, how the program gets
// there, and whether the desktop tells where windows stand.
#pragma once

#include <functional>

#include "platform/window.h"

namespace qm {

// The window that the person works with, or has worked with before another program came to the
// front; null while none is open. What opens by itself belongs to it.
HWND GetFrontWindow();

// As if the person had chosen the program in the task bar, also when it is minimised or in the
// middle of long work. May be called from any thread; `done` follows on that of the windows, and
// must neither open nor close one.
void BringProgramToFront(std::function<void()> done);

// False on Wayland: all windows seem to stand in the same corner, wherever they are.
bool AreWindowPlacesKnown();
namespace test {
void HideWindowPlaces(bool isHidden);  // as if on Wayland
}

}  // namespace qm
