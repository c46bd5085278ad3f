#include "windows/kit/dialogs/window_tasks.h"

#include <utility>

namespace qm {

void WindowTasks::Post(std::function<void()> task) {
    const std::lock_guard lock(m_mutex);
    if (!m_window) return;
    m_tasks.push_back(std::move(task));
    CallWindow();
}

// One message is enough for all that comes before it is handled.
void WindowTasks::CallWindow() {
    if (!std::exchange(m_isCalled, true)) PostMessage(m_window, kMessage);
}

// A task may open a dialog, close the window or fail. Those behind it stay in the list meanwhile.
void WindowTasks::Run() {
    size_t count = 0;
    {
        const std::lock_guard lock(m_mutex);
        m_isCalled = false;
        count = m_tasks.size();
    }
    for (; count > 0; --count) {
        std::function<void()> task;
        {
            const std::lock_guard lock(m_mutex);
            if (m_tasks.empty()) return;
            task = std::move(m_tasks.front());
            m_tasks.pop_front();
            if (!m_tasks.empty()) CallWindow();
        }
        task();
    }
}

void WindowTasks::Close() {
    const std::lock_guard lock(m_mutex);
    m_window = nullptr;
    m_tasks.clear();
}

}  // namespace qm
