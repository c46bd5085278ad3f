/*
 * Builds a popup menu entry by entry and shows it at a point or next to a dialog item. The
 * `Choose` functions wait until the menu closes and return the command, or 0 when nothing was
 * chosen or the item has no rectangle. Commands should therefore not be 0.
 */
#include "windows/kit/controls/popup_menu.h"

#include "platform/resources.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kChoose = TPM_RETURNCMD | TPM_RIGHTBUTTON | TPM_NONOTIFY;

}  // namespace

void PopupMenu::Add(int command, const std::string& text, const State& state) {
    std::string shown = text;
    // Windows sets what follows a tab in a column of its own, where shortcut keys stand.
    if (!state.key.empty()) shown += "\t" + std::string(state.key);
    AppendMenu(m_menu,
               (state.isEnabled ? MF_ENABLED : MF_GRAYED) | (state.isChecked ? MF_CHECKED : 0),
               command, shown);
}

void PopupMenu::Add(int command, int text, const State& state) {
    Add(command, LoadString(text), state);
}

void PopupMenu::AddLine() { AppendMenu(m_menu, MF_SEPARATOR); }

void PopupMenu::AddMenu(PopupMenu& menu, int text, bool isEnabled) {
    AppendMenu(m_menu, menu.m_menu, LoadString(text), isEnabled ? MF_ENABLED : MF_GRAYED);
    // Windows destroys a submenu with its parent, so the handle must have one owner. Fill `menu`
    // before this call, as it is empty afterwards.
    menu.m_menu = {};  // goes with this one
}

int PopupMenu::Choose(HWND owner, POINT screenPoint) const {
    return TrackPopupMenu(m_menu, kChoose, screenPoint.x, screenPoint.y, owner);
}

int PopupMenu::ChooseBelow(HWND window, int item) const {
    RECT button;
    if (!GetItemWindowRect(window, item, &button)) return 0;
    return Choose(window, {button.left, button.bottom});
}

int PopupMenu::ChooseAbove(HWND window, int item) const {
    RECT button;
    if (!GetItemWindowRect(window, item, &button)) return 0;
    // The menu's bottom edge lies on the button's top, so it grows upwards.
    return TrackPopupMenu(m_menu, kChoose | TPM_BOTTOMALIGN, button.left, button.top, window);
}

}  // namespace qm
