// Push buttons that open a menu and remember what was chosen. The state belongs to the button's
// window and goes with it.
#pragma once

#include <string>
#include <string_view>

#include "platform/menu.h"

namespace qm {

void CreateMenuButton(HWND window, int item);
void DestroyMenuButton(HWND window, int item);

// Null for a button without menu; the caller fills it.
HMENU GetMenuButtonMenu(HWND window, int item);
std::string GetMenuButtonTitle(HWND window, int item);
void SetMenuButtonTitle(HWND window, int item, std::string_view title);
// The command chosen last; 0: none yet.
int GetMenuButtonSelection(HWND window, int item);
void SetMenuButtonSelection(HWND window, int item, int command);

// Opens the menu at the button's top right corner. False when nothing was chosen.
bool TrackMenuButton(HWND window, int item);

// Of the entry at a position counted from 1.
std::string GetMenuItemText(HMENU menu, int position);

}  // namespace qm
