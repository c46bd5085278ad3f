// A menu that a program builds where it is needed, shows once and forgets.
#pragma once

#include <string>
#include <string_view>

#include "platform/menu.h"

namespace qm {

class PopupMenu {
 public:
    PopupMenu() : m_menu(CreatePopupMenu()) {}
    ~PopupMenu() {
        if (m_menu) DestroyMenu(m_menu);
    }
    PopupMenu(const PopupMenu&) = delete;
    PopupMenu& operator=(const PopupMenu&) = delete;

    struct State {
        bool isEnabled = true;
        bool isChecked = false;
        std::string_view key = {};  // shown behind the text
    };
    void Add(int command, const std::string& text, const State& state);
    void Add(int command, const std::string& text) { Add(command, text, {}); }
    // The text with this number.
    void Add(int command, int text, const State& state);
    void Add(int command, int text) { Add(command, text, {}); }
    void AddLine();
    // Takes the other menu's entries.
    void AddMenu(PopupMenu& menu, int text, bool isEnabled = true);

    // The chosen command; 0: none.
    int Choose(HWND owner, POINT screenPoint) const;
    // Below or above a control of the window, which is its button.
    int ChooseBelow(HWND window, int item) const;
    int ChooseAbove(HWND window, int item) const;

 private:
    HMENU m_menu;
};

}  // namespace qm
