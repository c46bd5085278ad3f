#include "windows/kit/dialogs/window_tasks.h"

#include <utility>

namespace qm {

void WindowTasks::Post(std::function<void()> task) {
    const std::lock_guard lock(m_mutex);
    if (!m_window) return;
    // One message is enough for all that comes before it is handled.
    if (m_tasks.empty()) PostMessage(m_window, kMessage);
    m_tasks.push_back(std::move(task));
}

void WindowTasks::Run() {
    std::vector<std::function<void()>> tasks;
    {
        const std::lock_guard lock(m_mutex);
        tasks.swap(m_tasks);
    }
    for (const std::function<void()>& task : tasks) task();
}

void WindowTasks::Close() {
    const std::lock_guard lock(m_mutex);
    m_window = nullptr;
    m_tasks.clear();
}

}  // namespace qm
