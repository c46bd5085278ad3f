// Filling and reading list boxes. Lines count from 0.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/window.h"

namespace qm {

int CountLines(HWND window, int list);
void AddLine(HWND window, int list, const std::string& text);
void RemoveLine(HWND window, int list, int line);
void ClearLines(HWND window, int list);
std::string GetLineText(HWND window, int list, int line);

// The first selected line from `position` on. With `onlyThere` only that line is looked at.
std::optional<int> FindNextSelectedListItem(HWND window, int list, int position,
                                            bool onlyThere = false);
// The first one where several can be selected.
std::optional<int> SelectedLine(HWND window, int list);
std::vector<int> SelectedLines(HWND window, int list);
bool IsLineSelected(HWND window, int list, int line);
// Only this line.
void SelectLine(HWND window, int list, int line);
// These are for lists in which several can be selected.
void AddToSelection(HWND window, int list, int line);
void RemoveFromSelection(HWND window, int list, int line);
void SelectAllLines(HWND window, int list);
void SelectNoLine(HWND window, int list);

// The first line in sight.
int GetTopLine(HWND window, int list);
void ScrollToLine(HWND window, int list, int line);
// The line below a point of the list.
std::optional<int> LineAt(HWND window, int list, POINT point);

}  // namespace qm
