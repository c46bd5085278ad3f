// Brings work from other threads to the thread of a window. Workers share the object and outlive
// the window safely: what they post after its end is dropped.
#pragma once

#include <deque>
#include <functional>
#include <mutex>

#include "platform/window.h"

namespace qm {

class WindowTasks {
 public:
    // The window gets this message and then calls `Run`.
    static constexpr unsigned kMessage = WM_APP + 0x51;

    explicit WindowTasks(HWND window) : m_window(window) {}
    // From any thread. Tasks run in the order in which they came.
    void Post(std::function<void()> task);
    // On the window's thread, also from a task: what was posted before is done when it returns.
    void Run();
    void Close();

 private:
    void CallWindow();

    std::mutex m_mutex;
    HWND m_window;
    std::deque<std::function<void()>> m_tasks;
    bool m_isCalled = false;  // a message is on its way
};

}  // namespace qm
