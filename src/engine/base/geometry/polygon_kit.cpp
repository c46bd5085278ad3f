#include "engine/base/geometry/polygon_kit.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace qm {
namespace {

// Single precision is part of the results: outlines must come out alike in every build.
constexpr float kPi = 3.1415927f;
constexpr float kHalfPi = 1.5707964f;
constexpr float kQuarterPi = 0.7853982f;

int32_t ToInt(double value) {
    if (std::isnan(value)) return 0;
    return static_cast<int32_t>(std::clamp(value, double(std::numeric_limits<int32_t>::min()),
                                           double(std::numeric_limits<int32_t>::max())));
}
int32_t RoundAway(double value) { return ToInt(value < 0 ? value - 0.5 : value + 0.5); }
int32_t RaiseHalf(double value) { return ToInt(value + 0.5); }

struct Turn {
    explicit Turn(float angle)
        : cosine(static_cast<float>(std::cos(double(angle)))),
          sine(static_cast<float>(std::sin(double(angle)))) {}
    float X(float dx, float dy) const { return dx * cosine - dy * sine; }
    float Y(float dx, float dy) const { return dx * sine + dy * cosine; }
    float cosine;
    float sine;
};

float Difference(int32_t a, int32_t b) { return static_cast<float>(int64_t{a} - b); }

bool IsClockwise(std::span<const POINT> polygon) {
    int64_t area = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const POINT& from = polygon[i];
        const POINT& to = polygon[(i + 1) % polygon.size()];
        area += int64_t{from.x} * to.y - int64_t{to.x} * from.y;
    }
    return area >= 0;
}

PointList GetBoundingQuad(std::span<const POINT> polygon) {
    return MakeQuadFromRect(GetPolygonBounds(polygon));
}

// The lowest on the screen's scale: smallest y, then smallest x. The list isn't empty.
POINT GetLowestPoint(std::span<const POINT> points) {
    return *std::min_element(points.begin(), points.end(), [](const POINT& a, const POINT& b) {
        return a.y != b.y ? a.y < b.y : a.x < b.x;
    });
}

struct RowCrossing {
    double left = 0;
    double right = 0;
};
std::optional<RowCrossing> IntersectQuadWithRow(std::span<const POINT> quad, int32_t row) {
    std::optional<RowCrossing> crossing;
    for (size_t i = 0; i < quad.size(); ++i) {
        const POINT& from = quad[i];
        const POINT& to = quad[(i + 1) % quad.size()];
        const int64_t dx = int64_t{to.x} - from.x;
        const int64_t dy = int64_t{to.y} - from.y;
        if (dy == 0) continue;
        const int64_t rows = int64_t{row} - from.y;
        const double x = from.x + double(rows * dx) / double(dy);
        const double place =
            std::abs(dy) < std::abs(dx) ? (x - from.x) / double(dx) : double(rows) / double(dy);
        if (!(place >= 0 && place <= 1)) continue;
        if (!crossing) crossing = RowCrossing{x, x};
        crossing->left = std::min(crossing->left, x);
        crossing->right = std::max(crossing->right, x);
    }
    return crossing;
}

// The lowest point first, the others by falling direction seen from it.
PointList SortPointsByAngle(std::span<const POINT> points) {
    if (points.empty()) return {};
    const POINT lowest = GetLowestPoint(points);
    struct Seen {
        float angle;
        double distance;
        POINT point;
    };
    std::vector<Seen> others;
    bool skipped = false;
    for (const POINT& point : points) {
        if (!skipped && point == lowest)
            skipped = true;
        else
            others.push_back({GetPointPairAngle(lowest, point), DistanceTo(lowest, point), point});
    }
    std::stable_sort(others.begin(), others.end(), [](const Seen& a, const Seen& b) {
        return a.angle != b.angle ? a.angle > b.angle : a.distance > b.distance;
    });
    PointList sorted{lowest};
    for (const Seen& seen : others) sorted.push_back(seen.point);
    return sorted;
}

}  // namespace

