// What every scrolled pane does with its scroll bars. A bar is a control of its own beside the
// pane; positions are device pixels from the start of the content.
#pragma once

#include "platform/controls.h"

namespace qm {

enum ScrollDirection { kHorizontal, kVertical };

struct ScrollAxis {
    int position = 0;
    int line = 0;  // moved by an arrow of the bar
    int page = 0;  // moved by a click beside its thumb
};

// Keeps the position inside the content and shows it. A bar with nothing to scroll is grey.
void ShowScrollAxis(HWND bar, int content, int view, ScrollAxis& axis);
// What the person did with the bar (SB_...). Answers whether the position is another one.
bool FollowScrollBar(HWND bar, int code, ScrollAxis& axis);

}  // namespace qm
