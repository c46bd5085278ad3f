/*
 * Wraps the messages of combo boxes, addressed by dialog and control id. Most functions take
 * positions from 1 and subtract 1 for the message, so that an answer of -1 for no selection
 * becomes 0. Searches go through FindEntry, which asks the box about one entry after another, and
 * the selecting functions pass its result to SelectFound.
 */
#include "windows/kit/controls/combo_boxes.h"

#include <algorithm>
#include <functional>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

// Beside the text: what the list leaves free around it.
constexpr int kDroppedMargin = 20;

// Position of the first entry that fits, or 0.
int FindEntry(HWND window, int combo, const std::function<bool(int position)>& fits) {
    // A count of 0 or -1 skips the loop, so an empty box gives 0.
    const int count = ComboGetCount(window, combo);
    for (int position = 1; position <= count; ++position) {
        if (fits(position)) return position;
    }
    return 0;
}

// An entry that is selected already isn't selected again, but still counts as found.
bool SelectFound(HWND window, int combo, int position) {
    if (position != 0 && position != ComboGetSelection(window, combo)) {
        ComboSelect(window, combo, position);
    }
    return position != 0;
}

}  // namespace

void ComboAddString(HWND window, int combo, std::string_view text) {
    // The copy adds the closing null that a string_view needn't have, and it lives until the
    // message has been handled.
    SendDlgItemMessage(window, combo, CB_ADDSTRING, 0, std::string(text).c_str());
}

void ComboAddItem(HWND window, int combo, std::string_view text, uint32_t data) {
    // The box answers where the entry went, counted from 0. A sorted box may put it anywhere, so
    // the count of entries wouldn't do.
    const intptr_t place =
        SendDlgItemMessage(window, combo, CB_ADDSTRING, 0, std::string(text).c_str());
    ComboSetItemData(window, combo, static_cast<int>(place) + 1, data);
}

int ComboInsertString(HWND window, int combo, int place, std::string_view text) {
    return static_cast<int>(SendDlgItemMessage(
        window, combo, CB_INSERTSTRING, static_cast<uintptr_t>(place), std::string(text).c_str()));
}

// Includes both ends. A missing text leaves no gap: if 11 is missing from 10 to 12, text 12 gets
// the second place, so positions can't be worked out from ids.
void AddStringResourcesToCombo(HWND window, int combo, int first, int last) {
    for (int id = first; id <= last; ++id) {
        const std::string text = LoadString(id);
        if (!text.empty()) ComboAddString(window, combo, text);
    }
}

int InsertStringResourceInCombo(HWND window, int combo, int place, int stringId) {
    const std::string text = LoadString(stringId);
    return text.empty() ? -1 : ComboInsertString(window, combo, place, text);
}

uint32_t ComboGetItemData(HWND window, int combo, int position) {
    return static_cast<uint32_t>(
        SendDlgItemMessage(window, combo, CB_GETITEMDATA, static_cast<uintptr_t>(position - 1)));
}

// Replaces the whole value, the grey bit included; to change some bits, read the old value first.
void ComboSetItemData(HWND window, int combo, int position, uint32_t data) {
    SendDlgItemMessage(window, combo, CB_SETITEMDATA, static_cast<uintptr_t>(position - 1),
                       static_cast<intptr_t>(data));
}

std::string ComboGetItemText(HWND window, int combo, int position) {
    std::string text;
    SendDlgItemMessage(window, combo, CB_GETLBTEXT, static_cast<uintptr_t>(position - 1), &text);
    return text;
}

int ComboGetCount(HWND window, int combo) {
    return static_cast<int>(SendDlgItemMessage(window, combo, CB_GETCOUNT));
}

void ComboReset(HWND window, int combo) { SendDlgItemMessage(window, combo, CB_RESETCONTENT); }

int ComboGetSelection(HWND window, int combo) {
    // Without this an answer of 0 for a missing box would turn into position 1, the first entry.
    if (!GetDlgItem(window, combo)) return 0;
    return static_cast<int>(SendDlgItemMessage(window, combo, CB_GETCURSEL)) + 1;
}

std::string ComboGetSelectedText(HWND window, int combo) {
    return ComboGetItemText(window, combo, ComboGetSelection(window, combo));
}

// With nothing selected this asks for index -1, which is no entry. Check ComboGetSelection first
// where that matters.
uint32_t ComboGetSelectedData(HWND window, int combo) {
    return ComboGetItemData(window, combo, ComboGetSelection(window, combo));
}

void ComboSelect(HWND window, int combo, int position) {
    // Index -1 would clear the selection. Selecting by message sends the dialog no CBN_SELCHANGE,
    // so the caller has to do what should follow.
    if (position < 1) return;
    SendDlgItemMessage(window, combo, CB_SETCURSEL, static_cast<uintptr_t>(position - 1));
}

// Compares here instead of with CB_FINDSTRINGEXACT, which ignores case.
int ComboFindText(HWND window, int combo, std::string_view text) {
    return FindEntry(window, combo, [&](int position) {
        return ComboGetItemText(window, combo, position) == text;
    });
}

bool ComboSelectByText(HWND window, int combo, std::string_view text) {
    return SelectFound(window, combo, ComboFindText(window, combo, text));
}

bool ComboSelectByItemData(HWND window, int combo, uint32_t data) {
    return SelectFound(window, combo, FindEntry(window, combo, [&](int position) {
                           return ComboGetItemData(window, combo, position) == data;
                       }));
}

// Ignores the grey bit on both sides, so an entry is found in either state: 5 finds 0x10005 and,
// when enabling, makes it 5 again. Of several entries with the same data only the first changes.
bool ComboEnableItemByData(HWND window, int combo, uint32_t data, bool enable) {
    const uint32_t plain = data & ~kComboGreyedBit;
    const int position = FindEntry(window, combo, [&](int entry) {
        return (ComboGetItemData(window, combo, entry) & ~kComboGreyedBit) == plain;
    });
    if (position == 0) return false;
    const uint32_t old = ComboGetItemData(window, combo, position);
    ComboSetItemData(window, combo, position,
                     enable ? old & ~kComboGreyedBit : old | kComboGreyedBit);
    // New data alone doesn't repaint the box.
    InvalidateRect(GetDlgItem(window, combo));
    return true;
}

void FitComboDroppedWidth(HWND window, int combo) {
    const HWND box = GetDlgItem(window, combo);
    const HDC dc = CreateCompatibleDC();
    // Texts are measured in the font of the device context, so it needs the box's own. Call this
    // after filling the box, as later entries aren't counted.
    SelectObject(dc, GetWindowFont(box));
    int widest = 0;
    for (int position = 1; position <= ComboGetCount(window, combo); ++position) {
        widest = std::max(widest, GetTextExtent(dc, ComboGetItemText(window, combo, position)).cx);
    }
    DeleteDC(dc);
    SendMessage(box, CB_SETDROPPEDWIDTH,
                static_cast<uintptr_t>(widest + UnitsToPixels(box, kDroppedMargin)));
}

bool IsComboOpen(HWND window, int combo) {
    return SendDlgItemMessage(window, combo, CB_GETDROPPEDSTATE) != 0;
}

}  // namespace qm