double DistanceTo(const POINT& a, const POINT& b) {
    const double dx = double(a.x) - b.x;
    const double dy = double(a.y) - b.y;
    return std::sqrt(dx * dx + dy * dy);
}

float GetPointPairAngle(const POINT& from, const POINT& to) {
    constexpr double kRoughPi = 3.1415;
    const float dx = Difference(to.x, from.x);
    const float dy = Difference(to.y, from.y);
    double angle;
    if (dx == 0)
        angle = dy == 0 ? 0 : dy > 0 ? kRoughPi / 2 : kRoughPi * 1.5;
    else if (dy == 0)
        angle = dx > 0 ? 0 : kRoughPi;
    else
        angle = std::atan(double(dy) / dx) + (dx < 0 ? kRoughPi : dy > 0 ? 0 : kRoughPi * 2);
    return static_cast<float>(angle * 180 / kRoughPi);
}

RECT GetPolygonBounds(std::span<const POINT> polygon, const POINT& offset) {
    if (polygon.empty()) return {};
    RECT bounds{polygon[0].x, polygon[0].y, polygon[0].x, polygon[0].y};
    for (const POINT& point : polygon) {
        bounds.left = std::min(bounds.left, point.x);
        bounds.top = std::min(bounds.top, point.y);
        bounds.right = std::max(bounds.right, point.x);
        bounds.bottom = std::max(bounds.bottom, point.y);
    }
    return {bounds.left + offset.x, bounds.top + offset.y, bounds.right + offset.x,
            bounds.bottom + offset.y};
}

POINT GetPolygonCentroid(std::span<const POINT> polygon) {
    if (polygon.empty()) return {};
    int64_t x = 0;
    int64_t y = 0;
    for (const POINT& point : polygon) {
        x += point.x;
        y += point.y;
    }
    const auto count = static_cast<float>(polygon.size());
    return {ToInt(static_cast<float>(x) / count), ToInt(static_cast<float>(y) / count)};
}

int LocatePointInPolygon(std::span<const POINT> polygon, const POINT& point) {
    if (polygon.empty()) return -1;
    const auto quadrant = [&](const POINT& v) {
        return v.y > point.y ? 2 + (v.x <= point.x) : int{v.x > point.x};
    };
    POINT last = polygon.back();
    int lastQuadrant = quadrant(last);
    int winding = 0;
    for (const POINT& v : polygon) {
        const int next = quadrant(v);
        switch ((next - lastQuadrant) & 3) {
            case 1:
                ++winding;
                break;
            case 3:
                --winding;
                break;
            case 2: {
                const int64_t x = last.x + (int64_t{v.x} - last.x) * (int64_t{point.y} - last.y) /
                                               (int64_t{v.y} - last.y);
                if (x == point.x) return 0;
                winding += (point.x > x) == (v.y > last.y) ? -2 : 2;
                break;
            }
        }
        last = v;
        lastQuadrant = next;
    }
    if (winding == 4 || winding == -4) return 1;
    return winding != 0 && winding % 4 == 0 ? winding : -1;
}

bool IsPolygonInsidePolygon(std::span<const POINT> a, std::span<const POINT> b) {
    return LocatePointInPolygon(b, GetPolygonCentroid(a)) >= 0 ||
           std::any_of(a.begin(), a.end(),
                       [&](const POINT& v) { return LocatePointInPolygon(b, v) >= 0; });
}

void ScalePolygonAboutCentroid(PointList& polygon, double fraction) {
    if (!(fraction <= 0.5)) return;
    const POINT centre = GetPolygonCentroid(polygon);
    const double keep = 1 - 2 * fraction;
    for (POINT& point : polygon)
        point = {RaiseHalf(point.x * keep + centre.x * 2 * fraction),
                 RaiseHalf(point.y * keep + centre.y * 2 * fraction)};
}

