#include "platform/base/region.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace qm {
namespace {

// Coordinates stay inside these limits, so that widths and heights always fit into 32 bits.
constexpr int64_t kLimit = (int64_t{1} << 30) - 1;

int32_t Limited(int64_t value) { return static_cast<int32_t>(std::clamp(value, -kLimit, kLimit)); }

int32_t Rounded(double value) {
    return static_cast<int32_t>(
        std::floor(std::clamp(value, -double(kLimit), double(kLimit)) + 0.5));
}

struct Span {
    int32_t left;
    int32_t right;
};

constexpr size_t kStoredHeaderSize = 32;
constexpr int32_t kStoredRectangles = 1;

// Which pixels an operation keeps: bit (in a) + 2 * (in b).
enum Operation : unsigned {
    kUnion = 0b1110,
    kIntersection = 0b1000,
    kDifference = 0b0010,
    kXor = 0b0110
};

// The pixels of one row that the operation keeps. Spans of each input are apart and in order.
void CombineSpans(std::span<const RECT> a, std::span<const RECT> b, Operation operation,
                  std::vector<Span>& out) {
    out.clear();
    const size_t edgesA = 2 * a.size();
    const size_t edgesB = 2 * b.size();
    auto edge = [](std::span<const RECT> rects, size_t i) {
        return i % 2 ? rects[i / 2].right : rects[i / 2].left;
    };
    size_t i = 0;
    size_t j = 0;
    bool inside = false;
    while (i < edgesA || j < edgesB) {
        const int32_t x = i == edgesA   ? edge(b, j)
                          : j == edgesB ? edge(a, i)
                                        : std::min(edge(a, i), edge(b, j));
        if (i < edgesA && edge(a, i) == x) ++i;
        if (j < edgesB && edge(b, j) == x) ++j;
        const bool keep = operation >> (i % 2 + 2 * (j % 2)) & 1;
        if (keep == inside) continue;
        if (keep)
            out.push_back({x, x});
        else
            out.back().right = x;
        inside = keep;
    }
}

size_t BandEnd(const std::vector<RECT>& rects, size_t start) {
    size_t end = start;
    while (end < rects.size() && rects[end].top == rects[start].top) ++end;
    return end;
}

}  // namespace

// Takes bands from top to bottom and joins equal neighbours, so that equal areas have equal lists.
class RegionBuilder {
 public:
    void Add(int32_t top, int32_t bottom, std::span<const Span> spans) {
        if (top >= bottom || spans.empty()) return;
        if (m_region.m_rects.size() - m_band == spans.size() &&
            m_region.m_rects[m_band].bottom == top &&
            std::equal(spans.begin(), spans.end(), m_region.m_rects.begin() + m_band,
                       [](const Span& span, const RECT& rect) {
                           return span.left == rect.left && span.right == rect.right;
                       })) {
            for (size_t i = m_band; i < m_region.m_rects.size(); ++i)
                m_region.m_rects[i].bottom = bottom;
            return;
        }
        m_band = m_region.m_rects.size();
        for (const Span& span : spans)
            m_region.m_rects.push_back({span.left, top, span.right, bottom});
    }
    Region Take() { return std::move(m_region); }

    static Region Combine(const std::vector<RECT>& a, const std::vector<RECT>& b,
                          Operation operation);
    // Builds the region again after a change that keeps the order of bands and spans.
    template <class MapX, class MapY>
    static Region Map(const std::vector<RECT>& rects, MapX mapX, MapY mapY);

 private:
    Region m_region;
    size_t m_band = 0;  // where the last band starts
};

Region RegionBuilder::Combine(const std::vector<RECT>& a, const std::vector<RECT>& b,
                              Operation operation) {
    RegionBuilder builder;
    std::vector<Span> spans;
    size_t i = 0;
    size_t j = 0;
    size_t endI = BandEnd(a, 0);
    size_t endJ = BandEnd(b, 0);
    int32_t y = Limited(INT64_MIN);
    while (i < a.size() || j < b.size()) {
        const bool inA = i < a.size() && a[i].top <= y;
        const bool inB = j < b.size() && b[j].top <= y;
        int32_t next = Limited(INT64_MAX);
        if (i < a.size()) next = std::min(next, inA ? a[i].bottom : a[i].top);
        if (j < b.size()) next = std::min(next, inB ? b[j].bottom : b[j].top);
        if (inA || inB) {
            CombineSpans(std::span(a).subspan(i, inA ? endI - i : 0),
                         std::span(b).subspan(j, inB ? endJ - j : 0), operation, spans);
            builder.Add(y, next, spans);
        }
        y = next;
        if (inA && a[i].bottom == y) endI = BandEnd(a, i = endI);
        if (inB && b[j].bottom == y) endJ = BandEnd(b, j = endJ);
    }
    return builder.Take();
}

