// What windows, frames and the image road do with points and rectangles: measure, move, clip, fit.
// The rectangle that changes is the first argument.
#pragma once

#include <cstdint>

#include "engine/base/double_rect.h"
#include "platform/base/types.h"

namespace qm {

constexpr int32_t GetRectWidth(const RECT& rect) { return rect.right - rect.left; }
constexpr int32_t GetRectHeight(const RECT& rect) { return rect.bottom - rect.top; }

void OffsetPoint(POINT& point, int dx, int dy);
// Moves each edge inwards; negative amounts make the rectangle larger.
void ShrinkRect(RECT& rect, int dx, int dy);
// What both have in common. Left may end up beyond right when they don't meet.
void ClipRect(RECT& rect, const RECT& bounds);
// What just holds both. Without a pixel in one of them it is the other.
RECT JoinRects(const RECT& a, const RECT& b);
constexpr bool IsRectEmpty(const RECT& rect) {
    return rect.left >= rect.right || rect.top >= rect.bottom;
}
// The right and bottom edges belong to the neighbours.
constexpr bool IsPointInRect(POINT point, const RECT& rect) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top &&
           point.y < rect.bottom;
}
constexpr bool DoRectsMeet(const RECT& a, const RECT& b) {
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}
// Common edges count as inside.
bool IsRectInside(const RECT& rect, const RECT& bounds);
// Moves the point to the nearest pixel of the rectangle.
void PinPointInRect(POINT& point, const RECT& rect);

// Keeps the size. A rectangle that is too large ends with its left and top edges on the bounds.
void MoveRectInside(RECT& rect, const RECT& bounds);

POINT GetRectCenter(const RECT& rect);
void CenterRectOn(RECT& rect, const RECT& bounds);
// Scales the rectangle, keeping its proportions, until it just fits.
void FitRectInside(RECT& rect, const RECT& bounds, bool center);

DoubleRect ToDoubleRect(const RECT& rect);
DoublePoint GetRectCenter(const DoubleRect& rect);
constexpr bool IsPointInRect(DoublePoint point, const DoubleRect& rect) {
    return point.x >= rect.x && point.x < rect.x + rect.width && point.y >= rect.y &&
           point.y < rect.y + rect.height;
}
constexpr bool DoRectsMeet(const DoubleRect& a, const DoubleRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height &&
           b.y < a.y + a.height;
}
void ClipDoubleRect(DoubleRect& rect, const DoubleRect& bounds);
// Takes these fractions off the width and height, half on each side.
void ShrinkDoubleRect(DoubleRect& rect, double fractionX, double fractionY);
bool IsDoubleRectInside(const DoubleRect& rect, const DoubleRect& bounds);
// All zero when they don't overlap; touching is no overlap.
DoubleRect IntersectDoubleRects(const DoubleRect& a, const DoubleRect& b);

}  // namespace qm
