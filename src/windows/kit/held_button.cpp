/*
 * Repeats a step while the left button is down, and tells double clicks by time and button. The
 * loop holds up the normal handling of messages, so TakeKeysOfDrag takes the keys out of the queue
 * itself and looks for Escape.
 */
#include "windows/kit/held_button.h"

#include <chrono>
#include <utility>

namespace qm {

// The range also holds the characters made from keys, and keys pressed with Alt.
bool IsKey(const MSG& message) {
    return message.message >= WM_KEYDOWN && message.message <= WM_SYSKEYUP;
}

bool TakeKeysOfDrag() {
    bool givesUp = false;
    bool isReleased = false;
    TakeMessages([&](const MSG& message) {
        isReleased = isReleased || message.message == WM_LBUTTONUP;
        // Keys typed after the release no longer belong to the drag and stay for their window.
        if (isReleased || !IsKey(message)) return Take::Keep;
        givesUp = givesUp || (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE);
        return Take::Drop;
    });
    return givesUp;
}

bool RepeatWhileHeld(int milliseconds, const std::function<void()>& step) {
    using Clock = std::chrono::steady_clock;
    const auto interval = std::chrono::milliseconds(milliseconds);
    auto last = Clock::now();
    step();
    bool givesUp = false;
    while (IsKeyDown(VK_LBUTTON)) {
        givesUp = TakeKeysOfDrag() || givesUp;
        // After Escape no step follows, but the loop still waits until the button is up.
        if (givesUp || Clock::now() - last < interval) continue;
        last = Clock::now();
        step();
    }
    // The last call comes first in the condition, so that it clears the queue even when Escape was
    // seen before.
    return !TakeKeysOfDrag() && !givesUp;
}

bool DoubleClicks::IsSecond(int button) {
    const auto now = std::chrono::steady_clock::now();
    const auto before = std::exchange(m_time, now);
    // Each click becomes the new reference: with an interval of 500 ms, clicks at 0, 300 and 600
    // ms give false, true, true.
    return std::exchange(m_button, button) == button && now - before <= m_interval;
}

}  // namespace qm