template <class MapX, class MapY>
Region RegionBuilder::Map(const std::vector<RECT>& rects, MapX mapX, MapY mapY) {
    RegionBuilder builder;
    std::vector<Span> spans;
    for (size_t i = 0; i < rects.size();) {
        const size_t end = BandEnd(rects, i);
        const int32_t top = mapY(rects[i].top);
        const int32_t bottom = mapY(rects[i].bottom);
        spans.clear();
        for (; i < end; ++i) {
            const Span span{mapX(rects[i].left), mapX(rects[i].right)};
            if (span.left >= span.right) continue;
            if (!spans.empty() && spans.back().right >= span.left)
                spans.back().right = span.right;
            else
                spans.push_back(span);
        }
        builder.Add(top, bottom, spans);
    }
    return builder.Take();
}

Region::Region(const RECT& rect) {
    const RECT limited{Limited(rect.left), Limited(rect.top), Limited(rect.right),
                       Limited(rect.bottom)};
    if (limited.left < limited.right && limited.top < limited.bottom) m_rects.push_back(limited);
}

Region Region::FromRects(std::span<const RECT> rects) {
    std::vector<RECT> sorted;
    std::vector<int32_t> rows;
    sorted.reserve(rects.size());
    for (const RECT& rect : rects) {
        const Region one(rect);
        if (one.IsEmpty()) continue;
        sorted.push_back(one.m_rects[0]);
        rows.push_back(one.m_rects[0].top);
        rows.push_back(one.m_rects[0].bottom);
    }
    std::sort(sorted.begin(), sorted.end(),
              [](const RECT& a, const RECT& b) { return a.top < b.top; });
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());

    RegionBuilder builder;
    std::vector<RECT> active;  // rectangles that cross the current rows, by their left edge
    std::vector<Span> spans;
    const auto byLeft = [](const RECT& a, const RECT& b) { return a.left < b.left; };
    size_t next = 0;
    for (size_t i = 0; i + 1 < rows.size(); ++i) {
        std::erase_if(active, [&](const RECT& rect) { return rect.bottom <= rows[i]; });
        const auto old = static_cast<ptrdiff_t>(active.size());
        while (next < sorted.size() && sorted[next].top == rows[i])
            active.push_back(sorted[next++]);
        std::sort(active.begin() + old, active.end(), byLeft);
        std::inplace_merge(active.begin(), active.begin() + old, active.end(), byLeft);
        spans.clear();
        for (const RECT& rect : active) {
            if (!spans.empty() && rect.left <= spans.back().right)
                spans.back().right = std::max(spans.back().right, rect.right);
            else
                spans.push_back({rect.left, rect.right});
        }
        builder.Add(rows[i], rows[i + 1], spans);
    }
    return builder.Take();
}

