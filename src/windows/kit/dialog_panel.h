// `DialogPanelBase` is the base of every dialog: it makes the window from its template, runs it
// while the caller waits, or leaves it open beside the others, or makes it a page inside another
// window, and turns messages into the virtual operations below. Controls that have a text in
// resources/tooltips explain themselves by tooltips and in the help line.
#pragma once

#include "platform/controls.h"
#include "platform/dialog.h"

namespace qm {

class DialogPanelBase {
 public:
    // A modal dialog holds back its owner and all of the program's own windows while it runs.
    DialogPanelBase(HWND owner, int dialogId, bool modal)
        : m_owner(owner), m_dialogId(dialogId), m_modal(modal) {}
    virtual ~DialogPanelBase();
    DialogPanelBase(const DialogPanelBase&) = delete;
    DialogPanelBase& operator=(const DialogPanelBase&) = delete;

    // Shows the dialog and returns when `m_done` is set, the window is gone or the program quits.
    // False when there is no such template.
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
    // For constructors: the dialog opens where the person has left it last time, by its slot in the
    // table of places (dialog_places.h). Until then it stands clear of the other windows, or in
    // the middle of its owner.
    enum class FirstPlace { kFree, kOwner };
    void RememberPlace(int slot, FirstPlace first = FirstPlace::kFree) {
        m_placeSlot = slot;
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

    // A control, a menu or a key (`windows/kit/main_window.h`): `notification` is BN_CLICKED,
    // EN_CHANGE... Escape and the close box come as IDCANCEL; a dialog that doesn't handle it is
    // closed by it.
    virtual bool OnCommand(int /*control*/, int /*notification*/) { return false; }
    // A slider or scroll bar was moved by a person; `code` is TB_... or SB_..., TB_ENDTRACK last.
    virtual bool OnScroll(int /*control*/, int /*code*/) { return false; }
    virtual bool OnNotify(int /*control*/, NMHDR* /*header*/) { return false; }
    virtual bool OnTimer(uintptr_t /*id*/) { return false; }
    // Only once the dialog is shown.
    virtual bool OnWindowPosChanged(const WINDOWPOS& /*place*/) { return false; }
    virtual bool OnDestroy() { return true; }
    // A key or a mouse message before its control gets it.
    virtual bool OnInput(const MSG& /*message*/) { return false; }
    // The mouse is pressed on the dialog, which hasn't had any effect yet...
    virtual void MousePressed() {}
    // ...and Escape gives up what it does until it is released. Other keys do nothing meanwhile.
    virtual void GiveUpDrag() {}
    // All other messages, such as WM_PAINT and WM_DRAWITEM. The answer is that of a dialog
    // procedure.
    virtual intptr_t OnMessage(unsigned /*message*/, uintptr_t /*wParam*/, intptr_t /*lParam*/) {
        return 0;
    }

    // The program ends while the dialog waits. Base: as if the person had cancelled it.
    virtual void OnQuit() { HandleCommand(IDCANCEL, BN_CLICKED); }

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
    bool HandleCommand(int control, int notification);
    intptr_t HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam);
    bool Create(bool asPage);
    void Show();

    int m_dialogId;
    bool m_modal;
    int m_placeSlot = -1;  // none
    FirstPlace m_firstPlace = FirstPlace::kFree;
    bool m_shown = false;
    bool m_running = false;
    bool m_isMouseHeld = false;
    bool m_hasGivenUp = false;
};

}  // namespace qm
