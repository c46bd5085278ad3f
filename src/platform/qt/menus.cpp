// Pop-up menus and accelerator tables.
#include "platform/menu.h"
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Keeps pop-up menus and accelerator tables as plain records behind handles and turns a menu into
// Qt objects only to show it. The calls that build or change a menu edit the records, which
// FindItem reaches by position in one menu or by command through its submenus. Outside tests,
// TrackPopupMenu has Fill copy the records into a fresh QMenu and then returns the chosen command
// or posts it to the owner. TranslateAccelerator compares a key message with a table and sends the
// command at once.
struct MenuItem {
    unsigned flags = 0;
    int command = 0;
    std::string text;
    HMENU submenu;
    HBITMAP bitmap;
};
struct Menu {
    std::vector<MenuItem> items;
};

Slots<HMENU, Menu>& Menus() {
    // The store is allocated once and never deleted, so handles can still be looked up while other
    // static objects are being destroyed at exit.
    static auto& menus = *new Slots<HMENU, Menu>;
    return menus;
}
Slots<HACCEL, std::vector<ACCEL>>& Accelerators() {
    static auto& tables = *new Slots<HACCEL, std::vector<ACCEL>>;
    return tables;
}

// By command also in the submenus.
MenuItem* FindItem(HMENU handle, int item, unsigned flags) {
    Menu* const menu = Menus().Find(handle);
    if (!menu) return nullptr;
    if (flags & MF_BYPOSITION) {
        const auto index = static_cast<size_t>(item);
        // The pointer reaches into the vector, so a later AppendMenu to the same menu may leave it
        // dangling. Use it at once and don't keep it.
        return item >= 0 && index < menu->items.size() ? &menu->items[index] : nullptr;
    }
    for (MenuItem& known : menu->items) {
        if (known.submenu) {
            // Depth first, and the first match wins. An item that opens a submenu is never matched
            // itself; by command only what lies inside it can be found.
            if (MenuItem* found = FindItem(known.submenu, item, flags)) return found;
        } else if (known.command == item && !(known.flags & MF_SEPARATOR)) {
            return &known;
        }
    }
    return nullptr;
}

// Answers the flags before, of which `mask` is replaced.
int ChangeFlags(HMENU menu, int item, unsigned flags, unsigned mask) {
    // `flags` does two jobs: MF_BYPOSITION in it selects the lookup, and its bits under `mask` are
    // the new values.
    MenuItem* const found = FindItem(menu, item, flags);
    if (!found) return -1;
    const unsigned old = found->flags;
    // With MF_CHECKED as the mask and 0 as the new flags, an item that was grayed and checked
    // stays grayed, and the caller gets MF_CHECKED back. The -1 for a missing item stays distinct
    // from 0, which means "was not checked".
    found->flags = (old & ~mask) | (flags & mask);
    return static_cast<int>(old & mask);
}

// "&" is a letter like any other: no menu has underlined keys.
QString LabelOf(const MenuItem& item) { return ToQt(item.text).replace('&', "&&"); }

void Fill(QMenu& target, HMENU handle) {
    const Menu* const menu = Menus().Find(handle);
    if (!menu) return;
    for (const MenuItem& item : menu->items) {
        if (item.flags & MF_SEPARATOR) {
            target.addSeparator();
            continue;
        }
        QAction* action = nullptr;
        if (item.submenu) {
            QMenu* const submenu = target.addMenu(LabelOf(item));
            Fill(*submenu, item.submenu);
            action = submenu->menuAction();
        } else {
            action = target.addAction(LabelOf(item));
            // Only items without a submenu carry a command. Other actions have no data, which
            // TrackPopupMenu reads as 0.
            action->setData(item.command);
        }
        if (item.flags & MF_CHECKED) {
            // A QAction shows a check mark only if it is checkable.
            action->setCheckable(true);
            action->setChecked(true);
        }
        action->setEnabled(!(item.flags & MF_GRAYED));
        if (item.bitmap) {
            action->setIcon(QIcon(PixmapOf(item.bitmap, ScaleOf(&target))));
            // Overrides the application-wide or platform setting that may hide icons in menus.
            action->setIconVisibleInMenu(true);
        }
    }
}

}  // namespace

std::string test::ShownMenuText(HMENU menu, int position) {
    QMenu shown;
    // Each stored item yields exactly one action, separators included, so positions here agree
    // with those of MF_BYPOSITION.
    Fill(shown, menu);
    return FromQt(shown.actions().value(position)->iconText());  // without underlined keys
}

int LiveMenus() { return Menus().Count() + Accelerators().Count(); }

HMENU CreatePopupMenu() { return Menus().Add(std::make_shared<Menu>()); }

bool DestroyMenu(HMENU handle) {
    // The shared pointer keeps the items readable after the handle is gone. Removing the handle
    // before walking the items also ends the recursion if a submenu is reached twice: the second
    // call finds nothing to remove.
    const std::shared_ptr<Menu> menu = Menus().Share(handle);
    if (!Menus().Remove(handle)) return false;
    for (const MenuItem& item : menu->items) DestroyMenu(item.submenu);
    return true;
}