Region Region::FromPolygon(std::span<const POINT> points, FillRule rule) {
    if (points.size() < 3) return {};
    struct Edge {
        int32_t top;
        int32_t bottom;
        double x;  // at the centre of row `top`
        double step;
        int direction;
    };
    std::vector<Edge> edges;
    int32_t bottom = Limited(INT64_MIN);
    for (size_t i = 0; i < points.size(); ++i) {
        POINT a{Limited(points[i].x), Limited(points[i].y)};
        POINT b{Limited(points[(i + 1) % points.size()].x),
                Limited(points[(i + 1) % points.size()].y)};
        if (a.y == b.y) continue;
        const int direction = a.y < b.y ? 1 : -1;
        if (direction < 0) std::swap(a, b);
        const double step = (double(b.x) - a.x) / (double(b.y) - a.y);
        edges.push_back({a.y, b.y, a.x + step / 2, step, direction});
        bottom = std::max(bottom, b.y);
    }
    std::sort(edges.begin(), edges.end(),
              [](const Edge& a, const Edge& b) { return a.top < b.top; });

    RegionBuilder builder;
    std::vector<Edge> active;
    std::vector<std::pair<double, int>> crossings;
    std::vector<Span> spans;
    size_t next = 0;
    for (int32_t y = edges.empty() ? bottom : edges[0].top; y < bottom; ++y) {
        std::erase_if(active, [&](const Edge& edge) { return edge.bottom <= y; });
        while (next < edges.size() && edges[next].top == y) active.push_back(edges[next++]);
        crossings.clear();
        for (const Edge& edge : active)
            crossings.emplace_back(edge.x + edge.step * (double(y) - edge.top), edge.direction);
        std::sort(crossings.begin(), crossings.end());
        spans.clear();
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += rule == FillRule::kWinding ? crossings[i].second : (i % 2 ? -1 : 1);
            if (winding == 0) continue;
            // The first pixel centre at or right of a crossing belongs to what follows it.
            const Span span{static_cast<int32_t>(std::ceil(crossings[i].first - 0.5)),
                            static_cast<int32_t>(std::ceil(crossings[i + 1].first - 0.5))};
            if (span.left >= span.right) continue;
            if (!spans.empty() && spans.back().right >= span.left)
                spans.back().right = std::max(spans.back().right, span.right);
            else
                spans.push_back(span);
        }
        builder.Add(y, y + 1, spans);
    }
    return builder.Take();
}

std::optional<Region> Region::FromStored(std::span<const uint8_t> data) {
    std::array<int32_t, 8> header;
    if (data.size() < kStoredHeaderSize) return {};
    std::memcpy(header.data(), data.data(), kStoredHeaderSize);
    const auto [headerSize, type, count, byteCount, left, top, right, bottom] = header;
    const size_t rectBytes = data.size() - kStoredHeaderSize;
    if (headerSize != int32_t{kStoredHeaderSize} || type != kStoredRectangles || count < 0 ||
        static_cast<size_t>(count) > rectBytes / sizeof(RECT))
        return {};
    // Some writers leave the byte count at zero.
    if (byteCount != 0 && byteCount != count * int64_t{sizeof(RECT)}) return {};
    std::vector<RECT> rects(count);
    if (count > 0)
        std::memcpy(rects.data(), data.data() + kStoredHeaderSize, rects.size() * sizeof(RECT));
    for (size_t i = 0; i < rects.size(); ++i) {
        const RECT& rect = rects[i];
        if (rect.left >= rect.right || rect.top >= rect.bottom || rect.left < -kLimit ||
            rect.top < -kLimit || rect.right > kLimit || rect.bottom > kLimit)
            return {};
        if (i == 0) continue;
        const RECT& last = rects[i - 1];
        const bool sameBand = last.top == rect.top && last.bottom == rect.bottom;
        if (sameBand ? rect.left < last.right : rect.top < last.bottom) return {};
    }
    const auto same = [](int32_t value) { return value; };
    return RegionBuilder::Map(rects, same, same);
}

std::vector<uint8_t> Region::ToStored() const {
    const auto byteCount = static_cast<int32_t>(m_rects.size() * sizeof(RECT));
    const RECT bounds = Bounds();
    const std::array<int32_t, 8> header{int32_t{kStoredHeaderSize},
                                        kStoredRectangles,
                                        static_cast<int32_t>(m_rects.size()),
                                        byteCount,
                                        bounds.left,
                                        bounds.top,
                                        bounds.right,
                                        bounds.bottom};
    std::vector<uint8_t> data(kStoredHeaderSize + m_rects.size() * sizeof(RECT));
    std::memcpy(data.data(), header.data(), kStoredHeaderSize);
    if (!m_rects.empty())
        std::memcpy(data.data() + kStoredHeaderSize, m_rects.data(), m_rects.size() * sizeof(RECT));
    return data;
}

RECT Region::Bounds() const {
    if (m_rects.empty()) return {};
    RECT bounds = m_rects.front();
    bounds.bottom = m_rects.back().bottom;
    for (const RECT& rect : m_rects) {
        bounds.left = std::min(bounds.left, rect.left);
        bounds.right = std::max(bounds.right, rect.right);
    }
    return bounds;
}

