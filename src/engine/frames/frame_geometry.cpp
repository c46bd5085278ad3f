#include "engine/frames/frame_geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/base/geometry/double_quad.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr double kSmallestPart = 0.01;  // of the image's width and height
constexpr int32_t kHandleReach = 4;     // pixels
constexpr int32_t kRotationReach = 8;
constexpr int32_t kRotationInset = 3;

POINT TurnBack(const RECT& rect, const POINT& point, double angle) {
    if (angle == 0) return point;
    const DoublePoint plain = RotatePoint2D({double(point.x), double(point.y)}, -angle,
                                            GetRectCenter(ToDoubleRect(rect)));
    return {static_cast<int32_t>(std::lround(plain.x)), static_cast<int32_t>(std::lround(plain.y))};
}

// Distance from a point along the slope tan(angle) to the right edge, or to the top or bottom edge
// when the ray meets that first.
double RayLength(const DoublePoint& start, double slope, double top, double right, double bottom) {
    DoublePoint end{right, start.y + slope * (right - start.x)};
    if (end.y < top)
        end = {start.x + (top - start.y) / slope, top};
    else if (end.y > bottom)
        end = {start.x + (bottom - start.y) / slope, bottom};
    return VectorLength2D(end - start);
}

// The shorter of two such distances: from the point, and from it moved by `offset` at right angles.
double RayDistanceToBounds(const DoublePoint& start, double offset, double angle, double top,
                           double right, double bottom) {
    if (angle == 0) return right - start.x;
    const DoublePoint second{start.x - offset * std::sin(angle),
                             start.y + offset * std::cos(angle)};
    const double slope = std::tan(angle);
    return std::min(RayLength(start, slope, top, right, bottom),
                    RayLength(second, slope, top, right, bottom));
}

// The right and bottom edges of the box around the centre are excluded.
bool IsPointNearPoint(const POINT& point, const POINT& centre, int32_t dx, int32_t dy) {
    return point.x >= centre.x - dx && point.x < centre.x + dx && point.y >= centre.y - dy &&
           point.y < centre.y + dy;
}

}  // namespace

bool ClampFrameRect(DoubleRect& rect, double imageWidth, double imageHeight) {
    if (!(imageWidth > 0) || !(imageHeight > 0)) return false;
    const DoubleRect old = rect;
    if (!std::isfinite(rect.x) || !std::isfinite(rect.y) || !std::isfinite(rect.width) ||
        !std::isfinite(rect.height)) {
        rect = {0, 0, imageWidth, imageHeight};
        return true;
    }
    rect.width = std::clamp(rect.width, kSmallestPart * imageWidth, imageWidth);
    rect.height = std::clamp(rect.height, kSmallestPart * imageHeight, imageHeight);
    rect.x = std::max(rect.x, 0.0);
    rect.y = std::max(rect.y, 0.0);
    if (rect.x + rect.width > imageWidth) rect.x = imageWidth - rect.width;
    if (rect.y + rect.height > imageHeight) rect.y = imageHeight - rect.height;
    return rect != old;
}

void ResetFrameRotation(FrameSettings& frame) {
    frame.fineRotation = 0;
    frame.unrotatedRect = frame.frameRect;
    frame.rotationBaseRect = frame.frameRect;
}

void ResetFrameRect(FrameSettings& frame, double imageWidth, double imageHeight) {
    frame.frameRect = {0, 0, imageWidth, imageHeight};
    ResetFrameRotation(frame);
}

bool CanBeTurned(const FrameSettings& frame) {
    return frame.bitsPerChannel != 1 && !frame.hdrInfrared;
}

void StraightenWhereNeeded(FrameSettings& frame) {
    if (CanBeTurned(frame) || frame.fineRotation == 0) return;
    frame.frameRect = frame.unrotatedRect;
    ResetFrameRotation(frame);
}

