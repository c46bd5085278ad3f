// `DrawnWindow` is a window of its own without a template, such as one that fills the screen: the
// program paints all of it.
#pragma once

#include <memory>

#include "platform/gdi.h"
#include "windows/kit/dialogs/window_tasks.h"

namespace qm {

class DrawnWindow {
 public:
    explicit DrawnWindow(HWND owner);
    virtual ~DrawnWindow();
    DrawnWindow(const DrawnWindow&) = delete;
    DrawnWindow& operator=(const DrawnWindow&) = delete;

    // Fills the screen until `m_isDone` is set.
    void RunFullScreen();

 protected:
    virtual void Paint(HDC dc) = 0;
    virtual bool OnKeyDown(int /*key*/) { return false; }
    virtual void OnPress(POINT /*point*/) {}
    virtual void OnSized() {}

    const std::shared_ptr<WindowTasks>& Tasks() const { return m_tasks; }

    HWND m_window;
    bool m_isDone = false;

 private:
    static intptr_t Proc(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam);
    bool HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam);

    std::shared_ptr<WindowTasks> m_tasks;
};

}  // namespace qm
