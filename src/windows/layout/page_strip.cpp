/*
 * Shows page numbers as a scrolling row of tabs and turns clicks into a change of page or a scroll
 * step. No positions are kept: LayOut works them out from the pane's width, the page count and the
 * scroll offset, and drawing and hit testing both use it, so they agree on what is where. Points
 * arrive in the parent window's coordinates.
 */
#include "windows/layout/page_strip.h"

#include <algorithm>
#include <string>

#include "engine/base/geometry/rects.h"
#include "platform/controls.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/panes/pane_drawing.h"

namespace qm {
namespace {

constexpr int kTabWidth = 30, kArrowWidth = 16;  // units
constexpr int kFontPoints = 8;
constexpr int kStepInterval = 125;  // ms

}  // namespace

PageStrip::Layout PageStrip::LayOut() const {
    const RECT rect = GetContentRect();
    Layout layout{.tabWidth = UnitsToPixels(Item(), kTabWidth),
                  .arrowWidth = UnitsToPixels(Item(), kArrowWidth)};
    const int pages = m_open.layout.pageCount;
    // Room for both arrows is set aside even when neither is shown, and a narrow pane still gets
    // one tab. With 400 pixels, arrows of 32 and tabs of 60, 336 / 60 gives 5 tabs.
    const int room = std::max(1, (GetRectWidth(rect) - 2 * layout.arrowWidth) / layout.tabWidth);
    // With 5 tabs and an offset of 7, 12 pages show 8 to 12; once only 9 are left, the offset
    // counts as 4 and the strip shows 5 to 9. `m_firstOffset` itself isn't corrected here.
    layout.count = std::min(room, pages);
    // After pages were deleted the strip is filled from its end.
    layout.first = std::clamp(m_firstOffset, 0, pages - layout.count) + 1;
    return layout;
}

// Neighbours share a line.
RECT PageStrip::TabRect(const Layout& layout, int page) const {
    const RECT rect = GetContentRect();
    const int left =
        rect.left + layout.arrowWidth + (page - layout.first) * (layout.tabWidth - Scale());
    return {left, rect.top, left + layout.tabWidth, rect.bottom};
}

RECT PageStrip::ArrowRect(const Layout& layout, bool isBack) const {
    const RECT rect = GetContentRect();
    // The place one past the last tab, moved by the shared line, is that tab's right edge, so the
    // arrow follows it directly.
    const int left =
        isBack ? rect.left : TabRect(layout, layout.first + layout.count).left + Scale();
    return {left, rect.top, left + layout.arrowWidth, rect.bottom};
}

void PageStrip::DrawContent(HDC dc) {
    const Layout layout = LayOut();
    const ScaledFont font(dc, kFontPoints);
    SetBkMode(dc, TRANSPARENT);
    const auto write = [&](RECT rect, const std::string& text, COLORREF color) {
        SetTextColor(dc, color);
        DrawText(dc, text, &rect, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    };
    for (int page = layout.first; page < layout.first + layout.count; ++page) {
        const RECT tab = TabRect(layout, page);
        const bool isLit = page == m_open.layout.currentPage || page == m_marked;
        FillRect(dc, tab, GetSysColorBrush(isLit ? COLOR_HIGHLIGHT : COLOR_WINDOW));
        FrameRect(dc, tab, GetSysColorBrush(COLOR_BTNSHADOW));
        write(tab, std::to_string(page),
              GetSysColor(isLit ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    }
    const COLORREF ink = GetSysColor(COLOR_BTNTEXT);
    // The arrows appear under the same conditions as in HitTestTab; change both together.
    if (layout.first > 1) write(ArrowRect(layout, true), "\u25C2", ink);
    if (layout.first + layout.count <= m_open.layout.pageCount)
        write(ArrowRect(layout, false), "\u25B8", ink);
}

int PageStrip::HitTestTab(POINT point) const {
    MapWindowPoints(GetParentWindow(), Item(), &point, 1);
    const Layout layout = LayOut();
    if (layout.first > 1 && IsPointInRect(point, ArrowRect(layout, true))) return kBack;
    if (layout.first + layout.count <= m_open.layout.pageCount &&
        IsPointInRect(point, ArrowRect(layout, false)))
        return kOn;
    for (int page = layout.first; page < layout.first + layout.count; ++page) {
        // The current page's tab counts as nothing, so it can be neither clicked nor marked. On a
        // line shared by two other tabs the lower page wins.
        if (page != m_open.layout.currentPage && IsPointInRect(point, TabRect(layout, page)))
            return page;
    }
    return kNothing;
}

int PageStrip::MarkPageAt(POINT point) {
    // The arrows are negative parts and become 0 here, so a drag over them marks no page.
    const int page = std::max(HitTestTab(point), 0);
    if (page != m_marked) {
        m_marked = page;
        Redraw();
    }
    return page;
}

bool PageStrip::OnLButtonDown(POINT point, bool) {
    const int part = HitTestTab(point);
    if (part == kBack || part == kOn) {
        RepeatWhileHeld(kStepInterval, [&] {
            POINT now = GetCursorPos();
            ScreenToClient(GetParentWindow(), &now);
            // Tested anew at each step: scrolling pauses while the mouse is off the arrow, and
            // stops at the end, where the arrow is no longer hit.
            if (HitTestTab(now) == part) Scroll(part);
        });
    }
    if (part > 0) m_open.GoToPage(part);
    return part != kNothing;
}

void PageStrip::Scroll(int arrow) {
    // Starts from the page really shown, not from the stored offset. If that is 7 but was limited
    // to 4, a step back gives 3 and is seen at once.
    m_firstOffset = LayOut().first - 1 + (arrow == kOn ? 1 : -1);
    Redraw();
}

}  // namespace qm
