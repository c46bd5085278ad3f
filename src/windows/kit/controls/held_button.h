// What the mouse does with buttons beside a single click: holding them, and clicking twice. Sliders
// are held, too, also with a key.
#pragma once

#include <chrono>
#include <functional>

#include "platform/window.h"

namespace qm {

// For loops that follow the mouse while a button is down: drops the keys that were pressed
// meanwhile, so that no window acts on them later. True when the person gives up with Escape.
bool TakeKeysOfDrag();
bool IsKey(const MSG& message);

// Calls `step` at once, and then again after every interval until the left button is up.
// For buttons and bars that go on changing a value while they are held. After a pause a quick click
// makes one step only. False when the person has given up with Escape: then the caller takes the
// steps back.
bool RepeatWhileHeld(int milliseconds, const std::function<void()>& step, int pause = 0);

// The control of a dialog on which the left button was pressed, until it is up. Null: none.
void HoldControl(HWND control);
bool IsControlHeld();
// As if the hand had gone back to where it began. Bars and arrows would move on by themselves.
void LetGoOfControl();

// For each TB_... of a slider: whether a step for Undo begins with it. A held key moves the slider
// again and again, as do the mouse beside its handle and a turning wheel, and all of that is one.
bool BeginsSliding(HWND slider, int code);

// For buttons that answer the first click at once and do more at the second.
class DoubleClicks {
 public:
    explicit DoubleClicks(int milliseconds) : m_interval(milliseconds) {}
    // Whether this click belongs to the last one, on the same button.
    bool IsSecond(int button);

 private:
    std::chrono::milliseconds m_interval;
    std::chrono::steady_clock::time_point m_time;
    int m_button = 0;
};

}  // namespace qm
