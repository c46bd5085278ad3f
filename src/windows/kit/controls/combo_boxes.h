// Filling and reading combo boxes. Positions count from 1, and 0 means "none", except where a
// comment says otherwise.
#pragma once

#include <string>
#include <string_view>

#include "platform/window.h"

namespace qm {

// Part of an entry's data: the entry is drawn grey and can't be chosen (owner-drawn boxes). The
// other bits belong to the box's owner or to `windows/kit/controls/icon_items.h`.
inline constexpr uint32_t kComboGreyedBit = 0x10000;

void ComboAddString(HWND window, int combo, std::string_view text);
void ComboAddItem(HWND window, int combo, std::string_view text, uint32_t data);
// Before the entry at this position counted from 0; -1 appends. Answers the place, or -1.
int ComboInsertString(HWND window, int combo, int place, std::string_view text);
// Texts `first` to `last` of the string table; missing ones are left out.
void AddStringResourcesToCombo(HWND window, int combo, int first, int last);
// -1 when there is no such text.
int InsertStringResourceInCombo(HWND window, int combo, int place, int stringId);

uint32_t ComboGetItemData(HWND window, int combo, int position);
void ComboSetItemData(HWND window, int combo, int position, uint32_t data);
std::string ComboGetItemText(HWND window, int combo, int position);
int ComboGetCount(HWND window, int combo);
bool IsComboOpen(HWND window, int combo);  // its list is shown
void ComboReset(HWND window, int combo);

int ComboGetSelection(HWND window, int combo);
std::string ComboGetSelectedText(HWND window, int combo);
uint32_t ComboGetSelectedData(HWND window, int combo);
// A position below 1 changes nothing.
void ComboSelect(HWND window, int combo, int position);
// The first entry with exactly this text.
int ComboFindText(HWND window, int combo, std::string_view text);
// False, and the selection unchanged, when there is no such entry.
bool ComboSelectByText(HWND window, int combo, std::string_view text);
// Compares all bits, so that a greyed entry isn't found by its plain value.
bool ComboSelectByItemData(HWND window, int combo, uint32_t data);
// Greys the entry with this data or makes it available again.
bool ComboEnableItemByData(HWND window, int combo, uint32_t data, bool enable);

// Makes the opened list as wide as its longest entry.
void FitComboDroppedWidth(HWND window, int combo);

}  // namespace qm
