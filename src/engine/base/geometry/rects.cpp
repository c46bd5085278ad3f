/*
 * Moves, clips, compares and converts rectangles in three forms: 32-bit edges, 16-bit edges, and a
 * position with a size in doubles. The two edge forms share the templates for clipping and
 * containment, which need nothing but the four edge names. Functions that change a rectangle do so
 * in place and keep no state between calls. A width is right minus left, so the right and bottom
 * edges lie one past the last pixel.
 */
#include "engine/base/geometry/rects.h"

#include <algorithm>

namespace qm {
namespace {

// Adds the same amount to opposite edges, so the size stays and callers can chain moves, one axis
// at a time.
void MoveRect(RECT& rect, int32_t dx, int32_t dy) {
    rect.left += dx;
    rect.right += dx;
    rect.top += dy;
    rect.bottom += dy;
}

// Leaves crossed edges as they are: 0..10 clipped to 20..30 gives left 20 and right 10.
// IntersectShortRects recognises a missing overlap by that.
template <class Rect>
void Clip(Rect& rect, const Rect& bounds) {
    rect.left = std::max(rect.left, bounds.left);
    rect.top = std::max(rect.top, bounds.top);
    rect.right = std::min(rect.right, bounds.right);
    rect.bottom = std::min(rect.bottom, bounds.bottom);
}

template <class Rect>
bool IsInside(const Rect& rect, const Rect& bounds) {
    return rect.left >= bounds.left && rect.top >= bounds.top && rect.right <= bounds.right &&
           rect.bottom <= bounds.bottom;
}

}  // namespace

// The sums are made in int and then cut to 16 bits. A right edge of 32760 moved by 10 is stored as
// -32766, which GetShortRectWidth reads as 32770.
void OffsetShortRect(ShortRect& rect, int dx, int dy) {
    rect.top = static_cast<int16_t>(rect.top + dy);
    rect.bottom = static_cast<int16_t>(rect.bottom + dy);
    rect.left = static_cast<int16_t>(rect.left + dx);
    rect.right = static_cast<int16_t>(rect.right + dx);
}

void OffsetPoint(POINT& point, int dx, int dy) {
    point.x += dx;
    point.y += dy;
}

void ShrinkRect(RECT& rect, int dx, int dy) {
    rect.left += dx;
    rect.top += dy;
    rect.right -= dx;
    rect.bottom -= dy;
}

void ShrinkShortRect(ShortRect& rect, int dx, int dy) {
    rect.left = static_cast<int16_t>(rect.left + dx);
    rect.top = static_cast<int16_t>(rect.top + dy);
    rect.right = static_cast<int16_t>(rect.right - dx);
    rect.bottom = static_cast<int16_t>(rect.bottom - dy);
}

void ClipRect(RECT& rect, const RECT& bounds) { Clip(rect, bounds); }

void ClipShortRect(ShortRect& rect, const ShortRect& bounds) { Clip(rect, bounds); }

RECT JoinRects(const RECT& a, const RECT& b) {
    // Without these tests the position of an empty rectangle would stretch the result. When both
    // are empty, `b` comes back.
    if (IsRectEmpty(a)) return b;
    if (IsRectEmpty(b)) return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

bool IntersectShortRects(const ShortRect& a, const ShortRect& b, ShortRect& out) {
    // This copy is made before `b` is read, so `out` may be the same object as `a` but not as `b`.
    out = a;
    Clip(out, b);
    const bool meet = out.left < out.right && out.top < out.bottom;
    if (!meet) out = {};
    return meet;
}

bool IsRectInside(const RECT& rect, const RECT& bounds) { return IsInside(rect, bounds); }

bool IsShortRectInside(const ShortRect& rect, const ShortRect& bounds) {
    return IsInside(rect, bounds);
}

void PinPointInRect(POINT& point, const RECT& rect) {
    // The lower limit is applied last, so an axis without pixels yields the left or top edge.
    point.x = std::max(rect.left, std::min(point.x, rect.right - 1));
    point.y = std::max(rect.top, std::min(point.y, rect.bottom - 1));
}

void MoveRectInside(RECT& rect, const RECT& bounds) {
    // Each move reads the edges that the one before it left. The left edge comes last and so wins:
    // in bounds 0..100, -20..130 becomes -50..100 and then 0..150.
    MoveRect(rect, std::min(bounds.right - rect.right, 0), 0);
    MoveRect(rect, std::max(bounds.left - rect.left, 0), 0);
    MoveRect(rect, 0, std::min(bounds.bottom - rect.bottom, 0));
    MoveRect(rect, 0, std::max(bounds.top - rect.top, 0));
}

void ShiftRectInside(RECT& rect, const RECT& bounds) {
    // The opposite order to MoveRectInside, so the right edge wins: in bounds 0..100, -20..130
    // becomes 0..150 and then -50..100.
    MoveRect(rect, std::max(bounds.left - rect.left, 0), 0);
    MoveRect(rect, std::min(bounds.right - rect.right, 0), 0);
    MoveRect(rect, 0, std::max(bounds.top - rect.top, 0));
    MoveRect(rect, 0, std::min(bounds.bottom - rect.bottom, 0));
}

POINT GetRectCenter(const RECT& rect) {
    // Halves the size, not the sum of the edges, so rounding doesn't depend on the position:
    // 10..15 gives 12.
    return {rect.left + GetRectWidth(rect) / 2, rect.top + GetRectHeight(rect) / 2};
}

void CenterRectOn(RECT& rect, const RECT& bounds) {
    // Moves by the distance between the rounded centres: 0..5 on 0..10 has centres 2 and 5 and
    // ends at 3..8.
    const POINT from = GetRectCenter(rect);
    const POINT to = GetRectCenter(bounds);
    MoveRect(rect, to.x - from.x, to.y - from.y);
}

void FitRectInside(RECT& rect, const RECT& bounds) {
    const double width = GetRectWidth(rect);
    const double height = GetRectHeight(rect);
    if (!(width > 0) || !(height > 0)) return;
    // The tighter axis decides: 400 x 200 in 100 x 100 takes 0.25, not 0.5, and becomes 100 x 50.
    // A small rectangle grows. The left-top corner stays where it was, even outside the bounds.
    const double scale = std::min(GetRectWidth(bounds) / width, GetRectHeight(bounds) / height);
    rect.right = rect.left + static_cast<int32_t>(width * scale);
    rect.bottom = rect.top + static_cast<int32_t>(height * scale);
}

bool SameOrientation(const DoubleRect& a, const DoubleRect& b) {
    return (a.width >= a.height && b.width >= b.height) ||
           (a.width <= a.height && b.width <= b.height);
}

bool PointToShortPoint(const POINT& point, ShortPoint& out) {
    // The vertical value comes first in ShortPoint, so y is stored before x.
    out = {static_cast<int16_t>(point.y), static_cast<int16_t>(point.x)};
    return point.x <= 65535 && point.y <= 65535;
}

bool RectToShortRect(const RECT& rect, ShortRect& out) {
    // An edge of 40000 is stored as -25536; GetShortRectWidth and GetShortRectHeight read right
    // and bottom as unsigned and get 40000 again.
    out = {static_cast<int16_t>(rect.top), static_cast<int16_t>(rect.left),
           static_cast<int16_t>(rect.bottom), static_cast<int16_t>(rect.right)};
    return std::max({rect.left, rect.top, rect.right, rect.bottom}) <= 65535;
}

POINT ShortPointToPoint(const ShortPoint& point) { return {point.h, point.v}; }

RECT ShortRectToRect(const ShortRect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// Widens before subtracting, so a width beyond the 32-bit range doesn't overflow.
DoubleRect ToDoubleRect(const RECT& rect) {
    return {double(rect.left), double(rect.top), double(rect.right) - rect.left,
            double(rect.bottom) - rect.top};
}

DoublePoint GetRectCenter(const DoubleRect& rect) {
    return {rect.x + rect.width / 2, rect.y + rect.height / 2};
}

void ClipDoubleRect(DoubleRect& rect, const DoubleRect& bounds) {
    rect.x = std::max(rect.x, bounds.x);
    rect.y = std::max(rect.y, bounds.y);
    rect.width = std::min(rect.width, bounds.x + bounds.width - rect.x);
    rect.height = std::min(rect.height, bounds.y + bounds.height - rect.y);
}

void ShrinkDoubleRect(DoubleRect& rect, double fractionX, double fractionY) {
    // Both amounts are taken from the old size. A fraction of 0.1 on a width of 200 moves x by 10
    // and leaves 180.
    const double dx = fractionX * rect.width;
    const double dy = fractionY * rect.height;
    rect.x += dx / 2;
    rect.width -= dx;
    rect.y += dy / 2;
    rect.height -= dy;
}

bool IsDoubleRectInside(const DoubleRect& rect, const DoubleRect& bounds) {
    return rect.x >= bounds.x && rect.y >= bounds.y &&
           rect.x + rect.width <= bounds.x + bounds.width &&
           rect.y + rect.height <= bounds.y + bounds.height;
}

DoubleRect IntersectDoubleRects(const DoubleRect& a, const DoubleRect& b) {
    const double left = std::max(a.x, b.x);
    const double top = std::max(a.y, b.y);
    const double right = std::min(a.x + a.width, b.x + b.width);
    const double bottom = std::min(a.y + a.height, b.y + b.height);
    if (!(left < right && top < bottom)) return {};
    return {left, top, right - left, bottom - top};
}

}  // namespace qm
