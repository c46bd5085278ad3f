#include "windows/kit/dialogs/dialog_panel.h"

#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "platform/front.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/notices/splash.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

bool IsTextField(HWND window) {
    const WindowType type = GetWindowType(window);
    return type == WindowType::Edit || type == WindowType::RichEdit ||
           (type == WindowType::ComboBox &&
            (GetWindowLongPtr(window, GWL_STYLE) & CBS_DROPDOWNLIST) == CBS_DROPDOWN);
}

constexpr double kWheelNotch = 120;

bool IsFromControls(unsigned message) {
    return message == WM_COMMAND || message == WM_NOTIFY || message == WM_HSCROLL ||
           message == WM_VSCROLL || message == WM_TIMER;
}

}  // namespace

DialogPanelBase::~DialogPanelBase() {
    if (!m_window) return;
    // What derived classes would do with messages and tasks is gone already.
    m_tasks->Close();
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
    ShowWindow(m_window, SW_SHOW);
    UpdateWindow(m_window);
}

bool DialogPanelBase::Run() {
    if (m_window) return false;
    m_owner = GetAskingWindow(m_owner);
    if (!Create(false)) return false;
    m_running = true;
    // A dialog may find out at its start that there is nothing to ask.
    if (!m_done) {
        const HeldBackWindows heldBack(m_window);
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
    if (!m_place) {
        CenterWindowOnWindow(m_window, GetMainWindow());
    } else if (m_firstPlace == FirstPlace::kOwner) {
        RestoreDialogPosition(m_window, *m_place, m_owner);
    } else {
        RestoreFreePlace(m_window, *m_place, m_running);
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
    if (panel->DropInDrag(message) || HandleInput(message)) return true;
    // Escape closes no window that stays open beside the main one.
    const bool isEscape = message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE;
    return (isEscape && HasMainKeys(panel->m_window)) || panel->TranslateKey(message);
}

// The dialog itself first, then the page that holds the control.
bool DialogPanelBase::HandleInput(const MSG& message) {
    const std::optional<KeyInput> key = ReadKey(message);
    const std::optional<MouseInput> mouse = ReadMouse(message);
    const HWND dialog = GetTopWindow(message.hwnd);
    std::vector<HWND> holders{message.hwnd};
    while (holders.back() != dialog) holders.push_back(GetParent(holders.back()));
    for (const HWND window : std::views::reverse(holders)) {
        DialogPanelBase* const panel = PanelOf(window);
        if (!panel) continue;
        if ((key && panel->OnKey(*key)) || (mouse && panel->OnMouse(*mouse))) return true;
    }
    return false;
}

bool DialogPanelBase::IsMouseOn(int item) const {
    return IsPointInItem(m_window, item, GetCursorPos());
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
    const std::optional<KeyInput> key = ReadKey(message);
    if (!key || !key->isPressed) return false;
    const bool isForText = key->key == 'A' || (key->key == 'Z' && !m_takesUndoKey);
    if (IsTextField(key->control) && isForText) return false;
    const HWND window = key->key == 'W' ? m_window : FindKeyWindow(*key);
    return TranslateAccelerator(window, GetMainAccelerators(), message);
}

intptr_t DialogPanelBase::DialogProc(HWND window, unsigned message, uintptr_t wParam,
                                     intptr_t lParam) {
    if (message == WM_INITDIALOG) SetWindowLongPtr(window, DWL_USER, lParam);
    DialogPanelBase* const panel = PanelOf(window);
    if (!panel) return 0;
    if (message == WM_INITDIALOG) {
        panel->m_window = window;
        panel->m_tasks = std::make_shared<WindowTasks>(window);
    }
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
            m_tasks->Close();
            SetWindowLongPtr(m_window, DWL_USER, 0);
            m_window = nullptr;
            m_done = true;
            return handled;
        }
        case WM_WINDOWPOSCHANGED: {
            if (!m_shown) return false;
            const auto& place = *reinterpret_cast<const WINDOWPOS*>(lParam);
            if (m_place) RememberDialogPlace(*m_place, place);
            return OnWindowPosChanged(place) || m_place;
        }
        case WM_NOTIFY:
            return HandleNotification(static_cast<int>(wParam), reinterpret_cast<NMHDR*>(lParam));
        case WM_COMMAND:
            return HandleCommand(LOWORD(wParam), HIWORD(wParam));
        case WM_HSCROLL:
        case WM_VSCROLL:
            return OnScroll(GetDlgCtrlID(HWND::FromParam(lParam)), LOWORD(wParam));
        case WM_TIMER:
            if (wParam == kHelpLineTimer) UpdateHelpLine(m_window, HelpTable());
            return OnTimer(wParam);
        case WindowTasks::kMessage: {
            const std::shared_ptr<WindowTasks> tasks = m_tasks;  // a task may end the dialog
            tasks->Run();
            return true;
        }
        case WM_SETCURSOR:
            return OnSetCursor(HWND::FromParam(static_cast<intptr_t>(wParam)));
        case WM_MOUSEWHEEL:
            return OnMouseWheel(static_cast<int16_t>(HIWORD(wParam)) / kWheelNotch, LOWORD(wParam));
        case WM_CONTEXTMENU:
            return OnContextMenu(HWND::FromParam(static_cast<intptr_t>(wParam)));
        case WM_DROPFILES:
            return OnDropFiles(*reinterpret_cast<const FileDrop*>(lParam));
        case WM_MEASUREITEM:
            return OnMeasureItem(*reinterpret_cast<MEASUREITEMSTRUCT*>(lParam));
        case WM_DRAWITEM:
            return OnDrawItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        case WM_CTLCOLORSTATIC:
            if (const auto color = TextColor(GetDlgCtrlID(HWND::FromParam(lParam))))
                SetTextColor(HDC::FromParam(static_cast<intptr_t>(wParam)), *color);
            return 0;
        default:
            HandleChange(message, wParam, lParam);
            return 0;
    }
}

