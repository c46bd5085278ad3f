#include "engine/detect/segment_tracing.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numbers>
#include <optional>

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;

// x cos(angle) + y sin(angle) = distance.
struct Line {
    double angle = 0;
    double distance = 0;
};

// Pixels along a line, and the line through them.
class Trace {
 public:
    Trace(const POINT& first, const POINT& second, const Line& line) : m_line(line) {
        Add(first);
        Add(second);
    }
    void Add(const POINT& point) {
        m_points.push_back(point);
        m_x += point.x;
        m_y += point.y;
        m_xx += int64_t{point.x} * point.x;
        m_yy += int64_t{point.y} * point.y;
        m_xy += int64_t{point.x} * point.y;
    }
    // The best line through all points, with an angle from 0 up to pi.
    void Fit() {
        const auto count = static_cast<double>(m_points.size());
        const double x = double(m_x) / count;
        const double y = double(m_y) / count;
        const double xx = double(m_xx) / count - x * x;
        const double yy = double(m_yy) / count - y * y;
        const double xy = double(m_xy) / count - x * y;
        if (std::abs(yy) <= std::abs(xx))
            m_line.angle = xy == 0 ? kPi / 2 : std::atan(-xx / xy);
        else
            m_line.angle = std::atan(-xy / yy);
        m_line.distance = x * std::cos(m_line.angle) + y * std::sin(m_line.angle);
        if (m_line.angle < 0) m_line = {m_line.angle + kPi, -m_line.distance};
    }

    const std::vector<POINT>& Points() const { return m_points; }
    size_t Count() const { return m_points.size(); }
    // Counted from the end.
    const POINT& Last(size_t back = 0) const { return m_points[m_points.size() - 1 - back]; }
    const Line& GetLine() const { return m_line; }

 private:
    std::vector<POINT> m_points;
    int64_t m_x = 0;
    int64_t m_y = 0;
    int64_t m_xx = 0;
    int64_t m_yy = 0;
    int64_t m_xy = 0;
    Line m_line;
};

// The edge pixel beside `expected` that lies nearest to the line and wasn't just passed.
std::optional<POINT> FindNextTracePixel(const EdgeMap& map, const Trace& trace,
                                        const POINT& expected, bool onlyAdjacent) {
    const Line& line = trace.GetLine();
    const double cosine = std::cos(line.angle);
    const double sine = std::sin(line.angle);
    const POINT& last = trace.Last();
    std::optional<POINT> best;
    double nearest = 0;
    for (int32_t y = expected.y - 1; y <= expected.y + 1; ++y)
        for (int32_t x = expected.x - 1; x <= expected.x + 1; ++x) {
            const POINT point{x, y};
            if (map.At(x, y) < EdgeMap::kTraced) continue;
            if (onlyAdjacent && (std::abs(x - last.x) > 1 || y - last.y > 1)) continue;
            if (point == last || point == trace.Last(1)) continue;
            if (trace.Count() > 2 && point == trace.Last(2)) continue;
            const double distance = std::abs(y * sine + x * cosine - line.distance);
            if (best && distance >= nearest) continue;
            nearest = distance;
            best = point;
        }
    return best;
}

// Follows a line from its first two points on, at most to `limit` points.
void ExtendTrace(const EdgeMap& map, Trace& trace, int stepX, int stepY, size_t limit,
                 bool axisAlignedOnly) {
    bool isYoung = true;  // the direction isn't settled yet
    bool isSteep = true;
    int tries = 1;
    int alongX = 0;
    int alongY = 0;
    while (trace.Count() < limit) {
        const Line line = trace.GetLine();
        if (isYoung) {
            isSteep = IsSteep(line.angle);
            alongX = isSteep ? 0 : stepX;
            alongY = isSteep ? stepY : 0;
        }
        const double cosine = std::cos(line.angle);
        const double sine = std::sin(line.angle);
        // Where the line goes on, beside the point one step along it.
        const POINT& last = trace.Last();
        const auto expect = [&](const POINT& from) {
            POINT point{from.x + alongX, from.y + alongY};
            if (isSteep)
                point.x = line.angle == kPi / 2
                              ? last.x + stepX
                              : RoundToPixel((line.distance - point.y * sine) / cosine);
            else
                point.y = line.angle == 0 ? last.y + stepY
                                          : RoundToPixel((line.distance - point.x * cosine) / sine);
            return point;
        };
        std::optional<POINT> next;
        POINT expected = last;
        for (int i = 0; i < tries && !next; ++i) {
            expected = expect(expected);
            if (expected.x <= 1 || expected.x >= map.width - 2 || expected.y <= 1 ||
                expected.y >= map.height - 2)
                return;
            if (map.At(expected.x, expected.y) >= EdgeMap::kTraced)
                next = expected;
            else
                next = FindNextTracePixel(map, trace, expected, isYoung);
        }
        if (!next) return;
        if (axisAlignedOnly && trace.Count() >= 5) {
            const double folded = std::fmod(line.angle, kPi / 2);
            if (folded > kPi / 20 && folded < 0.45 * kPi) return;
        }
        trace.Add(*next);
        if (trace.Count() >= 10 && trace.Count() % 5 != 0) {
            isYoung = false;
            tries = 3;
        } else {
            trace.Fit();
        }
        stepX = trace.Last().x >= trace.Last(1).x ? 1 : -1;
        stepY = trace.Last().y >= trace.Last(1).y ? 1 : -1;
    }
}

