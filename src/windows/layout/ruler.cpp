/*
 * Draws a ruler as ticks, labels and a frame, with a movable mark on top of them. SetRange fixes
 * which millimetres lie at the two ends, and ToPixel maps between them in a straight line for
 * DrawContent and SetMarker alike. The mark goes to an overlay, so following the mouse needs no
 * new drawing of the ticks. Mouse presses are passed on through the events, whose three functions
 * are called without a test and therefore have to be set.
 */
#include "windows/layout/ruler.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "engine/base/geometry/rects.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/panes/pane_drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kFontPoints = 6;

// Distances in steps of the ruler: millimetres, or hundredths of an inch.
struct Steps {
    double mm;   // one step
    int number;  // of steps in what the labels count
    int label;   // between labels; wider apart while these have less than `labelRoom` pixels
    int wideLabel;
    int labelRoom;
    int longTick, middleTick, shortTick;
};
// Labels stand 50 or 100 steps apart here, both multiples of the middle tick, so each label has a
// tick beside it. The same holds for inches with 100 and 200.
constexpr Steps kCentimetres{1, 10, 50, 100, 50, 100, 10, 2};
constexpr Steps kInches{0.254, 100, 100, 200, 25, 1000, 100, 10};

}  // namespace

Ruler::Ruler(HWND window, int item, Events events)
    : PaneControl(window, item), m_events(std::move(events)) {}

// Follows the present shape of the item, so the answer can change when it is placed anew. A square
// counts as horizontal.
bool Ruler::IsHorizontal() const {
    const RECT rect = GetRectInParent();
    return GetRectWidth(rect) >= GetRectHeight(rect);
}

void Ruler::SetRange(double start, double end, LayoutUnit unit) {
    if (m_start == start && m_end == end && m_unit == unit) return;
    m_start = start;
    m_end = end;
    m_unit = unit;
    Redraw();
}

// Divides by the length of the range, so callers first make sure that it is not empty. With 0 to
// 200 mm on 400 pixels, 50 mm is at pixel 100.
int Ruler::ToPixel(double mm) const {
    const RECT rect = GetContentRect();
    const int length = IsHorizontal() ? GetRectWidth(rect) : GetRectHeight(rect);
    return static_cast<int>(std::lround((mm - m_start) / (m_end - m_start) * length));
}

void Ruler::DrawContent(HDC dc) {
    if (m_end <= m_start) return;
    const RECT rect = GetContentRect();
    const bool isHorizontal = IsHorizontal();
    const int breadth = isHorizontal ? rect.bottom : rect.right;
    const int length = isHorizontal ? rect.right : rect.bottom;
    const int line = Scale();
    const auto units = [this](int number) { return UnitsToPixels(Item(), number); };
    const Steps& steps = m_unit == LayoutUnit::kInch ? kInches : kCentimetres;
    const double pixelsOfStep = length * steps.mm / (m_end - m_start);
    // At 0.8 pixels per mm and one pixel per unit, 5 cm have 40 pixels, less than the 50 asked
    // for, so labels move to 10 cm apart. Short ticks, 2 mm apart, would have 1.6 pixels and are
    // dropped as well when a line is 1 pixel wide.
    const int label =
        pixelsOfStep * steps.label < units(steps.labelRoom) ? steps.wideLabel : steps.label;
    const bool hasShortTicks = pixelsOfStep * steps.shortTick >= 2 * line;

    const SolidBrush ink(GetSysColor(COLOR_WINDOWTEXT));
    const ScaledFont font(dc, kFontPoints);
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    SetBkMode(dc, TRANSPARENT);
    // The first step after the start, not on it: 12.5 mm gives 13, and 13 gives 14. The loop
    // leaves out steps below 1, so zero and what lies before it stay blank.
    const int first = static_cast<int>(std::floor(m_start / steps.mm)) + 1;
    const int last = static_cast<int>(std::floor(m_end / steps.mm));
    for (int step = std::max(first, 1); step <= last; ++step) {
        // Where the tick begins, counted from the edge away from the page, so a smaller number is
        // a longer tick and 0 means none. The longest kind is tested first, since its steps are
        // multiples of the others too.
        const int top = step % steps.longTick == 0                     ? 4
                        : step % steps.middleTick == 0                 ? 6
                        : step % steps.shortTick == 0 && hasShortTicks ? 9
                                                                       : 0;
        // A tick at the very end of the range would fall just outside, so it is held back by the
        // breadth of its line.
        const int place = std::min(ToPixel(step * steps.mm), length - line);
        if (top != 0) {
            const int from = std::min(units(top), breadth - 2 * line);
            FillRect(dc,
                     isHorizontal ? RECT{place, from, place + line, breadth}
                                  : RECT{from, place, breadth, place + line},
                     ink);
        }
        if (step % label != 0) continue;
        const std::string text = std::to_string(step / steps.number);
        const SIZE size = GetTextExtent(dc, text);
        const int gap = 2 * line;
        // Before the line, and on a vertical ruler above it.
        isHorizontal ? TextOut(dc, place - gap - size.cx, line, text)
                     : TextOut(dc, line, place - size.cy, text);
    }
    FrameRect(dc, rect, ink);
}

void Ruler::SetMarker(std::optional<double> mm) {
    if (mm == m_marker) return;
    m_marker = mm;
    // The old mark goes even if there is no new one or it lies outside of the range.
    ClearOverlay(Item());
    if (!mm || m_end <= m_start || *mm <= m_start || *mm >= m_end) return;
    const RECT rect = GetContentRect();
    const int place = ToPixel(*mm), line = Scale();
    const HDC dc = GetOverlayDC(Item());
    FillRect(dc,
             IsHorizontal() ? RECT{place, line, place + line, rect.bottom - line}
                            : RECT{line, place, rect.right - line, place + line},
             SolidBrush(GetSysColor(COLOR_HIGHLIGHT)));
    ReleaseDC(Item(), dc);
}

bool Ruler::OnSetCursor(POINT) {
    return m_events.hasGuides() &&
           SetCursorShape(IsHorizontal() ? kResizeHeightCursor : kResizeWidthCursor);
}

bool Ruler::OnLButtonDown(POINT, bool isDoubleClick) {
    if (!m_events.hasGuides()) return false;
    isDoubleClick ? m_events.doubleClicked() : m_events.pulled(IsHorizontal());
    return true;
}

}  // namespace qm
