#include "windows/kit/dialog_panel.h"

#include <optional>
#include <utility>

#include "windows/kit/dialog_places.h"
#include "windows/kit/held_button.h"
#include "windows/kit/help_menu.h"
#include "windows/kit/help_texts.h"
#include "windows/kit/main_window.h"
#include "windows/kit/own_windows.h"
#include "windows/kit/splash.h"
#include "windows/kit/window_places.h"

namespace qm {
namespace {

bool IsTextField(HWND window) {
    const WindowType type = GetWindowType(window);
    return type == WindowType::Edit || type == WindowType::RichEdit ||
           (type == WindowType::ComboBox &&
            (GetWindowLongPtr(window, GWL_STYLE) & CBS_DROPDOWNLIST) == CBS_DROPDOWN);
}

bool IsFromControls(unsigned message) {
    return message == WM_COMMAND || message == WM_NOTIFY || message == WM_HSCROLL ||
           message == WM_VSCROLL || message == WM_TIMER;
}

}  // namespace

DialogPanelBase::~DialogPanelBase() {
    if (!m_window) return;
    // What derived classes would do with messages is gone already.
    SetWindowLongPtr(m_window, DWL_USER, 0);
    DestroyWindow(m_window);
}

bool DialogPanelBase::Create(bool asPage) {
    // Stays for the length of the program.
    static const HHOOK hook = SetWindowsHookEx(WH_MSGFILTER, FilterInput);
    static_cast<void>(hook);
    m_done = false;
    m_shown = false;
    if (IsSplash(m_owner)) m_owner = nullptr;  // it would take the dialog with it
    return IsWindow(CreateDialogParam(m_dialogId, m_owner, DialogProc,
                                      reinterpret_cast<intptr_t>(this), asPage));
}

void DialogPanelBase::Show() {
    CloseSplash();
    PlaceWindow();
    m_shown = true;
    ShowWindow(m_window, SW_SHOWNORMAL);
    UpdateWindow(m_window);
}

bool DialogPanelBase::Run() {
    if (m_window || !Create(false)) return false;
    m_running = true;
    // A dialog may find out at its start that there is nothing to ask.
    if (!m_done) {
        std::optional<HeldBackWindows> heldBack;
        if (m_modal) heldBack.emplace(m_owner);
        Show();
        if (!RunMessageLoop(m_done) && m_window) OnQuit();
    }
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

void DialogPanelBase::PlaceWindow() {
    if (m_placeSlot < 0) {
        CenterWindowOnWindow(m_window, GetMainWindow());
    } else if (m_firstPlace == FirstPlace::kOwner) {
        RestoreDialogPosition(m_window, m_placeSlot, m_owner);
    } else {
        RestoreFreePlace(m_window, m_placeSlot, m_modal);
    }
}

DialogPanelBase* DialogPanelBase::PanelOf(HWND window) {
    if (GetWindowLongPtr(window, DWL_DLGPROC) != reinterpret_cast<intptr_t>(DialogProc)) {
        return nullptr;
    }
    return reinterpret_cast<DialogPanelBase*>(GetWindowLongPtr(window, DWL_USER));
}

intptr_t DialogPanelBase::FilterInput(int, uintptr_t, intptr_t lParam) {
    const MSG& message = *reinterpret_cast<const MSG*>(lParam);
    DialogPanelBase* const panel = PanelOf(GetTopWindow(message.hwnd));
    if (!panel || panel->IsOver() || !IsWindowEnabled(panel->m_window)) return 0;
    return panel->DropInDrag(message) || panel->OnInput(message) || panel->TranslateKey(message);
}

void DialogPanelBase::HoldMouse(bool isHeld) {
    m_hasGivenUp = m_hasGivenUp && isHeld;
    if (!std::exchange(m_isMouseHeld, isHeld) && isHeld) MousePressed();
}

// While the hand moves a slider or a mark, a key would close the dialog or change something else.
bool DialogPanelBase::DropInDrag(const MSG& message) {
    if (message.message >= WM_MOUSEMOVE && message.message <= WM_MBUTTONDBLCLK) {
        const bool wasHeld = m_isMouseHeld;
        HoldMouse(message.keys & MK_LBUTTON);
        if (m_isMouseHeld != wasHeld) HoldControl(m_isMouseHeld ? message.hwnd : HWND());
        return m_hasGivenUp && message.message == WM_MOUSEMOVE;
    }
    const bool isPress = IsKey(message) && message.message != WM_KEYUP;
    if (!isPress || !m_isMouseHeld || !IsKeyDown(VK_LBUTTON)) return false;
    if (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE &&
        !std::exchange(m_hasGivenUp, true)) {
        LetGoOfControl();
        GiveUpDrag();
    }
    return true;
}

// Fields keep the keys with which texts are edited.
bool DialogPanelBase::TranslateKey(const MSG& message) {
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    const bool isUndo = message.wParam == 'Z' && m_takesUndoKey;
    const bool isClose = message.wParam == 'W';
    if (IsTextField(message.hwnd) && message.keys & MK_CONTROL && !isUndo && !isClose) return false;
    return TranslateAccelerator(m_window, GetMainAccelerators(), message);
}

intptr_t DialogPanelBase::DialogProc(HWND window, unsigned message, uintptr_t wParam,
                                     intptr_t lParam) {
    if (message == WM_INITDIALOG) SetWindowLongPtr(window, DWL_USER, lParam);
    DialogPanelBase* const panel = PanelOf(window);
    if (!panel) return 0;
    if (message == WM_INITDIALOG) panel->m_window = window;
    const intptr_t answer = panel->HandleMessage(message, wParam, lParam);
    // The message may have closed the dialog and deleted the object.
    if (PanelOf(window) == panel && panel->m_done && panel->m_shown && !panel->m_running)
        panel->Close();
    return answer;
}

intptr_t DialogPanelBase::HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (IsOver() && IsFromControls(message)) return true;
    switch (message) {
        case WM_INITDIALOG:
            if (HasHelpTable(HelpTable())) {
                AddDialogTooltips(HelpTable(), m_window);
                SetTimer(m_window, kHelpLineTimer, kHelpLineInterval);
            }
            ShowHelpButtons(m_dialogId, m_window);
            if (!OnInitDialog()) return false;
            OnInitDone();
            return true;
        case WM_DESTROY: {
            const bool handled = OnDestroy();
            SetWindowLongPtr(m_window, DWL_USER, 0);
            m_window = nullptr;
            m_done = true;
            return handled;
        }
        case WM_WINDOWPOSCHANGED: {
            if (!m_shown) return false;
            const auto& place = *reinterpret_cast<const WINDOWPOS*>(lParam);
            RememberDialogPlace(m_placeSlot, place);
            return OnWindowPosChanged(place) || m_placeSlot >= 0;
        }
        case WM_NOTIFY:
            if (OnNotify(static_cast<int>(wParam), reinterpret_cast<NMHDR*>(lParam))) return true;
            SupplyTooltipText(HelpTable(), m_window, reinterpret_cast<NMHDR*>(lParam));
            return false;
        case WM_COMMAND:
            return HandleCommand(LOWORD(wParam), HIWORD(wParam));
        case WM_HSCROLL:
        case WM_VSCROLL:
            return OnScroll(GetDlgCtrlID(HWND::FromParam(lParam)), LOWORD(wParam));
        case WM_TIMER:
            if (wParam == kHelpLineTimer) UpdateHelpLine(m_window, HelpTable());
            return OnTimer(wParam);
        default:
            return OnMessage(message, wParam, lParam);
    }
}

bool DialogPanelBase::HandleCommand(int control, int notification) {
    // It waits for another dialog, which may still be at work with what this one shows.
    const bool closes = control == IDOK || control == IDCANCEL || control == kCloseCommand;
    if (closes && m_running && !IsWindowEnabled(m_window)) return true;
    const HWND window = m_window;
    if (notification == BN_CLICKED && PressHelpButton(m_dialogId, window, control)) return true;
    if (OnCommand(control, notification)) return true;
    // The command may have closed the dialog and deleted this object.
    if (!IsWindow(window)) return true;
    if (control == kCloseCommand) return HandleCommand(IDCANCEL, BN_CLICKED);
    if (control != IDCANCEL) return false;
    return m_done = true;
}

}  // namespace qm
