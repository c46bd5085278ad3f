// The bar between two panes that lie one above the other. A person drags it to give one of them
// more room.
#pragma once

#include <functional>

#include "windows/kit/panes/pane_control.h"

namespace qm {

class SplitterBar : public PaneControl {
 public:
    // `dragged` gets the bar's upper edge in the window, again and again.
    SplitterBar(HWND parent, int item, std::function<void(int top)> dragged);

 protected:
    bool OnSetCursor(POINT point) override;
    bool OnLButtonDown(POINT point, bool isDoubleClick) override;
    void DrawContent(HDC dc) override;

 private:
    std::function<void(int top)> m_dragged;
};

}  // namespace qm
