// What windows, frames and the image road do with points and rectangles: measure, move, clip, fit.
// The rectangle that changes is the first argument. The 16-bit forms stand in records and in what
// the host exchanges.
#pragma once

#include <cstdint>

#include "engine/base/geometry/double_rect.h"
#include "platform/base/types.h"

namespace qm {

struct ShortPoint {
    int16_t v = 0;
    int16_t h = 0;
    bool operator==(const ShortPoint&) const = default;
};

struct ShortRect {
    int16_t top = 0;
    int16_t left = 0;
    int16_t bottom = 0;
    int16_t right = 0;
    bool operator==(const ShortRect&) const = default;
};
static_assert(sizeof(ShortPoint) == 4 && sizeof(ShortRect) == 8);

constexpr int32_t GetRectWidth(const RECT& rect) { return rect.right - rect.left; }
constexpr int32_t GetRectHeight(const RECT& rect) { return rect.bottom - rect.top; }
// Right and bottom edges count up to 65535 here, so that large images have a size.
constexpr int32_t GetShortRectWidth(const ShortRect& rect) {
    return static_cast<uint16_t>(rect.right) - rect.left;
}
constexpr int32_t GetShortRectHeight(const ShortRect& rect) {
    return static_cast<uint16_t>(rect.bottom) - rect.top;
}

void OffsetShortRect(ShortRect& rect, int dx, int dy);
void OffsetPoint(POINT& point, int dx, int dy);
// Moves each edge inwards; negative amounts make the rectangle larger.
void ShrinkRect(RECT& rect, int dx, int dy);
void ShrinkShortRect(ShortRect& rect, int dx, int dy);
// What both have in common. Left may end up beyond right when they don't meet.
void ClipRect(RECT& rect, const RECT& bounds);
void ClipShortRect(ShortRect& rect, const ShortRect& bounds);
// What just holds both. Without a pixel in one of them it is the other.
RECT JoinRects(const RECT& a, const RECT& b);
// False, and `out` all zero, when they have no pixel in common.
bool IntersectShortRects(const ShortRect& a, const ShortRect& b, ShortRect& out);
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
bool IsShortRectInside(const ShortRect& rect, const ShortRect& bounds);
// Moves the point to the nearest pixel of the rectangle.
void PinPointInRect(POINT& point, const RECT& rect);

// Both move a rectangle into the bounds and keep its size. One that is too large ends with its left
// and top edges on the bounds, or with its right and bottom edges.
void MoveRectInside(RECT& rect, const RECT& bounds);
void ShiftRectInside(RECT& rect, const RECT& bounds);

POINT GetRectCenter(const RECT& rect);
void CenterRectOn(RECT& rect, const RECT& bounds);
// Scales the rectangle, keeping its proportions, until it just fits.
void FitRectInside(RECT& rect, const RECT& bounds);

// Answer false when a coordinate is above 65535; its low 16 bits are stored all the same.
bool PointToShortPoint(const POINT& point, ShortPoint& out);
bool RectToShortRect(const RECT& rect, ShortRect& out);
POINT ShortPointToPoint(const ShortPoint& point);
RECT ShortRectToRect(const ShortRect& rect);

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
// True when both are at least as wide as high, or both at most.
bool SameOrientation(const DoubleRect& a, const DoubleRect& b);
void ClipDoubleRect(DoubleRect& rect, const DoubleRect& bounds);
// Takes these fractions off the width and height, half on each side.
void ShrinkDoubleRect(DoubleRect& rect, double fractionX, double fractionY);
bool IsDoubleRectInside(const DoubleRect& rect, const DoubleRect& bounds);
// All zero when they don't overlap; touching is no overlap.
DoubleRect IntersectDoubleRects(const DoubleRect& a, const DoubleRect& b);

}  // namespace qm
