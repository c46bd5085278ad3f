// The rulers beside the page: centimetres or inches of the part that is shown, with a mark where
// the mouse is. Guides are pulled out of them.
#pragma once

#include <functional>
#include <optional>

#include "engine/layout/page_guides.h"
#include "windows/kit/panes/pane_control.h"

namespace qm {

class Ruler : public PaneControl {
 public:
    struct Events {
        std::function<void(bool isHorizontal)> pulled;  // a guide
        std::function<void()> doubleClicked;
        std::function<bool()> hasGuides;  // whether they are shown
    };
    // Higher than wide: a vertical one.
    Ruler(HWND window, int item, Events events);

    // Millimetres of the page at its first and its last pixel.
    void SetRange(double start, double end, LayoutUnit unit);
    // Nothing: no mark.
    void SetMarker(std::optional<double> mm);

    bool OnSetCursor(POINT point) override;
    bool OnLButtonDown(POINT point, bool isDoubleClick) override;

 protected:
    void DrawContent(HDC dc) override;
    std::optional<COLORREF> BackgroundColor() const override { return GetSysColor(COLOR_WINDOW); }

 private:
    bool IsHorizontal() const;
    int ToPixel(double mm) const;

    Events m_events;
    double m_start = 0;
    double m_end = 0;
    LayoutUnit m_unit = LayoutUnit::kCm;
    std::optional<double> m_marker;
};

}  // namespace qm
