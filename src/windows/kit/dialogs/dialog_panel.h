// `DialogPanelBase` is the base of every dialog: it makes the window from its template, runs it
// while the caller waits, or leaves it open beside the others, or makes it a page inside another
// window, and turns messages into the virtual operations below. Controls that have a text in
// resources/tooltips explain themselves by tooltips and in the help line.
#pragma once

#include <memory>
#include <optional>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/transfer.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/places/dialog_places.h"

namespace qm {

class DialogPanelBase {
 public:
    DialogPanelBase(HWND owner, int dialogId) : m_owner(owner), m_dialogId(dialogId) {}
    virtual ~DialogPanelBase();
    DialogPanelBase(const DialogPanelBase&) = delete;
    DialogPanelBase& operator=(const DialogPanelBase&) = delete;

    // Shows the dialog, holds back all other windows, and returns when `m_done` is set, the window
    // is gone or the program quits. It belongs to the window in front when its owner waits itself
    // or is hidden. False when there is no such template.
    bool Run();
    // Shows the dialog beside the others and returns at once; when it stands open already, it comes
    // to the front. It closes when `m_done` is set.
    bool Open();
    // Makes the dialog a page inside its owner, hidden until it is shown.
    bool OpenAsPage();
    void Close();

    HWND Window() const { return m_window; }

 protected:
    // The table with the help texts of the controls. Base: that with the dialog's number.
    virtual int HelpTable() const { return m_dialogId; }
    // For constructors: the dialog opens where the person has left it last time. Until then it
    // stands clear of the other windows, or in the middle of its owner.
    enum class FirstPlace { kFree, kOwner };
    void RememberPlace(DialogPlace place, FirstPlace first = FirstPlace::kFree) {
        m_place = place;
        m_firstPlace = first;
    }
    // Before the dialog is shown. Base: the remembered place, else the middle of the main window or
    // of the screen.
    virtual void PlaceWindow();
    // The controls exist; the dialog isn't shown yet. Answering false keeps the focus where it is
    // and leaves out `OnInitDone`.
    virtual bool OnInitDialog() { return true; }
    // After `OnInitDialog`; dialogs also call it themselves to bring their controls up to date.
    virtual void OnInitDone() {}

    // Each of these answers whether it has handled the message.

    // A control, a menu or a key (`windows/kit/main_window/main_window.h`): `notification` is
    // BN_CLICKED, EN_CHANGE... Escape and the close box come as IDCANCEL; a dialog that doesn't
    // handle it is closed by it.
    virtual bool OnCommand(int /*control*/, int /*notification*/) { return false; }
    // A slider or scroll bar was moved by a person; `code` is TB_... or SB_..., TB_ENDTRACK last.
    virtual bool OnScroll(int /*control*/, int /*code*/) { return false; }
    // A person has chosen one of the tabs, counted from 0.
    virtual bool OnTabChosen(int /*tabs*/, int /*tab*/) { return false; }
    // The arrows beside a number were pressed, which is still the old one.
    virtual bool OnArrows(int /*arrows*/) { return false; }
    virtual bool OnTimer(uintptr_t /*id*/) { return false; }
    virtual bool OnDestroy() { return true; }

    // Keys and the mouse before the control that they are for. The dialog hears of them first, then
    // the page that holds the control.
    virtual bool OnKey(const KeyInput& /*key*/) { return false; }
    virtual bool OnMouse(const MouseInput& /*mouse*/) { return false; }
    // Chooses the cursor for what is under the mouse.
    virtual bool OnSetCursor(HWND /*control*/) { return false; }
    virtual bool OnMouseWheel(double /*notches*/, unsigned /*keys*/) { return false; }
    virtual bool OnContextMenu(HWND /*control*/) { return false; }
    virtual bool OnDropFiles(const FileDrop& /*drop*/) { return false; }

    // Items that the program draws. Base: entries of combo boxes with marks, pictures and lines
    // (icon_items.h).
    virtual bool OnMeasureItem(MEASUREITEMSTRUCT& item);
    virtual bool OnDrawItem(const DRAWITEMSTRUCT& item);
    // What is painted on the dialog itself, or on its pictures, has to be painted again.
    virtual void OnPaint() {}
    // The colour of a text that isn't the usual one.
    virtual std::optional<COLORREF> TextColor(int /*text*/) { return std::nullopt; }

    // Only once the dialog is shown.
    virtual bool OnWindowPosChanged(const WINDOWPOS& /*place*/) { return false; }
    virtual void OnSized(int /*kind*/) {}  // SIZE_...
    // A person pulls at some edges (WMSZ_...); what is changed in `place` is done at the end.
    virtual void OnSizing(int /*edges*/, RECT& /*place*/) {}
    // A person has moved the dialog or changed its size.
    virtual void OnSizingEnded() {}
    virtual void OnShown() {}
    // The dialog, or the whole program, comes to the front or goes behind another one.
    virtual void OnActivated(bool /*isActive*/) {}
    virtual void OnProgramActivated(bool /*isActive*/) {}
    enum class DesktopChange { kScreens, kColors, kVolumes };
    virtual void OnDesktopChanged(DesktopChange /*change*/) {}

    // The mouse is pressed on the dialog, which hasn't had any effect yet...
    virtual void MousePressed() {}
    // ...and Escape gives up what it does until it is released. Other keys do nothing meanwhile.
    virtual void GiveUpDrag() {}
    // Work for the dialog's thread: from other threads, or to be done after what waits already.
    const std::shared_ptr<WindowTasks>& Tasks() const { return m_tasks; }

    // The program ends while the dialog waits. Base: as if the person had cancelled it.
    virtual void OnQuit() { HandleCommand(IDCANCEL, BN_CLICKED); }

    // Also where the mouse itself belongs to the dialog: pictures and texts let it through.
    bool IsMouseOn(int item) const;

    // The person has ended it. What comes before the window is gone, as the second half of a double
    // click, is too late.
    bool IsOver() const { return m_running && m_done; }

    // For a mouse that is held down on another window, but for this dialog.
    void HoldMouse(bool isHeld);
    // Until the button is up, the mouse moves nothing any more.
    bool HasGivenUp() const { return m_hasGivenUp; }

    HWND m_window;  // null while there is no window
    HWND m_owner;
    bool m_done = false;  // ends the dialog when set
    // Ctrl+Z in a field gives kUndoCommand, in place of undoing what was typed.
    bool m_takesUndoKey = false;

 private:
    static intptr_t DialogProc(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam);
    static DialogPanelBase* PanelOf(HWND window);
    static intptr_t FilterInput(int code, uintptr_t wParam, intptr_t lParam);
    bool DropInDrag(const MSG& message);
    bool TranslateKey(const MSG& message);
    static bool HandleInput(const MSG& message);
    bool HandleCommand(int control, int notification);
    bool HandleNotification(int control, NMHDR* header);
    intptr_t HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam);
    void HandleChange(unsigned message, uintptr_t wParam, intptr_t lParam);
    bool Create(bool asPage);
    void Show();

    int m_dialogId;
    std::optional<DialogPlace> m_place;
    FirstPlace m_firstPlace = FirstPlace::kFree;
    bool m_shown = false;
    bool m_running = false;  // in `Run`
    bool m_isMouseHeld = false;
    bool m_hasGivenUp = false;
    std::shared_ptr<WindowTasks> m_tasks;
};

}  // namespace qm