bool AppendMenu(HMENU handle, unsigned flags, int command, std::string_view text) {
    Menu* const menu = Menus().Find(handle);
    if (menu) menu->items.push_back({flags, command, std::string(text), nullptr, nullptr});
    return menu != nullptr;
}

bool AppendMenu(HMENU handle, HMENU submenu, std::string_view text, unsigned flags) {
    Menu* const menu = Menus().Find(handle);
    // The submenu must exist before it is appended. From then on it goes with its parent, since
    // DestroyMenu follows the submenu handles.
    if (!menu || !Menus().Find(submenu)) return false;
    menu->items.push_back({flags, 0, std::string(text), submenu, nullptr});
    return true;
}

int CheckMenuItem(HMENU menu, int item, unsigned flags) {
    return ChangeFlags(menu, item, flags, MF_CHECKED);
}

bool CheckMenuRadioItem(HMENU menu, int first, int last, int checked, unsigned flags) {
    // Both ends count. With first 10, last 12 and checked 11, items 10 and 12 lose their mark and
    // 11 gets it.
    for (int item = first; item <= last; ++item) {
        CheckMenuItem(menu, item, (flags & MF_BYPOSITION) | (item == checked ? MF_CHECKED : 0U));
    }
    return FindItem(menu, checked, flags) != nullptr;
}

bool SetMenuItemBitmap(HMENU menu, int item, unsigned flags, HBITMAP bitmap) {
    MenuItem* const found = FindItem(menu, item, flags);
    // Only the handle is stored. Fill reads the bitmap when the menu is shown, and DestroyMenu
    // doesn't delete it, so the caller keeps it alive until then and disposes of it.
    if (found) found->bitmap = bitmap;
    return found != nullptr;
}

std::string GetMenuString(HMENU menu, int item, unsigned flags) {
    const MenuItem* const found = FindItem(menu, item, flags);
    return found ? found->text : std::string();
}

int TrackPopupMenu(HMENU handle, unsigned flags, int screenX, int screenY, HWND owner) {
    if (!Menus().Find(handle) || !StartWindows()) return 0;
    const Delivery delivery;
    int command = 0;
    TestState& test = Test();
    if (test.active) {
        // A test queues the commands to choose. Each call uses up one, even if the item is missing
        // or grayed, and an empty queue acts like a menu closed without a choice.
        if (!test.menus.empty()) {
            const MenuItem* item = FindItem(handle, test.menus.front(), MF_BYCOMMAND);
            test.menus.erase(test.menus.begin());
            if (item && !(item->flags & MF_GRAYED)) command = item->command;
        }
    } else {
        QMenu menu(WidgetOf(GetTopWindow(owner)));
        Fill(menu, handle);
        QPoint place = FromDevice({screenX, screenY});
        // The menu has not been laid out yet, so its height comes from the size hint. Both values
        // are in Qt units: a place at y 500 and a hint of 120 put the top at 380.
        if (flags & TPM_BOTTOMALIGN) place.ry() -= menu.sizeHint().height();
        // Runs a nested event loop until the menu closes and gives null if nothing was chosen.
        const QAction* chosen = menu.exec(place);
        if (chosen) command = chosen->data().toInt();
        ReleaseButtons();
    }
    if (flags & TPM_RETURNCMD) return command;
    // Posted, not sent, so the owner handles it after this call has returned. The high word is 0
    // here and 1 for accelerators.
    if (command) PostMessage(owner, WM_COMMAND, MAKELONG(command, 0));
    return command != 0;
}

HACCEL CreateAcceleratorTable(std::span<const ACCEL> keys) {
    return Accelerators().Add(std::make_shared<std::vector<ACCEL>>(keys.begin(), keys.end()));
}

bool TranslateAccelerator(HWND window, HACCEL handle, const MSG& message) {
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    const std::shared_ptr<std::vector<ACCEL>> table = Accelerators().Share(handle);
    if (!table || !IsWindow(window)) return false;
    const unsigned held = (message.keys & MK_SHIFT ? FSHIFT : 0U) |
                          (message.keys & MK_CONTROL ? FCONTROL : 0U) |
                          (message.keys & MK_ALT ? FALT : 0U);
    for (const ACCEL& key : *table) {
        // The modifiers must match exactly: with Shift and Control held, an entry that has only
        // FCONTROL is passed over.
        if (key.key != message.wParam || (key.fVirt & (FSHIFT | FCONTROL | FALT)) != held) continue;
        // A repeated key is reported as handled although no command is sent, so the caller doesn't
        // treat it as ordinary input.
        if (message.lParam & kRepeatedKey && !(key.fVirt & FREPEAT)) return true;
        SendMessage(window, WM_COMMAND, MAKELONG(key.cmd, 1));
        return true;
    }
    return false;
}

}  // namespace qm
