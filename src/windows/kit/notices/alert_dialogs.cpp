#include "windows/kit/notices/alert_dialogs.h"

#include <algorithm>

#include "dialogs/alert.h"
#include "dialogs/batch_end.h"
#include "dialogs/notice.h"
#include "dialogs/popup_notice.h"
#include "dialogs/warning.h"
#include "engine/base/bytes/four_char_code.h"
#include "engine/base/geometry/rects.h"
#include "engine/batch/output_check.h"
#include "engine/settings/session_stores.h"
#include "platform/controls.h"
#include "platform/front.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

// --- The program's own alert ----------------------------------------------------------------

using namespace dialogs::alert;

class AlertDialog : public DialogPanelBase {
 public:
    AlertDialog(const AlertRequest& request, HWND owner)
        : DialogPanelBase(owner, dialogs::alert::kDialog), m_request(request) {}
    int Ask() {
        Run();
        return m_answer;
    }

 private:
    // Texts of the buttons in the order of the answers; 0: there is none.
    struct Buttons {
        int first, second, third;
    };
    Buttons TextsOfButtons() const {
        constexpr int kOk = 260, kCancel = 261, kYes = 262, kNo = 263, kRetry = 264, kNew = 265,
                      kOverlap = 266, kReplace = 267;
        switch (m_request.buttons) {
            case AlertButtons::OkCancel:
                return {kOk, kCancel, 0};
            case AlertButtons::YesNo:
                return {kYes, kNo, 0};
            case AlertButtons::NewCancelOverlap:
                return {kNew, kCancel, kOverlap};
            case AlertButtons::YesCancelNo:
                return {kYes, kCancel, kNo};
            case AlertButtons::RetryCancel:
                return {kRetry, kCancel, 0};
            case AlertButtons::CancelReplace:
                return {kCancel, kReplace, 0};
            default:
                return {kOk, 0, 0};
        }
    }

    // A question may come while somebody types or thinks of something else: no key that was meant
    // for another window may lose anything. So Enter presses the button of Escape, which changes
    // nothing. Only where a third answer is the one that loses something, Enter gives the first.
    static int EnterButton(const Buttons& texts) {
        return texts.second && !texts.third ? IDCANCEL : kFirstButton;
    }

    // Here the first answer is the careful one. It gets the button that Escape presses.
    bool IsReversed() const { return m_request.buttons == AlertButtons::CancelReplace; }

    bool OnInitDialog() override {
        constexpr int kPictures[] = {7184, 7183, 7182};  // in the order of `AlertIcon`
        SetWindowText(m_window, m_request.caption);
        SendDlgItemMessage(m_window, kPicture, STM_SETIMAGE, 0,
                           LoadBitmap(kPictures[static_cast<int>(m_request.icon)]).Param());
        SetItemText(m_window, kText, m_request.text);
        SetItemText(m_window, kSecondText, m_request.secondText);
        Buttons texts = TextsOfButtons();
        if (IsReversed()) std::swap(texts.first, texts.second);
        SetItemText(m_window, kFirstButton, texts.first ? LoadString(texts.first) : "");
        SetItemText(m_window, IDCANCEL, texts.second ? LoadString(texts.second) : "");
        SetItemText(m_window, kThirdButton, texts.third ? LoadString(texts.third) : "");
        PlaceAlertItems(m_window, {.picture = kPicture,
                                   .texts = {kText, kSecondText},
                                   .buttons = {kFirstButton, kThirdButton, IDCANCEL}});
        SetDefaultButton(m_window, EnterButton(texts));
        SetFocus(GetDlgItem(m_window, EnterButton(texts)));
        return false;  // keeps that focus
    }
    void PlaceWindow() override {
        DialogPanelBase::PlaceWindow();
        MessageBeep();
    }
    bool OnCommand(int control, int) override {
        if (control != kFirstButton && control != IDCANCEL && control != kThirdButton) return false;
        m_answer = control == kFirstButton ? 1 : control == kThirdButton ? 3 : 2;
        if (IsReversed()) m_answer = 3 - m_answer;
        return m_done = true;
    }

    const AlertRequest& m_request;
    int m_answer = 0;
};

