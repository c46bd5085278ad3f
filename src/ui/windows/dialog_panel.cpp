/*
 * Ties a dialog window to a C++ object and runs it modally, in a message loop of its own, as an
 * open window or as a page. The window's user data holds the object's address from WM_INITDIALOG
 * until WM_DESTROY, and `DialogProc` passes messages on through it. `m_done` asks for the end,
 * `m_running` leaves the closing to `Run`, and `m_shown` holds back automatic closing during
 * creation.
 */
#include "ui/windows/dialog_panel.h"

#include "host/windows/own_windows.h"
#include "ui/windows/window_places.h"

namespace qm {
namespace {

// While it lives, a modal dialog has the person's whole attention.
class HeldBackWindows {
 public:
    explicit HeldBackWindows(HWND owner) : m_owner(GetTopWindow(owner)) {
        EnableOwnWindows(false);
        // Asked after the program's own windows were disabled, so an owner among them counts as
        // disabled here and is left to `EnableOwnWindows`.
        m_ownerWasEnabled = IsWindowEnabled(m_owner);
        if (m_ownerWasEnabled) EnableWindow(m_owner, false);
    }
    ~HeldBackWindows() {
        if (m_ownerWasEnabled) EnableWindow(m_owner, true);
        EnableOwnWindows(true);
    }
    HeldBackWindows(const HeldBackWindows&) = delete;
    HeldBackWindows& operator=(const HeldBackWindows&) = delete;

 private:
    HWND m_owner;
    bool m_ownerWasEnabled;
};

}  // namespace

DialogPanelBase::~DialogPanelBase() {
    // With the user data cleared, `DialogProc` ignores the messages that DestroyWindow sends,
    // WM_DESTROY included.
    if (!m_window) return;
    // What derived classes would do with messages is gone already.
    SetWindowLongPtr(m_window, DWL_USER, 0);
    DestroyWindow(m_window);
}

bool DialogPanelBase::Create(bool asPage) {
    // Both flags are reset before the window exists, since `OnInitDialog` runs inside
    // CreateDialogParam and may already ask to close.
    m_done = false;
    m_shown = false;
    return IsWindow(CreateDialogParam(m_dialogId, m_owner, DialogProc,
                                      reinterpret_cast<intptr_t>(this), asPage));
}

void DialogPanelBase::Show() {
    PlaceWindow();
    m_shown = true;
    ShowWindow(m_window, SW_SHOWNORMAL);
    UpdateWindow(m_window);
}

bool DialogPanelBase::Run() {
    if (m_window || !Create(false)) return false;
    m_running = true;
    if (m_modal) {
        // The block ends before `Close`, so the other windows are enabled again while the dialog
        // still exists. Otherwise Windows would have no enabled window of the program to activate.
        const HeldBackWindows heldBack(m_owner);
        Show();
        RunMessageLoop(m_done);
    } else {
        Show();
        RunMessageLoop(m_done);
    }
    // Has to be cleared first, or `Close` would just set `m_done` again and leave the window open.
    m_running = false;
    Close();
    return true;
}

bool DialogPanelBase::Open() {
    if (m_window) {
        ShowWindow(m_window, IsIconic(m_window) ? SW_RESTORE : SW_SHOW);
        return BringWindowToTop(m_window);
    }
    if (!Create(false)) return false;
    // The dialog closed itself while it was being set up. It is never shown then, but this still
    // counts as success.
    if (m_done) {
        Close();
    } else {
        Show();
    }
    return true;
}

bool DialogPanelBase::OpenAsPage() {
    if (!m_window && !Create(true)) return false;
    m_shown = true;
    return true;
}

void DialogPanelBase::Close() {
    if (m_running) {
        m_done = true;
    } else if (m_window) {
        DestroyWindow(m_window);
    }
}

void DialogPanelBase::PlaceWindow() { CenterWindowOnScreen(m_window); }

intptr_t DialogPanelBase::DialogProc(HWND window, unsigned message, uintptr_t wParam,
                                     intptr_t lParam) {
    if (message == WM_INITDIALOG) SetWindowLongPtr(window, DWL_USER, lParam);
    const auto panelOf = [window] {
        return reinterpret_cast<DialogPanelBase*>(GetWindowLongPtr(window, DWL_USER));
    };
    DialogPanelBase* const panel = panelOf();
    // Some messages, such as WM_SETFONT, arrive before WM_INITDIALOG, when no object is known yet.
    if (!panel) return 0;
    if (message == WM_INITDIALOG) panel->m_window = window;
    const intptr_t answer = panel->HandleMessage(message, wParam, lParam);
    // The message may have closed the dialog and deleted the object.
    if (panelOf() == panel && panel->m_done && panel->m_shown && !panel->m_running) panel->Close();
    return answer;
}

intptr_t DialogPanelBase::HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam) {
    switch (message) {
        case WM_INITDIALOG:
            if (!OnInitDialog()) return false;
            OnInitDone();
            return true;
        case WM_DESTROY: {
            const bool handled = OnDestroy();
            // `OnDestroy` still finds a valid `m_window`. After this the object is cut loose and
            // can create its window again.
            SetWindowLongPtr(m_window, DWL_USER, 0);
            m_window = nullptr;
            m_done = true;
            return handled;
        }
        case WM_WINDOWPOSCHANGED:
            // Moves before the first showing come from creating and placing the window, and are
            // ignored.
            return m_shown && OnWindowPosChanged(*reinterpret_cast<const WINDOWPOS*>(lParam));
        case WM_NOTIFY:
            return OnNotify(static_cast<int>(wParam), reinterpret_cast<NMHDR*>(lParam));
        case WM_COMMAND: {
            // `OnCommand` may delete this object, so the check afterwards uses a local copy and
            // reads no member once the window is gone.
            const HWND window = m_window;
            if (OnCommand(LOWORD(wParam), HIWORD(wParam))) return true;
            if (LOWORD(wParam) != IDCANCEL || !IsWindow(window)) return false;
            m_done = true;
            return true;
        }
        case WM_HSCROLL:
        case WM_VSCROLL:
            return OnScroll(GetDlgCtrlID(HWND::FromParam(lParam)), LOWORD(wParam));
        case WM_TIMER:
            return OnTimer(wParam);
        default:
            return OnMessage(message, wParam, lParam);
    }
}

}  // namespace qm
