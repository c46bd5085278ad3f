/*
 * Reads and writes dialog controls through window messages and the dialog functions. The functions
 * for changed values compare what the control shows with what it should show, and write only on a
 * difference. Numbers typed by a person pass through ReadNumberField, which sorts out empty and
 * invalid texts before anything is parsed. Pictures, pressed looks, progress bars, arrows and
 * trackbars are set by messages of their own.
 */
#include "windows/kit/controls/dialog_items.h"

#include <algorithm>
#include <cmath>

#include "engine/base/text/number_text.h"
#include "platform/controls.h"
#include "platform/resources.h"

namespace qm {
namespace {

bool SetItemFloat(HWND window, int item, double value, int decimals) {
    return SetItemTextIfChanged(window, item, FormatDecimal(value, decimals));
}

bool SetItemIntNow(HWND window, int item, int value) {
    const bool written = SetDlgItemInt(window, item, value);
    // Paints now instead of when the message loop next gets to it, so the number also shows during
    // long work.
    UpdateWindow(GetDlgItem(window, item));
    return written;
}

}  // namespace

bool PostClose(HWND window) { return PostMessage(window, WM_CLOSE); }

void SendCommand(HWND window, int command) {
    // Only the id is passed: notification code and control handle stay 0, as for a menu command.
    SendMessage(window, WM_COMMAND, static_cast<uintptr_t>(command));
}

bool PostCommand(HWND window, int command) {
    return PostMessage(window, WM_COMMAND, static_cast<uintptr_t>(command));
}

void EnableItem(HWND window, int item, bool enable) {
    EnableWindow(GetDlgItem(window, item), enable);
}

bool IsItemChecked(HWND window, int item) {
    // The third state of a three-state box counts as not checked.
    return IsDlgButtonChecked(window, item) == BST_CHECKED;
}

void SetItemCheck(HWND window, int item, bool checked) {
    CheckDlgButton(window, item, checked ? BST_CHECKED : BST_UNCHECKED);
}

std::string GetItemText(HWND window, int item) { return GetDlgItemText(window, item); }

bool SetItemText(HWND window, int item, std::string_view text) {
    return SetDlgItemText(window, item, text);
}

bool SetItemString(HWND window, int item, int stringId) {
    return SetDlgItemText(window, item, LoadString(stringId));
}

bool SetItemTextIfChanged(HWND window, int item, std::string_view text) {
    const HWND control = GetDlgItem(window, item);
    if (!control) return false;
    // An equal text counts as success. Writing it again to an edit field would send another
    // EN_CHANGE, which could lead a handler back here.
    if (GetWindowText(control) == text) return true;
    const bool written = SetWindowText(control, text);
    UpdateWindow(control);
    return written;
}

bool SetItemIntIfChanged(HWND window, int item, int value) {
    bool isNumber = false;
    // An unreadable text gives 0 as well, so without isNumber an empty field would pass for a
    // shown 0.
    if (GetDlgItemInt(window, item, &isNumber) == value && isNumber) return true;
    return SetItemIntNow(window, item, value);
}

bool UpdateItemInt(HWND window, int item, int value, bool force) {
    bool isNumber = false;
    const int shown = GetDlgItemInt(window, item, &isNumber);
    // With force set, even an equal number is written again. Without it a missing or unreadable
    // number gives false, just as an equal one does.
    return (force || (isNumber && shown != value)) && SetItemIntNow(window, item, value);
}

bool SetItemFloatIfChanged(HWND window, int item, float value, int decimals) {
    const std::string text = GetDlgItemText(window, item);
    const TypedNumber shown = ReadNumberField(window, item);
    const bool isNumber = !shown.isEmpty && !shown.isInvalid;
    // Both sides are rounded alike, so a typed 1.5 stays as it is when the value is 1.5 with two
    // decimals. Unlike SetItemIntIfChanged, this answers false when the field is right already.
    if (isNumber && FormatDecimal(shown.value, decimals) == FormatDecimal(value, decimals))
        return false;
    return SetItemFloat(window, item, value, decimals);
}

TypedNumber ReadNumberField(HWND window, int item, double fallback) {
    const std::string text = GetDlgItemText(window, item);
    // The fallback stays in value unless the text passes the checks below.
    TypedNumber number{fallback, false, text.empty()};
    if (text.empty()) return number;
    const auto isSign = [](char c) { return c == '+' || c == '-'; };
    // One sign is allowed, at the start only. So -1,5 is valid, while a lone +, 1-2, 1,000.5 and a
    // number with a space are not.
    const size_t digits = isSign(text[0]) ? 1 : 0;
    // With a second point or comma, such as for thousands, nobody knows which number is meant.
    const auto points = std::ranges::count_if(text, [](char c) { return c == '.' || c == ','; });
    number.isInvalid = text.find_first_of("0123456789") == std::string::npos || points > 1 ||
                       text.find_first_not_of("0123456789.,", digits) != std::string::npos;
    if (!number.isInvalid) number.value = ParseTypedDecimal(text);
    return number;
}

void SelectText(HWND edit, int start, int end) {
    SendMessage(edit, EM_SETSEL, static_cast<uintptr_t>(start), intptr_t{end});
}

void TypeText(HWND edit, const std::string& text) {
    // The 0 means that the edit control can't undo this change.
    SendMessage(edit, EM_REPLACESEL, 0, text.c_str());
}

void FocusItemAndSelect(HWND window, int item, int start, int end) {
    const HWND control = GetDlgItem(window, item);
    // The focus comes first, so that nothing the control does on receiving it can replace the
    // selection.
    SetFocus(control);
    SelectText(control, start, end);
}

void SetButtonImageIfChanged(HWND window, int item, HBITMAP bitmap) {
    const HWND button = GetDlgItem(window, item);
    // Setting the same picture again would repaint the button for nothing. The bitmap that is
    // replaced isn't freed here.
    if (SendMessage(button, BM_GETIMAGE, IMAGE_BITMAP) == bitmap.Param()) return;
    SendMessage(button, BM_SETIMAGE, IMAGE_BITMAP, bitmap.Param());
}

void ShowSwitch(HWND window, int item, bool isOn, HBITMAP on, HBITMAP off) {
    SetButtonImageIfChanged(window, item, isOn ? on : off);
    ShowPressed(window, item, isOn);
}

void ShowFolded(HWND window, int button, bool isFolded) {
    constexpr int kFolded = 436, kUnfolded = 437;
    SetButtonImageIfChanged(window, button, LoadBitmap(isFolded ? kFolded : kUnfolded));
}

void ShowPressed(HWND window, int button, bool isPressed) {
    // Changes only the look: the button sends no click, and IsItemChecked doesn't see it.
    SendDlgItemMessage(window, button, BM_SETSTATE, isPressed);
}

void ShowProgress(HWND window, int bar, int percent) {
    // Set on each call, because ShowBusy changes the range of the bar.
    SendDlgItemMessage(window, bar, PBM_SETRANGE32, 0, intptr_t{100});
    SendDlgItemMessage(window, bar, PBM_SETPOS, static_cast<uintptr_t>(percent));
}

void ShowBusy(HWND window, int bar) { SendDlgItemMessage(window, bar, PBM_SETRANGE32); }

void SetArrowsRange(HWND window, int arrows, int smallest, int largest) {
    SendDlgItemMessage(window, arrows, UDM_SETRANGE32, static_cast<uintptr_t>(smallest),
                       intptr_t{largest});
}

void SetArrowsValue(HWND window, int arrows, int value) {
    SendDlgItemMessage(window, arrows, UDM_SETPOS, 0, intptr_t{value});
}

int GetArrowsValue(HWND window, int arrows) {
    return static_cast<int>(SendDlgItemMessage(window, arrows, UDM_GETPOS));
}

int GetTrackbarPos(HWND window, int item) {
    return static_cast<int>(SendDlgItemMessage(window, item, TBM_GETPOS));
}

void SetTrackbarPos(HWND window, int item, int position) {
    SendDlgItemMessage(window, item, TBM_SETPOS, true, position);
}

void SetTrackbarRange(HWND window, int item, int smallest, int largest) {
    // Neither message redraws the trackbar; SetTrackbarPos does.
    SendDlgItemMessage(window, item, TBM_SETRANGEMIN, false, smallest);
    SendDlgItemMessage(window, item, TBM_SETRANGEMAX, false, largest);
}

double GetTrackbarFraction(HWND window, int item) {
    const auto smallest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMIN));
    const auto largest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMAX));
    // An empty range would divide by zero. Otherwise position 15 in a range of 10 to 30 gives
    // 0.25.
    if (smallest >= largest) return 0;
    return (GetTrackbarPos(window, item) - smallest) / (largest - smallest);
}

void SetTrackbarFraction(HWND window, int item, double fraction) {
    const auto smallest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMIN));
    const auto largest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMAX));
    // Rounds to the nearest step: 0.26 of a range from 0 to 10 gives 3.
    const double position = smallest + std::trunc((largest - smallest) * fraction + 0.5);
    // Fractions beyond 0 and 1 end at the ends of the range. The order of the arguments matters: a
    // NaN fails both comparisons and ends at smallest.
    SetTrackbarPos(window, item, static_cast<int>(std::max(smallest, std::min(position, largest))));
}

}  // namespace qm
