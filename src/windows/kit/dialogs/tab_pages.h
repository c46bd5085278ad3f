// The pages behind the tabs of a dialog. Each is a dialog of its own, opened as a page
// (`DialogPanelBase::OpenAsPage`).
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/window.h"

namespace qm {

// The tabs of a dialog, counted from 0. Adding and selecting them changes no page.
int CountTabs(HWND window, int tabs);
void AddTab(HWND window, int tabs, std::string_view text);
void RemoveTab(HWND window, int tabs, int tab);
int SelectedTab(HWND window, int tabs);
void SelectTab(HWND window, int tabs, int tab);
// As many tabs as this, named by their numbers from 1 on, behind `name`.
void SetNumberedTabs(HWND window, int tabs, int count, const std::string& name = {});
int GetTabsWidth(HWND window, int tabs);  // what all of their names need
// The room for a page, where all of the tabs takes this place.
RECT GetPagePlace(HWND window, int tabs, RECT place);

class TabPages {
 public:
    // The tabs become as large as the largest page, and the dialog with them. Call it once all
    // pages are open.
    void Attach(HWND window, int tabs, std::vector<HWND> pages);
    // Counted from 0.
    void Select(size_t page);
    size_t Current() const;
    // For `OnTabChosen`.
    void ShowCurrent() { Select(Current()); }

 private:
    HWND m_window;
    int m_tabs = 0;
    std::vector<HWND> m_pages;
};

}  // namespace qm
