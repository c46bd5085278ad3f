/*
 * Wraps the list box messages that go to an item of a dialog, so that callers deal in line
 * numbers, strings and optionals. Most functions send a single message through `Ask` or `Select`.
 * Windows has separate selection messages for lists with one and with several selected lines, and
 * `SelectLine` chooses between them by the style of the list. Nothing is stored here: each call
 * asks the control anew.
 */
#include "windows/kit/controls/list_boxes.h"

#include <algorithm>

#include "platform/controls.h"
#include "platform/dialog.h"

namespace qm {
namespace {

// As the line of `LB_SETSEL`, -1 means all lines at once.
constexpr intptr_t kAllLines = -1;

int Ask(HWND window, int list, unsigned message, int line = 0) {
    return static_cast<int>(
        SendDlgItemMessage(window, list, message, static_cast<uintptr_t>(line)));
}

bool MayHaveSeveral(HWND window, int list) {
    return GetWindowLongPtr(GetDlgItem(window, list), GWL_STYLE) & LBS_MULTIPLESEL;
}

void Select(HWND window, int list, bool isSelected, intptr_t line) {
    SendDlgItemMessage(window, list, LB_SETSEL, isSelected, line);
}

}  // namespace

int CountLines(HWND window, int list) { return Ask(window, list, LB_GETCOUNT); }

void AddLine(HWND window, int list, const std::string& text) {
    SendDlgItemMessage(window, list, LB_ADDSTRING, 0, text.c_str());
}

// The lines after it move up by one, so whoever removes several should go from the last to the
// first.
void RemoveLine(HWND window, int list, int line) { Ask(window, list, LB_DELETESTRING, line); }

void ClearLines(HWND window, int list) { Ask(window, list, LB_RESETCONTENT); }

std::string GetLineText(HWND window, int list, int line) {
    std::string text;
    SendDlgItemMessage(window, list, LB_GETTEXT, static_cast<uintptr_t>(line), &text);
    return text;
}

std::vector<int> SelectedLines(HWND window, int list) {
    std::vector<int> lines;
    SendDlgItemMessage(window, list, LB_GETSELITEMS, 0, &lines);
    return lines;
}

std::optional<int> FindNextSelectedListItem(HWND window, int list, int position, bool onlyThere) {
    const int count = CountLines(window, list);
    const int end = onlyThere ? std::min(count, position + 1) : count;
    for (int line = std::max(0, position); line < end; ++line) {
        if (IsLineSelected(window, list, line)) return line;
    }
    return std::nullopt;
}

std::optional<int> SelectedLine(HWND window, int list) {
    return FindNextSelectedListItem(window, list, 0);
}

bool IsLineSelected(HWND window, int list, int line) {
    // The answer is negative for a line that doesn't exist, which counts as not selected.
    return Ask(window, list, LB_GETSEL, line) > 0;
}

void SelectLine(HWND window, int list, int line) {
    // `LB_SETCURSEL` works only in lists with a single selection, `LB_SETSEL` only in those with
    // several. There the old selection has to be cleared first, since `LB_SETSEL` leaves the other
    // lines alone.
    if (!MayHaveSeveral(window, list))
        return static_cast<void>(Ask(window, list, LB_SETCURSEL, line));
    SelectNoLine(window, list);
    AddToSelection(window, list, line);
}

void AddToSelection(HWND window, int list, int line) { Select(window, list, true, line); }
void RemoveFromSelection(HWND window, int list, int line) { Select(window, list, false, line); }
void SelectAllLines(HWND window, int list) { Select(window, list, true, kAllLines); }
void SelectNoLine(HWND window, int list) { Select(window, list, false, kAllLines); }

int GetTopLine(HWND window, int list) { return Ask(window, list, LB_GETTOPINDEX); }

void ScrollToLine(HWND window, int list, int line) { Ask(window, list, LB_SETTOPINDEX, line); }

std::optional<int> LineAt(HWND window, int list, POINT point) {
    const int count = CountLines(window, list);
    for (int line = 0; line < count; ++line) {
        RECT place;
        SendDlgItemMessage(window, list, LB_GETITEMRECT, static_cast<uintptr_t>(line), &place);
        // Only the height counts, so a point beside the text still hits. The bottom edge belongs
        // to the next line: with lines at 0-16 and 16-32, a y of 16 finds the second. Below the
        // last line there is no hit.
        if (point.y >= place.top && point.y < place.bottom) return line;
    }
    return std::nullopt;
}

}  // namespace qm
