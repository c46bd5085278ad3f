/*
 * Keeps the step of a held bar and the timer that repeats it.
 */
#include "windows/selective/held_step_bar.h"

#include "windows/kit/dialogs/timers.h"
#include "windows/selective/range_drawing.h"

namespace qm {

void HeldStepBar::Press(HWND bar, unsigned keys) {
    constexpr int kWideStep = 10;
    constexpr unsigned kInterval = 70;  // ms
    // Must come first, because HalfUnderMouse() measures this bar. The half, -1 or 1, gives the
    // sign: the upper half with Shift makes -10.
    m_bar = bar;
    m_step = HalfUnderMouse() * (keys & MK_SHIFT ? kWideStep : 1);
    SetTimer(GetParent(bar), kStepTimer, kInterval);
}

void HeldStepBar::Release() {
    // The timer belongs to the bar's parent, so it is stopped before the bar is forgotten.
    KillTimer(GetParent(m_bar), kStepTimer);
    m_bar = {};
}

// The product is positive only when both signs agree; off the bar the half is 0.
bool HeldStepBar::IsMouseOnIt() const { return HalfUnderMouse() * m_step > 0; }

int HeldStepBar::HalfUnderMouse() const {
    RECT place;
    GetWindowRect(m_bar, &place);
    return StepAt(place, GetCursorPos());
}

}  // namespace qm