// Shows what `MessageBox` is given.
int RunMessageBox(HWND owner, std::string_view text, std::string_view caption, int type) {
    const struct {
        int type;
        AlertButtons buttons;
        int answers[3];
    } kinds[] = {{MB_OK, AlertButtons::Ok, {IDOK, IDOK, IDOK}},
                 {MB_YESNO, AlertButtons::YesNo, {IDYES, IDNO, IDNO}},
                 {MB_YESNOCANCEL, AlertButtons::YesCancelNo, {IDYES, IDCANCEL, IDNO}}};
    const auto kind =
        std::ranges::find(kinds, type & 0xF, &std::remove_cvref_t<decltype(kinds[0])>::type);
    AlertRequest request{.caption = std::string(caption), .text = std::string(text)};
    request.buttons = kind->buttons;
    if ((type & 0xF0) != MB_ICONERROR) request.icon = AlertIcon::Information;
    if (kind->type != MB_OK) request.icon = AlertIcon::Question;
    const int pressed = AlertDialog(request, owner ? owner : GetMainWindow()).Ask();
    return pressed == 0 ? 0 : kind->answers[pressed - 1];
}

class AlertWindows : public AlertSink {
 public:
    int Show(const AlertRequest& request) override {
        const HWND given = HWND::FromParam(static_cast<intptr_t>(request.owner));
        const HWND owner = IsWindow(given) ? given : GetFrontWindow();
        if (request.isOwnDialog) return AlertDialog(request, owner ? owner : GetMainWindow()).Ask();
        const bool isQuestion = request.buttons == AlertButtons::YesNo;
        const int pressed = MessageBox(owner, request.text, request.caption,
                                       MB_ICONERROR | (isQuestion ? MB_YESNO : MB_OK));
        return pressed == 0 ? 0 : pressed == IDNO ? 2 : 1;
    }
};

// --- Warnings -------------------------------------------------------------------------------

namespace notice = dialogs::notice;  // dialogs::warning has the same controls, but no title

class WarningDialog : public DialogPanelBase {
 public:
    WarningDialog(HWND owner, const Warning& warning, bool& checked)
        : DialogPanelBase(owner, warning.large ? notice::kDialog : dialogs::warning::kDialog),
          m_warning(warning),
          m_checked(checked) {}
    bool Ask() {
        Run();
        return m_accepted || !m_warning.canCancel;
    }

 private:
    bool OnInitDialog() override {
        if (!m_warning.large) SetWindowText(m_window, LoadString(kNoteTitle));
        if (m_warning.titleId) SetItemString(m_window, notice::kTitle, m_warning.titleId);
        SetItemString(m_window, notice::kMessage, m_warning.messageId);
        if (m_warning.checkBoxId == kNoCheckBox) SetItemText(m_window, notice::kDontShowAgain, "");
        if (m_warning.checkBoxId > 0)
            SetItemString(m_window, notice::kDontShowAgain, m_warning.checkBoxId);
        SetItemCheck(m_window, notice::kDontShowAgain, m_checked);
        if (!m_warning.canCancel) {  // a hint, not a warning
            constexpr int kInformation = 7183;
            SetItemText(m_window, IDCANCEL, "");
            SendDlgItemMessage(m_window, notice::kPicture, STM_SETIMAGE, 0,
                               LoadBitmap(kInformation).Param());
        }
        const bool isWide = m_warning.large && !m_warning.isNarrow;
        PlaceAlertItems(m_window, {.picture = notice::kPicture,
                                   .texts = {notice::kTitle, notice::kMessage},
                                   .checkBox = notice::kDontShowAgain,
                                   .buttons = {IDOK, IDCANCEL},
                                   .largestWidth = isWide ? 600 : 400});
        const int enterButton = m_warning.canCancel ? IDCANCEL : IDOK;  // as in other questions
        SetDefaultButton(m_window, enterButton);
        SetFocus(GetDlgItem(m_window, enterButton));
        return false;  // keeps that focus
    }
    void PlaceWindow() override {
        DialogPanelBase::PlaceWindow();
        MessageBeep();
    }
    bool OnCommand(int control, int) override {
        if (control == notice::kDontShowAgain)
            m_checked = IsItemChecked(m_window, notice::kDontShowAgain);
        m_accepted = control == IDOK;
        m_done = control == IDOK || control == IDCANCEL;
        return true;
    }

    const Warning& m_warning;
    bool& m_checked;
    bool m_accepted = false;
};

// Whether the person needn't see it again.
bool ShowOnce(FourCharCode type, int32_t id, const Warning& warning) {
    if (ViewResource(gPreferenceFile, type, id)) return true;
    bool checked = false;
    RunWarningDialog(GetMainWindow(), warning, checked);
    constexpr uint8_t kNothing[] = {0};
    return checked && AddResource(gPreferenceFile, type, id, kNothing, "");
}

// --- The end of a batch ---------------------------------------------------------------------

namespace batch_end = dialogs::batch_end;