// What has happened to the dialog or to the desktop.
void DialogPanelBase::HandleChange(unsigned message, uintptr_t wParam, intptr_t lParam) {
    switch (message) {
        case WM_PAINT:
            return OnPaint();
        case WM_SIZE:
            return OnSized(static_cast<int>(wParam));
        case WM_SIZING:
            return OnSizing(static_cast<int>(wParam), *reinterpret_cast<RECT*>(lParam));
        case WM_EXITSIZEMOVE:
            return OnSizingEnded();
        case WM_SHOWWINDOW:
            if (wParam) OnShown();
            return;
        case WM_ACTIVATE:
            return OnActivated(wParam != WA_INACTIVE);
        case WM_ACTIVATEAPP:
            return OnProgramActivated(wParam != 0);
        case WM_DISPLAYCHANGE:
            return OnDesktopChanged(DesktopChange::kScreens);
        case WM_SYSCOLORCHANGE:
            return OnDesktopChanged(DesktopChange::kColors);
        case WM_DEVICECHANGE:
            return OnDesktopChanged(DesktopChange::kVolumes);
        default:
            return;
    }
}

bool DialogPanelBase::HandleNotification(int control, NMHDR* header) {
    if (header->code == TCN_SELCHANGE) return OnTabChosen(control, SelectedTab(m_window, control));
    if (header->code == UDN_DELTAPOS) return OnArrows(control);
    SupplyTooltipText(HelpTable(), m_window, header);
    return false;
}

bool DialogPanelBase::OnMeasureItem(MEASUREITEMSTRUCT& item) {
    return item.CtlType == ODT_COMBOBOX && MeasureIconComboItem(&item);
}

bool DialogPanelBase::OnDrawItem(const DRAWITEMSTRUCT& item) {
    return item.CtlType == ODT_COMBOBOX && DrawIconComboItem(item);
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
