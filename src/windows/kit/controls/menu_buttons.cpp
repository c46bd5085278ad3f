/*
 * Keeps a popup menu, a title and the last chosen command for each button, in a map keyed by the
 * button's window handle. `CreateMenuButton` makes the entry with an empty menu, the getters and
 * setters look it up, and `TrackMenuButton` shows the menu and stores the choice. For a button
 * without an entry the getters give empty values and the setters do nothing.
 */
#include "windows/kit/controls/menu_buttons.h"

#include <map>

#include "platform/dialog.h"

namespace qm {
namespace {

struct MenuButton {
    HMENU menu;
    std::string title;
    int selection = 0;
};

std::map<HWND, MenuButton> gMenuButtons;

// The map owns the menus, so a menu and its entry go together. Handles that callers got from
// `GetMenuButtonMenu` are dead after this, and so is the iterator.
void RemoveButton(std::map<HWND, MenuButton>::iterator button) {
    DestroyMenu(button->second.menu);
    gMenuButtons.erase(button);
}

MenuButton* FindButton(HWND window, int item) {
    const auto found = gMenuButtons.find(GetDlgItem(window, item));
    return found == gMenuButtons.end() ? nullptr : &found->second;
}

}  // namespace

void CreateMenuButton(HWND window, int item) {
    // Buttons whose windows are gone are cleared out here, at the next creation. `next` is taken
    // first because `RemoveButton` invalidates the current iterator.
    for (auto button = gMenuButtons.begin(); button != gMenuButtons.end();) {
        const auto next = std::next(button);
        if (!IsWindow(button->first)) RemoveButton(button);
        button = next;
    }
    const HWND control = GetDlgItem(window, item);
    if (!control) return;
    // A second call for the same button starts afresh; without this the old menu would be
    // overwritten and leak.
    DestroyMenuButton(window, item);
    gMenuButtons[control] = {CreatePopupMenu(), {}, 0};
}

void DestroyMenuButton(HWND window, int item) {
    const auto found = gMenuButtons.find(GetDlgItem(window, item));
    if (found != gMenuButtons.end()) RemoveButton(found);
}

HMENU GetMenuButtonMenu(HWND window, int item) {
    const MenuButton* button = FindButton(window, item);
    return button ? button->menu : HMENU();
}

std::string GetMenuButtonTitle(HWND window, int item) {
    const MenuButton* button = FindButton(window, item);
    return button ? button->title : std::string();
}

void SetMenuButtonTitle(HWND window, int item, std::string_view title) {
    if (MenuButton* button = FindButton(window, item)) button->title = title;
}

int GetMenuButtonSelection(HWND window, int item) {
    const MenuButton* button = FindButton(window, item);
    return button ? button->selection : 0;
}

void SetMenuButtonSelection(HWND window, int item, int command) {
    if (MenuButton* button = FindButton(window, item)) button->selection = command;
}

bool TrackMenuButton(HWND window, int item) {
    RECT rect;
    if (!FindButton(window, item) || !GetWindowRect(GetDlgItem(window, item), &rect)) return false;
    // The chosen command is returned and not sent to the window as a message. 0 means that the
    // menu was closed without a choice, so no entry should use 0 as its command.
    const int command = TrackPopupMenu(GetMenuButtonMenu(window, item),
                                       TPM_RETURNCMD | TPM_NONOTIFY, rect.right, rect.top, window);
    // The window may have gone while the menu was open.
    MenuButton* button = FindButton(window, item);
    if (command == 0 || !button) return false;
    button->selection = command;
    return true;
}

std::string GetMenuItemText(HMENU menu, int position) {
    // Windows counts positions from 0, so position 1 asks for index 0.
    return GetMenuString(menu, position - 1, MF_BYPOSITION);
}

}  // namespace qm
