// The program's windows among those of other programs: which one is in front, how the program gets
// there, and whether the desktop tells where windows stand.
#pragma once

#include <functional>
#include <vector>

#include "platform/window.h"

namespace qm {

// The window that the person works with, or has worked with before another program came to the
// front; null while none is open. What opens by itself belongs to it.
HWND GetFrontWindow();

// Whose question it is: `owner`, or the window in front when that one is hidden or waits itself. A
// question that belongs to a waiting window lies behind the one for which it waits.
HWND GetAskingWindow(HWND owner);

// All windows wait as long as this lives, except those that open later, and one that asks.
class HeldBackWindows {
 public:
    explicit HeldBackWindows(HWND except = {});
    ~HeldBackWindows();
    HeldBackWindows(const HeldBackWindows&) = delete;
    HeldBackWindows& operator=(const HeldBackWindows&) = delete;

 private:
    std::vector<HWND> m_windows;
};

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
