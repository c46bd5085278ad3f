// A bar that changes a value step by step for as long as the mouse is held on one of its halves;
// `DrawStepBar` draws it.
#pragma once

#include "platform/window.h"

namespace qm {

class HeldStepBar {
 public:
    // From then on `kStepTimer` says when the next step may come. With Shift (MK_SHIFT) steps are
    // wide.
    void Press(HWND bar, unsigned keys);
    void Release();
    bool IsHeld() const { return m_bar != nullptr; }

    // Down is positive.
    int Step() const { return m_step; }
    // Still on the half that was pressed.
    bool IsMouseOnIt() const;

 private:
    int HalfUnderMouse() const;

    HWND m_bar;
    int m_step = 0;
};

}  // namespace qm
