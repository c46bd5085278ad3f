// The pages behind the tabs of a dialog. Each is a dialog of its own, opened as a page
// (`DialogPanelBase::OpenAsPage`).
#pragma once

#include <vector>

#include "platform/window.h"

namespace qm {

class TabPages {
 public:
    // The tabs become as large as the largest page, and the dialog with them. Call it once all
    // pages are open.
    void Attach(HWND window, int tabs, std::vector<HWND> pages);
    // Counted from 0.
    void Select(size_t page);
    size_t Current() const;
    // After TCN_SELCHANGE.
    void ShowCurrent() { Select(Current()); }

 private:
    HWND m_window;
    int m_tabs = 0;
    std::vector<HWND> m_pages;
};

}  // namespace qm
