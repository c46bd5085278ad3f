// The windows behind `base/alerts.h`, warnings with a box "don't show again", and the notices that
// explain once what an update has changed.
#pragma once

#include "engine/base/alerts.h"
#include "platform/window.h"

namespace qm {

struct OutputNotes;

// Makes alerts of all rooms appear as windows, until the program ends.
void InstallAlertWindows();

// As those of `base/alerts.h`, but above this window in place of the active one.
void ShowError(HWND owner, int textId);
void ShowWarning(HWND owner, int textId);
bool Confirm(HWND owner, int textId);
bool Confirm(HWND owner, const std::string& text);
int ShowAlert(HWND owner, int captionId, int textId, AlertButtons buttons);
int RunCustomAlert(HWND owner, AlertIcon icon, const std::string& text,
                   const std::string& secondText, AlertButtons buttons);

// Whether to save changes that would be lost. Enter saves, and Escape goes on as if nothing had
// been asked.
enum class SaveAnswer { kSave, kThrowAway, kCancel };
SaveAnswer AskToSave(HWND owner, int captionId, const std::string& text);

struct Warning {
    int messageId = 0;
    int titleId = 0;        // 0: none
    int checkBoxId = 0;     // 0: "Don't show again"; kNoCheckBox
    bool large = false;     // with a picture, as wide as the text asks for
    bool isNarrow = false;  // a large one as wide as a small one
    bool canCancel = false;
};
constexpr int kNoCheckBox = -1;
// `checked` is the state of the box, in and out. False when the person cancelled.
bool RunWarningDialog(HWND owner, const Warning& warning, bool& checked);

// Each is shown until the person ticks its box, and remembered in the application's store.
bool ShowPrescanFocusNotice();  // true when it needn't be shown again
void ShowZoomNotice();
void ShowInfraredNegativeWarning();
// Before a run: those that apply to it.
void ShowOutputNotes(const OutputNotes& notes);

// Tells that a batch is done, and asks whether a sound should tell it.
void RunBatchEndDialog(HWND owner, bool& playSound);

// A text beside a rectangle of the screen, until the caller destroys the window. Null for text 0.
HWND ShowPopupNotice(HWND owner, int textId, const RECT& anchor);

}  // namespace qm
