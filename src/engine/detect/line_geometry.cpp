#include "engine/detect/line_geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;

}  // namespace

int32_t RoundToPixel(double value) {
    constexpr double kFar = 1e9;  // outside every picture
    return static_cast<int32_t>(std::clamp(value + 0.5, -kFar, kFar));
}

bool IsSteep(double angle) {
    return (angle >= 0 && angle <= kPi / 4) || (angle >= kPi * 3 / 4 && angle <= kPi);
}

std::optional<POINT> IntersectLines(const LineSegment& a, const LineSegment& b) {
    const double cosA = std::cos(a.angle);
    const double sinA = std::sin(a.angle);
    const double cosB = std::cos(b.angle);
    const double sinB = std::sin(b.angle);
    const double determinant = cosA * sinB - sinA * cosB;
    if (determinant == 0) return {};
    return POINT{RoundToPixel((a.distance * sinB - b.distance * sinA) / determinant),
                 RoundToPixel((b.distance * cosA - a.distance * cosB) / determinant)};
}

double ParallelLineDistance(const LineSegment& a, const LineSegment& b) {
    const bool leanAlike =
        (a.angle >= kPi / 2 && b.angle >= kPi / 2) || (a.angle <= kPi / 2 && b.angle <= kPi / 2);
    return std::abs(leanAlike ? a.distance - b.distance
                              : std::abs(a.distance) - std::abs(b.distance));
}

void TurnSegment(LineSegment& segment, double angle) {
    segment.angle = angle;
    segment.distance = std::cos(angle) * (double(segment.from.x) + segment.to.x) / 2 +
                       std::sin(angle) * (double(segment.from.y) + segment.to.y) / 2;
}

bool ComesBefore(const LineSegment& a, const LineSegment& b) {
    return a.angle != b.angle ? a.angle < b.angle : a.distance < b.distance;
}

bool AreSameLine(const LineSegment& a, const LineSegment& b) {
    return a.distance == b.distance && a.angle == b.angle;
}

}  // namespace qm