DoubleRect RotateFrameRect(const DoubleRect& rect, double angle) {
    if (angle == 0) return rect;  // without the rounding of the way there and back
    return QuadBounds(RotateQuad(QuadFromRect(rect), angle, GetRectCenter(rect)));
}

void StretchFrame(FrameSettings& frame, double factorX, double factorY) {
    for (DoubleRect* rect :
         {&frame.frameRect, &frame.unrotatedRect, &frame.rotationBaseRect, &frame.focusPoint}) {
        *rect = {rect->x * factorX, rect->y * factorY, rect->width * factorX,
                 rect->height * factorY};
    }
    for (DoublePoint& corner : frame.targetCorners)
        corner = {corner.x * factorX, corner.y * factorY};
    frame.scaleX = static_cast<float>(frame.scaleX / factorX);
    frame.scaleY = static_cast<float>(frame.scaleY / factorY);
}

RECT RotateIntRect(const RECT& rect, double angle) {
    const DoubleRect turned = RotateFrameRect(ToDoubleRect(rect), angle);
    return {static_cast<int32_t>(turned.x), static_cast<int32_t>(turned.y),
            static_cast<int32_t>(turned.x + turned.width),
            static_cast<int32_t>(turned.y + turned.height)};
}

double AngleFromRectCentre(const POINT& point, const RECT& rect) {
    constexpr double kPi = std::numbers::pi;
    const int32_t dx = point.x - rect.left - (rect.right - rect.left) / 2;
    const int32_t dy = point.y - rect.top - (rect.bottom - rect.top) / 2;
    if (dx == 0) return dy > 0 ? 1.5 * kPi : 0.5 * kPi;
    double angle = std::atan(-double(dy) / dx);
    if (dx < 0) angle += kPi;
    return angle < 0 ? angle + 2 * kPi : angle;
}

FrameHandle HitTestFrameHandles(const RECT& rect, const POINT& point, bool proportionLock) {
    const auto [left, top, right, bottom] = rect;
    constexpr int32_t kReach = kHandleReach;
    struct Zone {
        POINT centre;
        int32_t dx;
        int32_t dy;
        FrameHandle handle;
    };
    const auto find = [&point](const auto& zones) {
        for (const Zone& zone : zones)
            if (IsPointNearPoint(point, zone.centre, zone.dx, zone.dy)) return zone.handle;
        return kNoHandle;
    };
    if (proportionLock) {
        const int32_t qw = (right - left) / 4;
        const int32_t qh = (bottom - top) / 4;
        const Zone stretchedCorners[]{
            {{left + qw, top}, qw + kReach, kReach, kTopLeft},
            {{left, top + qh}, kReach, qh + kReach, kTopLeft},
            {{left + qw, bottom}, qw + kReach, kReach, kBottomLeft},
            {{left, bottom - qh}, kReach, qh + kReach, kBottomLeft},
            {{right - qw, top}, qw + kReach, kReach, kTopRight},
            {{right, top + qh}, kReach, qh + kReach, kTopRight},
            {{right - qw, bottom}, qw + kReach, kReach, kBottomRight},
            {{right, bottom - qh}, kReach, qh + kReach, kBottomRight},
        };
        if (const FrameHandle handle = find(stretchedCorners)) return handle;
    }
    const int32_t halfWidth = (right - left) / 2;
    const int32_t halfHeight = (bottom - top) / 2;
    const Zone zones[]{
        {{left, top}, kReach, kReach, kTopLeft},
        {{right, top}, kReach, kReach, kTopRight},
        {{left, bottom}, kReach, kReach, kBottomLeft},
        {{right, bottom}, kReach, kReach, kBottomRight},
        {{left + halfWidth, top}, halfWidth + kReach, kReach, kTop},
        {{left + halfWidth, bottom}, halfWidth + kReach, kReach, kBottom},
        {{right, top + halfHeight}, kReach, halfHeight + kReach, kRight},
        {{left, top + halfHeight}, kReach, halfHeight + kReach, kLeft},
    };
    return find(zones);
}