std::span<const RECT> Region::Spans(int32_t y) const {
    const auto first = std::partition_point(m_rects.begin(), m_rects.end(),
                                            [y](const RECT& rect) { return rect.bottom <= y; });
    const auto last =
        std::partition_point(first, m_rects.end(), [y](const RECT& rect) { return rect.top <= y; });
    return {first, last};
}

bool Region::Contains(int32_t x, int32_t y) const {
    const auto spans = Spans(y);
    const auto span = std::partition_point(spans.begin(), spans.end(),
                                           [x](const RECT& rect) { return rect.right <= x; });
    return span != spans.end() && span->left <= x;
}

bool Region::Intersects(const RECT& rect) const {
    if (rect.left >= rect.right || rect.top >= rect.bottom) return false;
    auto next = std::partition_point(m_rects.begin(), m_rects.end(),
                                     [&](const RECT& r) { return r.bottom <= rect.top; });
    for (; next != m_rects.end() && next->top < rect.bottom; ++next)
        if (next->left < rect.right && next->right > rect.left) return true;
    return false;
}

Region& Region::operator|=(const Region& other) {
    return *this = RegionBuilder::Combine(m_rects, other.m_rects, kUnion);
}
Region& Region::operator&=(const Region& other) {
    return *this = RegionBuilder::Combine(m_rects, other.m_rects, kIntersection);
}
Region& Region::operator-=(const Region& other) {
    return *this = RegionBuilder::Combine(m_rects, other.m_rects, kDifference);
}
Region& Region::operator^=(const Region& other) {
    return *this = RegionBuilder::Combine(m_rects, other.m_rects, kXor);
}

void Region::Offset(int32_t dx, int32_t dy) {
    *this = RegionBuilder::Map(
        m_rects, [dx](int32_t x) { return Limited(int64_t{x} + dx); },
        [dy](int32_t y) { return Limited(int64_t{y} + dy); });
}

void Region::Scale(float factorX, float factorY) {
    *this = RegionBuilder::Map(
        m_rects, [factorX](int32_t x) { return Rounded(double(x) * factorX); },
        [factorY](int32_t y) { return Rounded(double(y) * factorY); });
}

void Region::MirrorX(int32_t left, int32_t right) {
    const int64_t sum = int64_t{left} + right;
    // Within a band the spans come in reverse order afterwards.
    for (size_t start = 0; start < m_rects.size();) {
        const size_t end = BandEnd(m_rects, start);
        std::reverse(m_rects.begin() + start, m_rects.begin() + end);
        start = end;
    }
    for (RECT& rect : m_rects) {
        const int32_t oldLeft = rect.left;
        rect.left = Limited(sum - rect.right);
        rect.right = Limited(sum - oldLeft);
    }
}

void Region::MirrorY(int32_t top, int32_t bottom) {
    const int64_t sum = int64_t{top} + bottom;
    MirrorX(0, 0);
    std::reverse(m_rects.begin(), m_rects.end());
    for (RECT& rect : m_rects)
        rect = {-rect.right, Limited(sum - rect.bottom), -rect.left, Limited(sum - rect.top)};
}

void Region::SwapAxes() {
    for (RECT& rect : m_rects) rect = {rect.top, rect.left, rect.bottom, rect.right};
    *this = FromRects(m_rects);
}

Region Region::Shrunk(int32_t width) const {
    if (width <= 0 || IsEmpty()) return *this;
    // Spans of a row never touch, so shortening them is exact; the second turn does the columns.
    Region result = *this;
    for (int turn = 0; turn < 2; ++turn) {
        RegionBuilder builder;
        std::vector<Span> spans;
        for (size_t i = 0; i < result.m_rects.size();) {
            const size_t end = BandEnd(result.m_rects, i);
            const RECT band = result.m_rects[i];
            spans.clear();
            for (; i < end; ++i) {
                const RECT& rect = result.m_rects[i];
                if (int64_t{rect.right} - rect.left > int64_t{2} * width)
                    spans.push_back({rect.left + width, rect.right - width});
            }
            builder.Add(band.top, band.bottom, spans);
        }
        result = builder.Take();
        result.SwapAxes();
    }
    return result;
}

}  // namespace qm
