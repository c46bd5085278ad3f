#include "engine/base/geometry/double_quad.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace qm {
namespace {

// A line as unit normal and offset: normal.x * x + normal.y * y - offset is the signed distance.
struct NormalLine {
    DoublePoint normal;
    double offset = 0;
};

std::optional<NormalLine> LineNormalForm(const DoublePoint& from, const DoublePoint& to) {
    const DoublePoint d = to - from;
    const double length = VectorLength2D(d);
    if (length == 0) return {};
    const DoublePoint normal{-d.y / length, d.x / length};
    return NormalLine{normal, normal.x * from.x + normal.y * from.y};
}

}  // namespace

bool IsQuadZero(const DoubleQuad& quad) { return quad == DoubleQuad{}; }

void ReverseQuadPoints(DoubleQuad& quad) { std::reverse(quad.begin(), quad.end()); }

DoubleQuad RotateQuad(const DoubleQuad& quad, double angle, const DoublePoint& centre) {
    DoubleQuad turned;
    for (size_t i = 0; i < 4; ++i) turned[i] = RotatePoint2D(quad[i], angle, centre);
    return turned;
}

DoubleQuad QuadFromRect(const DoubleRect& rect, bool mirrorX, bool mirrorY, bool turn) {
    const DoubleQuad corners{{{rect.x, rect.y},
                              {rect.x + rect.width, rect.y},
                              {rect.x + rect.width, rect.y + rect.height},
                              {rect.x, rect.y + rect.height}}};
    DoubleQuad quad;
    for (size_t i = 0; i < 4; ++i) {
        size_t slot = i;
        if (mirrorX) slot ^= 1;
        if (mirrorY) slot = 3 - slot;
        if (turn) slot = (slot + 1) % 4;
        quad[slot] = corners[i];
    }
    return quad;
}

DoubleRect QuadBounds(const DoubleQuad& quad) {
    const auto [left, right] = std::minmax({quad[0].x, quad[1].x, quad[2].x, quad[3].x});
    const auto [top, bottom] = std::minmax({quad[0].y, quad[1].y, quad[2].y, quad[3].y});
    return {left, top, right - left, bottom - top};
}

DoublePoint QuadCentroid(const DoubleQuad& quad) {
    return (quad[0] + quad[1] + quad[2] + quad[3]) * 0.25;
}

bool IsPointInQuad(const DoublePoint& point, const DoubleQuad& quad, bool otherWinding) {
    for (size_t i = 0; i < 4; ++i) {
        const double distance = SignedDistanceToLine(point, quad[i], quad[(i + 1) % 4]);
        if (otherWinding ? !(distance < 0) : !(distance >= 0)) return false;
    }
    return true;
}

std::optional<QuadTransform> TransformQuad(const DoubleQuad& quad) {
    const DoubleQuad unit = QuadFromRect({0, 0, 1, 1});
    const auto map = AffineFromTriangles({unit[0], unit[1], unit[3]}, {quad[0], quad[1], quad[3]});
    // Three corners on one line map the square onto that line, which nothing can undo.
    if (!map || !InvertMatrix2x2(map->matrix)) return {};
    return QuadTransform{*map, unit[0], unit[1] - unit[0], unit[3] - unit[0],
                         quad[2] - ApplyAffine2D(*map, unit[2])};
}

void MapPointsThroughQuad(const QuadTransform& transform, DoubleQuad& points) {
    for (DoublePoint& point : points) {
        const auto place = Solve2x2(transform.axis1, transform.axis2, point - transform.origin);
        if (!place) continue;
        point = ApplyAffine2D(transform.map, point) + transform.residual * (place->x * place->y);
    }
}

OrientedBounds OrientedBoundsOfQuad(const DoubleQuad& quad) {
    constexpr double kPi = std::numbers::pi;
    const DoublePoint centre = QuadCentroid(quad);
    DoubleQuad d;
    for (size_t i = 0; i < 4; ++i) d[i] = quad[i] - centre;
    // Half the way from the bottom edge to the top edge, and from the right edge to the left edge.
    const DoublePoint up = (d[0] + d[1] - d[3] - d[2]) * 0.25;
    const DoublePoint left = (d[0] + d[3] - d[1] - d[2]) * 0.25;

    // The axis along which `up` is longest and `left` shortest.
    double angle = std::atan2(2 * (up.x * up.y - left.x * left.y),
                              (up.x * up.x - up.y * up.y) - (left.x * left.x - left.y * left.y)) /
                   2;
    const double c = std::cos(angle);
    const double s = std::sin(angle);
    double halfWidth = s * up.y + c * up.x;
    double halfHeight = -s * left.x + c * left.y;
    const DoublePoint a = DoublePoint{c, s} * halfWidth;
    const DoublePoint b = DoublePoint{-s, c} * halfHeight;

    OrientedBounds result;
    result.corners = {centre + a + b, centre + a - b, centre - a - b, centre - a + b};
    halfWidth = std::abs(halfWidth);
    halfHeight = std::abs(halfHeight);
    if (std::abs(kPi - angle) < kPi / 2) angle -= kPi;
    if (std::abs(angle) > kPi / 4) {
        angle += angle > 0 ? -kPi / 2 : kPi / 2;
        std::swap(halfWidth, halfHeight);
    }
    result.angle = angle;
    result.rect = {centre.x - halfWidth, centre.y - halfHeight, 2 * halfWidth, 2 * halfHeight};
    return result;
}

double SignedDistanceToLine(const DoublePoint& point, const DoublePoint& from,
                            const DoublePoint& to) {
    const auto line = LineNormalForm(from, to);
    if (!line) return VectorLength2D(point - from);
    return line->normal.x * point.x + line->normal.y * point.y - line->offset;
}

}  // namespace qm