bool PointInRotatedFrame(const RECT& rect, const POINT& point, double angle) {
    const POINT plain = TurnBack(rect, point, angle);
    return plain.x >= rect.left && plain.x <= rect.right && plain.y >= rect.top &&
           plain.y <= rect.bottom;
}

FrameHandle HitTestRotatedFrameHandles(const RECT& rect, const POINT& point, double angle,
                                       bool proportionLock) {
    return HitTestFrameHandles(rect, TurnBack(rect, point, angle), proportionLock);
}

POINT RotationHandlePosition(const RECT& rect, int mark, double angle) {
    const int32_t centreX = rect.left + (rect.right - rect.left) / 2;
    const int32_t centreY = rect.top + (rect.bottom - rect.top) / 2;
    POINT place{centreX, centreY};
    if (mark == 1) place.y = rect.top + kRotationInset;
    if (mark == 2) place.x = rect.right - kRotationInset;
    if (mark == 3) place.y = rect.bottom - kRotationInset;
    if (mark == 4) place.x = rect.left + kRotationInset;
    return TurnBack(rect, place, -angle);
}

bool HitTestRotationHandles(const RECT& rect, const POINT& point, double angle,
                            const FrameSettings& frame) {
    if (!CanBeTurned(frame)) return false;
    for (int mark = 1; mark <= 4; ++mark)
        if (IsPointNearPoint(point, RotationHandlePosition(rect, mark, angle), kRotationReach,
                             kRotationReach))
            return true;
    return false;
}

double PreviewAngle(double angle, bool mirrorX, bool mirrorY) {
    return mirrorX != mirrorY ? -angle : angle;
}

void NormalizeFrameRotation(DoubleRect& rect, double& angle) {
    constexpr double kPi = std::numbers::pi;
    if (!std::isfinite(angle)) angle = 0;
    angle = std::remainder(angle, kPi);
    if (std::abs(angle) <= kPi / 4) return;
    angle += angle > 0 ? -kPi / 2 : kPi / 2;
    const DoublePoint centre = GetRectCenter(rect);
    std::swap(rect.width, rect.height);
    rect.x = centre.x - rect.width / 2;
    rect.y = centre.y - rect.height / 2;
}

void PlaceRotatedFrameByCornerD(DoubleRect& rect, const DoublePoint& point, FrameHandle corner,
                                double angle) {
    DoublePoint place{rect.x, rect.y};
    if (corner == kTopRight || corner == kBottomRight) place.x += rect.width;
    if (corner == kBottomRight || corner == kBottomLeft) place.y += rect.height;
    if (angle != 0) place = RotatePoint2D(place, -angle, GetRectCenter(rect));
    rect.x += point.x - place.x;
    rect.y += point.y - place.y;
}

void FitRotatedFrameScale(const DoublePoint& anchor, double& width, double& height, double angle,
                          const DoubleRect& bounds) {
    const double right = bounds.x + bounds.width;
    const double bottom = bounds.y + bounds.height;
    const auto along = [&](double offset) {
        return RayDistanceToBounds(anchor, offset, -angle, bounds.y, right, bottom);
    };
    // Downwards is the same with the axes exchanged and x mirrored.
    const auto down = [&](double offset) {
        return RayDistanceToBounds({anchor.y, bounds.x + right - anchor.x}, -offset, -angle,
                                   bounds.x, bottom, right);
    };
    const double widthFirst = std::min(width, along(0));
    const double heightAfter = std::min(height, down(widthFirst));
    const double heightFirst = std::min(height, down(0));
    const double widthAfter = std::min(width, along(heightFirst));
    const bool heightWins = widthAfter * heightFirst >= widthFirst * heightAfter;
    width = heightWins ? widthAfter : widthFirst;
    height = heightWins ? heightFirst : heightAfter;
}

}  // namespace qm
