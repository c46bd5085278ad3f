// Where may a window stand? On the screen with all of its frame, and clear of what people need
// while it is open. Whoever places a window that nobody has placed yet asks here.
#pragma once

#include <span>

#include "platform/window.h"

namespace qm {

// What the inside of a window can take of the monitor on which `near` stands: the desktop's bars
// lie outside, and so does the frame that the desktop draws around the window.
RECT GetRoomForWindows(HWND near);
// From the inside of one window to that of the next one below it.
int GetTitleBarHeight(HWND window);

// What a window would lie over, and how much each pixel of that is missed.
struct NeededArea {
    RECT area;
    int weight = 1;
};
// The place in the room where a window of this size covers the least; among equals the one whose
// middle is nearest to `middle`.
POINT FindWindowPlace(SIZE window, const RECT& room, std::span<const NeededArea> needed,
                      POINT middle);
// The same for a window of the program among its others. While a modal one is open, nothing can be
// pressed elsewhere, so above all it leaves the picture free.
POINT FindWindowPlace(HWND window, bool isModal);

}  // namespace qm
