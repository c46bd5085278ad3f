/*
 * Moves and resizes a rectangle with the mouse. `Press` notes the grip, the point and the
 * rectangle as it was, `Drag` works out the new place from these, and `Release` ends it by
 * clearing the grip. Grips are bits, one for each edge, so a corner is two of them and the inside
 * is all four.
 */
#include "windows/retouch/part_frame.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/geometry/rects.h"
#include "windows/kit/drawing/cursors.h"

namespace qm {
namespace {

constexpr int kReach = 4;  // pixels around an edge that take hold of it

}  // namespace

void PartFrame::Reset(SIZE picture) {
    // Divides first, so both margins are equal: a width of 800 gives 300 to 500. Below 8 pixels
    // the margin is 0 and the frame covers the whole width.
    const int x = picture.cx / 8 * 3;
    const int y = picture.cy / 8 * 3;
    m_place = {x, y, picture.cx - x, picture.cy - y};
}

// In a tiny frame a point can be near all four edges; the bits then add up to `kInside`, and the
// frame is moved instead of resized.
unsigned PartFrame::GripAt(POINT point) const {
    const auto isNear = [](int a, int b) { return std::abs(a - b) <= kReach; };
    const bool isBeside = point.x < m_place.left - kReach || point.x > m_place.right + kReach ||
                          point.y < m_place.top - kReach || point.y > m_place.bottom + kReach;
    if (isBeside) return kNone;
    unsigned grip = kNone;
    if (isNear(point.x, m_place.left)) grip |= kLeft;
    if (isNear(point.x, m_place.right)) grip |= kRight;
    if (isNear(point.y, m_place.top)) grip |= kTop;
    if (isNear(point.y, m_place.bottom)) grip |= kBottom;
    return grip != kNone ? grip : unsigned{kInside};
}

int PartFrame::CursorFor(unsigned grip) {
    const bool isSide = (grip & (kLeft | kRight)) != 0;
    const bool isEnd = (grip & (kTop | kBottom)) != 0;
    // Has to be decided before the edges, because `kInside` contains all their bits and would pass
    // for a corner.
    if (grip == kInside) return kHandCursor;
    return isSide && isEnd ? kResizeCursor
           : isSide        ? kResizeWidthCursor
           : isEnd         ? kResizeHeightCursor
                           : 0;
}

void PartFrame::Press(POINT point) {
    m_grip = GripAt(point);
    m_pressed = point;
    m_before = m_place;
}

bool PartFrame::Drag(POINT point, SIZE picture) {
    if (m_grip == kNone) return false;
    const int x = point.x - m_pressed.x;
    const int y = point.y - m_pressed.y;
    // The distances count from the press, so each step starts from the rectangle as it was then;
    // adding them to the current one would pile them up.
    m_place = m_before;
    if (m_grip & kLeft) m_place.left += x;
    if (m_grip & kRight) m_place.right += x;
    if (m_grip & kTop) m_place.top += y;
    if (m_grip & kBottom) m_place.bottom += y;
    const RECT limits{0, 0, picture.cx, picture.cy};
    // All four edges have already been shifted alike, so it only remains to bring the rectangle
    // back inside the picture.
    if (m_grip == kInside) {
        MoveRectInside(m_place, limits);
        return true;
    }
    // An edge that is pulled beyond the opposite one changes places with it.
    m_place = {std::clamp(std::min(m_place.left, m_place.right), 0, picture.cx - 1),
               std::clamp(std::min(m_place.top, m_place.bottom), 0, picture.cy - 1),
               std::clamp(std::max(m_place.left, m_place.right), 1, picture.cx),
               std::clamp(std::max(m_place.top, m_place.bottom), 1, picture.cy)};
    // Keeps at least one pixel: edges that meet at 300 become 300 and 301. As left ends at
    // `picture.cx - 1`, this stays within the picture.
    m_place.right = std::max(m_place.right, m_place.left + 1);
    m_place.bottom = std::max(m_place.bottom, m_place.top + 1);
    return true;
}

}  // namespace qm
