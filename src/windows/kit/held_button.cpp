#include "windows/kit/held_button.h"

#include <chrono>
#include <utility>

#include "platform/window.h"

namespace qm {

void RepeatWhileHeld(int milliseconds, const std::function<void()>& step) {
    using Clock = std::chrono::steady_clock;
    const auto interval = std::chrono::milliseconds(milliseconds);
    auto last = Clock::now();
    step();
    while (IsKeyDown(VK_LBUTTON)) {
        if (Clock::now() - last < interval) continue;
        last = Clock::now();
        step();
    }
}

bool DoubleClicks::IsSecond(int button) {
    const auto now = std::chrono::steady_clock::now();
    const auto before = std::exchange(m_time, now);
    return std::exchange(m_button, button) == button && now - before <= m_interval;
}

}  // namespace qm