LineSegment MakeSegment(const Trace& trace) {
    const std::vector<POINT>& points = trace.Points();
    const Line& line = trace.GetLine();
    const auto [left, right] = std::minmax_element(
        points.begin(), points.end(), [](const POINT& a, const POINT& b) { return a.x < b.x; });
    const auto [top, bottom] = std::minmax_element(
        points.begin(), points.end(), [](const POINT& a, const POINT& b) { return a.y < b.y; });
    LineSegment segment{line.distance, line.angle};
    if (IsSteep(line.angle)) {
        segment.from = *bottom;
        segment.to = *top;
    } else {
        segment.from = line.angle < kPi / 2 ? *left : *right;
        segment.to = line.angle < kPi / 2 ? *right : *left;
    }
    segment.weight = static_cast<uint32_t>(points.size());
    return segment;
}

void AddEdgeSegment(std::vector<LineSegment>& segments, const Trace& trace, double dpi) {
    constexpr size_t kFewestPoints = 20;
    constexpr double kShortest = 2;  // mm
    if (trace.Count() < kFewestPoints) return;
    const LineSegment segment = MakeSegment(trace);
    const double length = std::hypot(segment.from.x - segment.to.x, segment.from.y - segment.to.y);
    if (length < kShortest * dpi / kMillimetresPerInch) return;
    const auto place = std::lower_bound(segments.begin(), segments.end(), segment, ComesBefore);
    segments.insert(place, segment);
}

// Follows the line through an edge pixel and its neighbour both ways.
void TraceLine(EdgeMap& map, const POINT& start, const POINT& second, double dpi,
               bool axisAlignedOnly, std::vector<LineSegment>& segments) {
    constexpr double kSameDirection = 0.0349065850398866;  // 2 degrees
    const auto limit = static_cast<size_t>(std::hypot(map.width, map.height));
    Line line{kPi / 2};
    if (second.y != start.y)
        // Rounded to single precision, a diagonal counts as flat.
        line.angle = static_cast<float>(std::atan((start.x - second.x) / (second.y - start.y)));
    line.distance = second.x * std::cos(line.angle) + second.y * std::sin(line.angle);

    const int stepX = second.x - start.x;
    Trace forward(start, second, line);
    ExtendTrace(map, forward, stepX, 1, limit, axisAlignedOnly);
    Trace backward(second, start, forward.GetLine());
    if (stepX != 0) ExtendTrace(map, backward, -stepX, start.y - second.y, limit, axisAlignedOnly);

    const bool goesBack = backward.Count() > 2;
    bool keepsForward = true;
    bool keepsBackward = goesBack;
    if (goesBack && std::abs(backward.GetLine().angle - forward.GetLine().angle) < kSameDirection) {
        if (forward.Count() + backward.Count() - 2 < limit) {
            for (size_t i = 2; i < backward.Count(); ++i) forward.Add(backward.Points()[i]);
            forward.Fit();
            keepsBackward = false;
        } else {
            keepsBackward = backward.Count() >= forward.Count();
            keepsForward = !keepsBackward;
        }
    }
    if (keepsForward) AddEdgeSegment(segments, forward, dpi);
    if (keepsBackward) AddEdgeSegment(segments, backward, dpi);
    for (const POINT& point : forward.Points()) map.At(point.x, point.y) = EdgeMap::kTraced;
    if (goesBack)
        for (const POINT& point : backward.Points()) map.At(point.x, point.y) = EdgeMap::kTraced;
}

std::optional<POINT> FindEdgeNeighbour(const EdgeMap& map, const POINT& point) {
    for (int32_t y = point.y - 1; y <= point.y + 1; ++y)
        for (int32_t x = point.x - 1; x <= point.x + 1; ++x)
            if (map.At(x, y) == EdgeMap::kEdge && !(POINT{x, y} == point)) return POINT{x, y};
    return {};
}

}  // namespace

std::vector<LineSegment> FindFrameCandidates(EdgeMap& map, double dpi, bool axisAlignedOnly,
                                             const FrameProgressCallback& progress) {
    std::vector<LineSegment> segments;
    for (int32_t y = 1; y < map.height - 1; ++y) {
        for (int32_t x = 1; x < map.width - 1; ++x) {
            if (map.At(x, y) != EdgeMap::kEdge) continue;
            if (const auto neighbour = FindEdgeNeighbour(map, {x, y}))
                TraceLine(map, {x, y}, *neighbour, dpi, axisAlignedOnly, segments);
        }
        if (progress && progress(double(y) / (map.height - 2))) break;
    }
    MergeNearDuplicateLines(segments);
    return segments;
}

}  // namespace qm
