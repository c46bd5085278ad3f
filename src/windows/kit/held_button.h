// What the mouse does with buttons beside a single click: holding them, and clicking twice.
#pragma once

#include <chrono>
#include <functional>

namespace qm {

// Calls `step` at once, and then again after every interval until the left button is up.
// For buttons and bars that go on changing a value while they are held.
void RepeatWhileHeld(int milliseconds, const std::function<void()>& step);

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
