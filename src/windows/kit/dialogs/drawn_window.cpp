#include "windows/kit/dialogs/drawn_window.h"

namespace qm {
namespace {

constexpr std::string_view kWindowProperty = "qmDrawnWindow";

}  // namespace

DrawnWindow::DrawnWindow(HWND owner)
    : m_window(CreateWindow({.type = WindowType::Pane,
                             .parent = owner,
                             .place = {0, 0, 640, 480},
                             .style = 0,
                             .proc = Proc})),
      m_tasks(std::make_shared<WindowTasks>(m_window)) {
    SetProp(m_window, kWindowProperty, reinterpret_cast<intptr_t>(this));
}

DrawnWindow::~DrawnWindow() {
    m_tasks->Close();
    RemoveProp(m_window, kWindowProperty);
    DestroyWindow(m_window);
}

void DrawnWindow::RunFullScreen() {
    ShowWindow(m_window, SW_SHOW);
    SetFullScreen(m_window, true);
    SetForegroundWindow(m_window);
    SetFocus(m_window);
    RunMessageLoop(m_isDone);
}

intptr_t DrawnWindow::Proc(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* const drawn = reinterpret_cast<DrawnWindow*>(GetProp(window, kWindowProperty));
    if (drawn && drawn->HandleMessage(message, wParam, lParam)) return 1;
    return DefWindowProc(window, message, wParam, lParam);
}

bool DrawnWindow::HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam) {
    switch (message) {
        case WindowTasks::kMessage:
            m_tasks->Run();
            return true;
        case WM_PAINT: {
            PAINTSTRUCT paint;
            Paint(BeginPaint(m_window, &paint));
            EndPaint(m_window, paint);
            return true;
        }
        case WM_SIZE:
            OnSized();
            InvalidateRect(m_window);
            return false;
        case WM_GETDLGCODE:
            return true;  // all keys are for the window itself
        case WM_KEYDOWN:
            return OnKeyDown(static_cast<int>(wParam));
        case WM_CLOSE:
            return m_isDone = true;
        case WM_LBUTTONDOWN:
            OnPress(PointOf(lParam));
            return true;
        default:
            return false;
    }
}

}  // namespace qm
