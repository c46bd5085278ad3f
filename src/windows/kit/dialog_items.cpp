#include "windows/kit/dialog_items.h"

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
    UpdateWindow(GetDlgItem(window, item));
    return written;
}

}  // namespace

void EnableItem(HWND window, int item, bool enable) {
    EnableWindow(GetDlgItem(window, item), enable);
}

bool IsItemChecked(HWND window, int item) {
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
    if (GetWindowText(control) == text) return true;
    const bool written = SetWindowText(control, text);
    UpdateWindow(control);
    return written;
}

bool SetItemIntIfChanged(HWND window, int item, int value) {
    bool isNumber = false;
    if (GetDlgItemInt(window, item, &isNumber) == value && isNumber) return true;
    return SetItemIntNow(window, item, value);
}

bool UpdateItemInt(HWND window, int item, int value, bool force) {
    bool isNumber = false;
    const int shown = GetDlgItemInt(window, item, &isNumber);
    return (force || (isNumber && shown != value)) && SetItemIntNow(window, item, value);
}

bool SetItemFloatIfChanged(HWND window, int item, float value, int decimals) {
    const std::string text = GetDlgItemText(window, item);
    const TypedNumber shown = ReadNumberField(window, item);
    const auto threshold = static_cast<float>(std::pow(10.0, -decimals));
    if (!shown.isEmpty && !shown.isInvalid &&
        std::abs(static_cast<float>(shown.value) - value) < threshold) {
        return false;
    }
    return SetItemFloat(window, item, value, decimals);
}

TypedNumber ReadNumberField(HWND window, int item, double fallback) {
    const std::string text = GetDlgItemText(window, item);
    TypedNumber number{fallback, false, text.empty()};
    if (text.empty()) return number;
    const auto isSign = [](char c) { return c == '+' || c == '-'; };
    const size_t digits = isSign(text[0]) ? 1 : 0;
    number.isInvalid = digits == text.size() ||
                       text.find_first_not_of("0123456789.,", digits) != std::string::npos;
    if (!number.isInvalid) number.value = ParseTypedDecimal(text);
    return number;
}

void FocusItemAndSelect(HWND window, int item, int start, int end) {
    const HWND control = GetDlgItem(window, item);
    SetFocus(control);
    SendMessage(control, EM_SETSEL, static_cast<uintptr_t>(start), end);
}

void SetButtonImageIfChanged(HWND window, int item, HBITMAP bitmap) {
    const HWND button = GetDlgItem(window, item);
    if (SendMessage(button, BM_GETIMAGE, IMAGE_BITMAP) == bitmap.Param()) return;
    SendMessage(button, BM_SETIMAGE, IMAGE_BITMAP, bitmap.Param());
}

void ShowSwitch(HWND window, int item, bool isOn, HBITMAP on, HBITMAP off) {
    SetButtonImageIfChanged(window, item, isOn ? on : off);
    SendDlgItemMessage(window, item, BM_SETSTATE, isOn);
}

int GetTrackbarPos(HWND window, int item) {
    return static_cast<int>(SendDlgItemMessage(window, item, TBM_GETPOS));
}

void SetTrackbarPos(HWND window, int item, int position) {
    SendDlgItemMessage(window, item, TBM_SETPOS, true, position);
}

void SetTrackbarRange(HWND window, int item, int smallest, int largest) {
    SendDlgItemMessage(window, item, TBM_SETRANGEMIN, false, smallest);
    SendDlgItemMessage(window, item, TBM_SETRANGEMAX, false, largest);
}

double GetTrackbarFraction(HWND window, int item) {
    const auto smallest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMIN));
    const auto largest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMAX));
    if (smallest >= largest) return 0;
    return (GetTrackbarPos(window, item) - smallest) / (largest - smallest);
}

void SetTrackbarFraction(HWND window, int item, double fraction) {
    const auto smallest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMIN));
    const auto largest = static_cast<double>(SendDlgItemMessage(window, item, TBM_GETRANGEMAX));
    const double position = smallest + std::trunc((largest - smallest) * fraction + 0.5);
    SetTrackbarPos(window, item, static_cast<int>(std::max(smallest, std::min(position, largest))));
}

std::optional<int> FindNextSelectedListItem(HWND window, int list, int position, bool onlyThere) {
    const HWND box = GetDlgItem(window, list);
    const auto count = static_cast<int>(SendMessage(box, LB_GETCOUNT));
    const int end = onlyThere ? std::min(count, position + 1) : count;
    for (int i = std::max(0, position); i < end; ++i) {
        if (SendMessage(box, LB_GETSEL, static_cast<uintptr_t>(i)) > 0) return i;
    }
    return std::nullopt;
}

}  // namespace qm
