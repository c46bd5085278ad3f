// How tests of windows wait: not for a fixed time, but for what threads and timers bring, or by
// ending the time of a timer at once.
#pragma once

#include <functional>

#include "platform/window.h"

namespace qm::test {

// Handles all that comes until it is true. False after a minute without that.
bool PumpUntil(const std::function<bool()>& isTrue);

// For what FireTimer of test.h leaves open: whether the program has started the timer.
bool IsTimerRunning(HWND window, uintptr_t id);
// Ends the time of the timers that a control has by itself: a bar that is held goes on moving.
void FireOwnTimers(HWND control);

// When the next clicks come, in ms: two close to each other are a double click. 0: long after the
// last one.
void SetClickTime(int milliseconds);

}  // namespace qm::test
