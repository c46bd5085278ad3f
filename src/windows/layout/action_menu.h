// A menu whose entries bring what they do with them.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "windows/kit/controls/popup_menu.h"

namespace qm {

class ActionMenu {
 public:
    // `text` is the number of a text.
    void Add(int text, std::function<void()> action) { Add(text, true, std::move(action)); }
    void Add(int text, bool isEnabled, std::function<void()> action) {
        m_actions.push_back(std::move(action));
        m_menu.Add(static_cast<int>(m_actions.size()), text, {.isEnabled = isEnabled});
    }
    void AddLine() { m_menu.AddLine(); }
    // Returns when the chosen action is done.
    void Run(HWND owner, POINT screenPoint) const {
        const int chosen = m_menu.Choose(owner, screenPoint);
        if (chosen > 0) m_actions[chosen - 1]();
    }

 private:
    PopupMenu m_menu;
    std::vector<std::function<void()>> m_actions;
};

}  // namespace qm
