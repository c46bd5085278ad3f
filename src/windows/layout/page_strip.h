// The row of numbered tabs above the page, one for each page. Arrows scroll it when there are more
// pages than fit.
#pragma once

#include "windows/kit/panes/pane_control.h"
#include "windows/layout/open_layout.h"

namespace qm {

class PageStrip : public PaneControl {
 public:
    PageStrip(HWND window, int item, OpenLayout& open) : PaneControl(window, item), m_open(open) {}

    // Marks the tab of another page under a drag and answers its page; 0: none is there.
    int MarkPageAt(POINT point);
    bool OnLButtonDown(POINT point, bool isDoubleClick) override;
    // A second click soon after the first one goes on to the next page.
    bool IsDoubleClick(POINT, bool) const override { return false; }

 protected:
    void DrawContent(HDC dc) override;

 private:
    enum Part { kNothing = 0, kBack = -1, kOn = -2 };  // else the number of a page
    struct Layout {
        int first = 1;  // page
        int count = 0;  // of tabs that are shown
        int tabWidth = 0;
        int arrowWidth = 0;
    };
    Layout LayOut() const;
    RECT TabRect(const Layout& layout, int page) const;
    RECT ArrowRect(const Layout& layout, bool isBack) const;
    int HitTestTab(POINT point) const;
    void Scroll(int arrow);

    OpenLayout& m_open;
    int m_firstOffset = 0;  // pages scrolled away
    int m_marked = 0;
};

}  // namespace qm
