// Brings work from other threads to the thread of a window. Workers share the object and outlive
// the window safely: what they post after its end is dropped.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/window.h"

namespace qm {

class WindowTasks {
 public:
    // The window gets this message and then calls `Run`.
    static constexpr unsigned kMessage = WM_APP + 0x51;

    explicit WindowTasks(HWND window) : m_window(window) {}
    // From any thread. Tasks run in the order in which they came.
    void Post(std::function<void()> task);
    // On the window's thread.
    void Run();
    void Close();

 private:
    std::mutex m_mutex;
    HWND m_window;
    std::vector<std::function<void()>> m_tasks;
};

}  // namespace qm
