// Dialogs made from the templates in resources/dialogs (docs/dialogs.md describes their form), and
// access to their controls by id. A missing control is null, and every call on null does nothing.
#pragma once

#include "platform/window.h"

namespace qm {

// Answers true (or a brush, a result...) when it has handled the message.
using DLGPROC = intptr_t (*)(HWND, unsigned message, uintptr_t wParam, intptr_t lParam);

inline constexpr int IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7;

// A hidden dialog; WM_INITDIALOG has `param`. Null when there is no such template.
// With `asChild` it becomes a page inside `owner`: no frame, no title.
HWND CreateDialogParam(int templateId, HWND owner, DLGPROC procedure, intptr_t param = 0,
                       bool asChild = false);
// Shows the dialog, holds back the owner's input until EndDialog and answers its result.
// -1 when there is no such template.
intptr_t DialogBoxParam(int templateId, HWND owner, DLGPROC procedure, intptr_t param = 0);
bool EndDialog(HWND dialog, intptr_t result);
int GetDialogId(HWND dialog);  // number of its template
std::vector<int> DialogTemplates();

HWND GetDlgItem(HWND dialog, int id);
std::string GetDlgItemText(HWND dialog, int id);
bool SetDlgItemText(HWND dialog, int id, std::string_view text);
// Takes leading blanks and a sign; `translated` is false when the text isn't wholly a number.
int GetDlgItemInt(HWND dialog, int id, bool* translated = nullptr, bool isSigned = true);
bool SetDlgItemInt(HWND dialog, int id, int value, bool isSigned = true);
intptr_t SendDlgItemMessage(HWND dialog, int id, unsigned message, uintptr_t wParam = 0,
                            intptr_t lParam = 0);
template <class Data>
intptr_t SendDlgItemMessage(HWND dialog, int id, unsigned message, uintptr_t wParam, Data* data) {
    return SendMessage(GetDlgItem(dialog, id), message, wParam, data);
}

inline constexpr int BST_UNCHECKED = 0, BST_CHECKED = 1, BST_PUSHED = 4;
bool CheckDlgButton(HWND dialog, int id, int state);
int IsDlgButtonChecked(HWND dialog, int id);
bool CheckRadioButton(HWND dialog, int first, int last, int checked);
HWND GetNextDlgTabItem(HWND dialog, HWND control, bool previous);
void SetDefaultButton(HWND dialog, int id);  // the button that Enter presses

// Message boxes. Add one set of buttons and one icon.
inline constexpr int MB_OK = 0, MB_YESNOCANCEL = 3, MB_YESNO = 4, MB_ICONERROR = 0x10,
                     MB_ICONWARNING = 0x30, MB_ICONINFORMATION = 0x40;
// Answers IDOK, IDYES...; closing the box is Cancel, or No where there is no Cancel.
int MessageBox(HWND owner, std::string_view text, std::string_view caption, int type = MB_OK);
// The program's own alert shows them too, so that there is one kind of message. Without it nothing
// is shown and the answer is 0.
using MessageBoxWindow = int (*)(HWND owner, std::string_view text, std::string_view caption,
                                 int type);
void SetMessageBoxWindow(MessageBoxWindow window);

}  // namespace qm