class BatchEndDialog : public DialogPanelBase {
 public:
    BatchEndDialog(HWND owner, bool& playSound)
        : DialogPanelBase(owner, batch_end::kDialog), m_playSound(playSound) {}

 private:
    bool OnInitDialog() override {
        constexpr int kBatchEnd = 702;
        SetWindowText(m_window, LoadString(kNoteTitle));
        SetItemString(m_window, batch_end::kText, kBatchEnd);
        SetItemCheck(m_window, batch_end::kSound, m_playSound);
        return true;
    }
    bool OnCommand(int control, int) override {
        if (control == batch_end::kSound) m_playSound = IsItemChecked(m_window, batch_end::kSound);
        m_done = control == batch_end::kOk || control == IDOK || control == IDCANCEL;
        return true;
    }
    // Work went on elsewhere while the batch ran.
    void OnProgramActivated(bool isActive) override {
        if (isActive) SetActiveWindow(m_window);
    }

    bool& m_playSound;
};

// The engine knows windows as numbers.
uintptr_t OwnerNumber(HWND owner) { return static_cast<uintptr_t>(owner.Param()); }

}  // namespace

// --- Alerts above a window --------------------------------------------------------------------

void ShowError(HWND owner, int textId) { ShowError(textId, OwnerNumber(owner)); }
void ShowWarning(HWND owner, int textId) { ShowWarning(textId, OwnerNumber(owner)); }
bool Confirm(HWND owner, int textId) { return Confirm(textId, OwnerNumber(owner)); }
bool Confirm(HWND owner, const std::string& text) { return Confirm(text, OwnerNumber(owner)); }
SaveAnswer AskToSave(HWND owner, int captionId, const std::string& text) {
    const int answer =
        MessageBox(owner, text, LoadString(captionId), MB_YESNOCANCEL | MB_ICONWARNING);
    return answer == IDYES  ? SaveAnswer::kSave
           : answer == IDNO ? SaveAnswer::kThrowAway
                            : SaveAnswer::kCancel;
}
int ShowAlert(HWND owner, int captionId, int textId, AlertButtons buttons) {
    return ShowAlert(captionId, textId, buttons, OwnerNumber(owner));
}
int RunCustomAlert(HWND owner, AlertIcon icon, const std::string& text,
                   const std::string& secondText, AlertButtons buttons) {
    return RunCustomAlert(OwnerNumber(owner), icon, text, secondText, buttons);
}

// ----------------------------------------------------------------------------------------------

void InstallAlertWindows() {
    static AlertWindows windows;
    SetMessageBoxWindow(RunMessageBox);
    InstallAlertSink(&windows);
}

bool RunWarningDialog(HWND owner, const Warning& warning, bool& checked) {
    return WarningDialog(owner, warning, checked).Ask();
}

bool ShowPrescanFocusNotice() {
    return ShowOnce(MakeFourCharCode("FANP"), 128,
                    {.messageId = 184, .large = true, .isNarrow = true});
}

void ShowZoomNotice() {
    ShowOnce(MakeFourCharCode("eMZN"), 128, {.messageId = 195, .titleId = 194, .large = true});
}

void ShowInfraredNegativeWarning() { ShowOnce(MakeFourCharCode("WECI"), 128, {.messageId = 183}); }

void ShowOutputNotes(const OutputNotes& notes) {
    if (notes.hasDeepJpegs) ShowOnce(MakeFourCharCode("JpgW"), 128, {.messageId = 514});
    if (notes.cleansNegatives) ShowInfraredNegativeWarning();
}

void RunBatchEndDialog(HWND owner, bool& playSound) { BatchEndDialog(owner, playSound).Run(); }

HWND ShowPopupNotice(HWND owner, int textId, const RECT& anchor) {
    if (textId == 0) return nullptr;
    namespace popup = dialogs::popup_notice;
    const HWND notice = CreateDialogParam(popup::kDialog, owner, nullptr);
    SetItemString(notice, popup::kText, textId);
    PlaceAlertItems(notice, {.texts = {popup::kText}, .smallestWidth = 0, .largestWidth = 260});
    RECT rect;
    if (!GetWindowRect(notice, &rect)) return nullptr;
    MONITORINFO monitor;
    GetMonitorInfo(MonitorFromPoint({anchor.left, anchor.top}), &monitor);
    const int width = GetRectWidth(rect);
    const bool fitsRight = anchor.right + width <= monitor.rcWork.right;
    SetWindowPos(notice, HWND_TOP, fitsRight ? anchor.right : anchor.left - width, anchor.top, 0, 0,
                 SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    UpdateWindow(notice);
    return notice;
}

}  // namespace qm