POINT RotatePointAbout(const POINT& centre, const POINT& point, float angle, float scale) {
    const Turn turn(angle);
    const float dx = Difference(point.x, centre.x);
    const float dy = Difference(point.y, centre.y);
    return {centre.x + RaiseHalf(scale * turn.X(dx, dy)),
            centre.y + RaiseHalf(scale * turn.Y(dx, dy))};
}

PointList RotatePolygon(std::span<const POINT> polygon, float angle, std::optional<POINT> centre) {
    const POINT about = centre ? *centre : GetPolygonCentroid(polygon);
    const Turn turn(angle);
    PointList turned;
    turned.reserve(polygon.size());
    for (const POINT& point : polygon) {
        const float dx = Difference(point.x, about.x);
        const float dy = Difference(point.y, about.y);
        turned.push_back({RoundAway(turn.X(dx, dy) + static_cast<float>(about.x)),
                          RoundAway(turn.Y(dx, dy) + static_cast<float>(about.y))});
    }
    return turned;
}

std::optional<OrientedRectangle> FindOrientedRectangle(std::span<const POINT> quad) {
    if (quad.size() != 4) return {};
    size_t top = 0;
    for (size_t i = 1; i < 4; ++i)
        if (quad[i].y < quad[top].y) top = i;
    const auto direction = [&](size_t to) {
        const float dx = Difference(quad[to].x, quad[top].x);
        const float dy = Difference(quad[to].y, quad[top].y);
        return std::acos(dx / std::sqrt(dx * dx + dy * dy));
    };
    const float next = direction((top + 1) % 4);
    const float previous = direction((top + 3) % 4);
    if (std::isnan(next) || std::isnan(previous)) return {};

    OrientedRectangle result;
    size_t start = top;
    if (next <= 3.14159 - previous) {
        result.angle = -next;
    } else {
        result.angle = kPi - previous;
        start = (top + 3) % 4;
    }
    PointList corners;
    for (size_t i = 0; i < 4; ++i) corners.push_back(quad[(start + i) % 4]);
    const POINT centre = GetPolygonCentroid(quad);
    result.upright = RotatePolygon(corners, result.angle, centre);

    while (result.angle < -kHalfPi) result.angle += kPi;
    while (result.angle > kHalfPi) result.angle -= kPi;
    bool quarterTurn = false;
    if (result.angle > kQuarterPi) {
        result.angle -= kHalfPi;
        quarterTurn = true;
    }
    if (result.angle < -kQuarterPi) {
        result.angle += kHalfPi;
        quarterTurn = true;
    }
    if (quarterTurn) result.upright = RotatePolygon(result.upright, kHalfPi, centre);
    return result;
}

PointList MakeQuadFromRect(const RECT& rect, const POINT& origin) {
    const int32_t left = rect.left - origin.x;
    const int32_t top = rect.top - origin.y;
    const int32_t right = rect.right - origin.x;
    const int32_t bottom = rect.bottom - origin.y;
    return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

std::optional<PixelSpan> GetQuadSpanAtRow(std::span<const POINT> quad, int32_t row) {
    const auto crossing = IntersectQuadWithRow(quad, row);
    if (!crossing) return {};
    return PixelSpan{ToInt(std::ceil(crossing->left)), ToInt(crossing->right)};
}

void MakeClockwise(PointList& quad) {
    if (quad.size() == 4 && !IsClockwise(quad)) std::swap(quad[1], quad[3]);
}

bool InflateQuad(PointList& quad, int32_t pixels) {
    const bool isMirrored = quad.size() == 4 && !IsClockwise(quad);
    if (isMirrored) std::swap(quad[1], quad[3]);
    auto oriented = FindOrientedRectangle(quad);
    if (!oriented) return false;
    constexpr int kOutwards[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (size_t i = 0; i < 4; ++i) {
        oriented->upright[i].x += kOutwards[i][0] * pixels;
        oriented->upright[i].y += kOutwards[i][1] * pixels;
    }
    quad = RotatePolygon(oriented->upright, -oriented->angle);
    if (isMirrored) std::swap(quad[1], quad[3]);
    return true;
}

PointList GetConvexHull(std::span<const POINT> points) {
    if (points.size() < 3) return {points.begin(), points.end()};
    const PointList sorted = SortPointsByAngle(points);
    PointList hull;
    for (const POINT& point : sorted) {
        hull.push_back(point);
        while (hull.size() >= 3) {
            const POINT& u = hull[hull.size() - 3];
            const POINT& v = hull[hull.size() - 2];
            const POINT& w = hull[hull.size() - 1];
            const int64_t cross = (int64_t{v.y} - w.y) * (int64_t{u.x} - v.x) -
                                  (int64_t{u.y} - v.y) * (int64_t{v.x} - w.x);
            if (cross <= 0) break;
            hull.erase(hull.end() - 2);
        }
    }
    return hull;
}

PointList SimplifyPolyline(std::span<const POINT> line, float tolerance) {
    if (line.size() < 3) return {line.begin(), line.end()};
    std::vector<bool> kept(line.size());
    kept.front() = kept.back() = true;
    std::vector<std::pair<size_t, size_t>> parts{{0, line.size() - 1}};
    while (!parts.empty()) {
        const auto [first, last] = parts.back();
        parts.pop_back();
        const float dx = Difference(line[last].x, line[first].x);
        const float dy = Difference(line[last].y, line[first].y);
        const float length = std::sqrt(dx * dx + dy * dy);
        float farthest = 0;
        size_t split = first;
        for (size_t i = first + 1; i < last; ++i) {
            const float vx = Difference(line[i].x, line[first].x);
            const float vy = Difference(line[i].y, line[first].y);
            const float reach = std::sqrt(vx * vx + vy * vy);
            // Without a chord there is no angle; the comparison is false then.
            const float angle = std::acos((vx * dx + vy * dy) / (reach * length));
            const float distance = std::abs(std::sin(angle) * reach);
            if (distance > farthest) {
                farthest = distance;
                split = i;
            }
        }
        if (split == first || farthest < tolerance) continue;
        kept[split] = true;
        parts.emplace_back(first, split);
        parts.emplace_back(split, last);
    }
    PointList simple;
    for (size_t i = 0; i < line.size(); ++i)
        if (kept[i]) simple.push_back(line[i]);
    return simple;
}

PointList FindMinimumAreaRectangle(std::span<const POINT> polygon) {
    PointList best;
    float bestArea = 1.0e10f;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const POINT& from = polygon[i];
        const POINT& to = polygon[(i + 1) % polygon.size()];
        if (from == to) continue;
        const float dx = Difference(to.x, from.x);
        const float dy = Difference(to.y, from.y);
        float angle = std::acos(dx / std::sqrt(dx * dx + dy * dy));
        if (dy < 0) angle = static_cast<float>(6.283 - angle);

        const Turn back(-angle);
        PointList flat;
        for (const POINT& point : polygon) {
            const float rx = Difference(point.x, from.x);
            const float ry = Difference(point.y, from.y);
            flat.push_back({ToInt(back.X(rx, ry)), ToInt(back.Y(rx, ry))});
        }
        const PointList box = GetBoundingQuad(flat);
        const int64_t area = (int64_t{box[2].y} - box[0].y) * (int64_t{box[2].x} - box[0].x);
        if (area <= 0 || !(static_cast<float>(area) < bestArea)) continue;
        bestArea = static_cast<float>(area);
        const Turn forth(angle);
        best.clear();
        for (const POINT& corner : box) {
            const auto x = static_cast<float>(corner.x);
            const auto y = static_cast<float>(corner.y);
            best.push_back({ToInt(forth.X(x, y)) + from.x, ToInt(forth.Y(x, y)) + from.y});
        }
    }
    return best;
}

}  // namespace qm
