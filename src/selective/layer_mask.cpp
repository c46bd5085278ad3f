/*
 * Gives every pixel of a row a coverage from 0 to 255 that says how strongly a layer acts there.
 * Pixels inside the region's spans first get 255; with a feather, their distance to the nearest
 * pixel outside then lowers them to a ramp. The distances start at the feather width and are only
 * ever lowered, first by the gaps in the row's own band, then by bands above and below until the
 * region or the feather ends.
 */
#include "selective/layer_mask.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "platform/base/region.h"

namespace qm {
namespace {

// Distances of the pixels of one row to the outside of the region. The region is looked at band by
// band, because all rows of a band are alike.
class EdgeDistance {
 public:
    EdgeDistance(int32_t left, int32_t feather, std::span<uint16_t> distances)
        : m_left(left), m_feather(feather), m_distances(distances) {}

    // No pixel `rows` above or below belongs to the region.
    void AddEmptyRow(int32_t rows) { LowerTo(m_left, Right(), rows); }

    // The rectangles of a band whose nearest row is `rows` away.
    void AddBand(std::span<const RECT> rects, int32_t rows) {
        // Gaps start and end one feather beyond the row, because an edge outside the row can still
        // be near enough to lower pixels in it. The rectangles must come from left to right, as
        // each gap runs from one right edge to the next left one.
        int64_t gapLeft = int64_t{m_left} - m_feather;
        for (const RECT& rect : rects) {
            AddGap(gapLeft, rect.left, rows);
            gapLeft = rect.right;
        }
        AddGap(gapLeft, Right() + m_feather, rows);
    }

 private:
    int64_t Right() const { return int64_t{m_left} + static_cast<int64_t>(m_distances.size()); }

    void LowerTo(int64_t first, int64_t last, int32_t distance) {
        first = std::max<int64_t>(first, m_left);
        last = std::min(last, Right());
        // Fits, because callers pass less than the feather, which is cut to 65535 beforehand.
        const auto limit = static_cast<uint16_t>(distance);
        for (int64_t x = first; x < last; ++x) {
            uint16_t& value = m_distances[x - m_left];
            value = std::min(value, limit);
        }
    }

    // Pixels beside a gap are as far from it as they are away in columns or rows, whichever is
    // more.
    void AddGap(int64_t left, int64_t right, int32_t rows) {
        if (left >= right) return;
        // A gap of columns 10 to 13 that is 2 rows away gives 2 to columns 8 to 15; the loop then
        // gives 3 to columns 7 and 16, and so on outwards.
        LowerTo(left - rows, right + rows, rows);
        for (int32_t distance = std::max(rows, 0) + 1; distance < m_feather; ++distance) {
            const int64_t before = left - distance;
            const int64_t behind = right + distance - 1;
            // Both sides have left the row and only move further away.
            if (before < m_left && behind >= Right()) break;
            LowerTo(before, before + 1, distance);
            LowerTo(behind, behind + 1, distance);
        }
    }

    int32_t m_left;
    int32_t m_feather;
    std::span<uint16_t> m_distances;
};

size_t BandStart(const std::vector<RECT>& rects, size_t index) {
    while (index > 0 && rects[index - 1].top == rects[index].top) --index;
    return index;
}
size_t BandEnd(const std::vector<RECT>& rects, size_t index) {
    const int32_t top = rects[index].top;
    while (index < rects.size() && rects[index].top == top) ++index;
    return index;
}

// `spans` must be a part of `region.Rects()` itself and not empty: its address gives the index
// from which the neighbouring bands are found.
void MeasureEdgeDistances(const Region& region, PixelPlace place, int32_t feather,
                          std::span<const RECT> spans, std::span<uint16_t> distances) {
    const std::vector<RECT>& rects = region.Rects();
    EdgeDistance edge(place.x, feather, distances);
    edge.AddBand(spans, 0);
    const size_t first = static_cast<size_t>(spans.data() - rects.data());

    // Upwards, until the region or the feather ends.
    int32_t top = spans.front().top;
    for (size_t end = first; place.y - top + 1 < feather;) {
        // The nearest row above the band is `top - 1`. For row 10 in a band that starts at 8, this
        // is row 7, so 3 rows away.
        const int32_t rows = place.y - top + 1;
        // A space between two bands is a row wholly outside. Nothing beyond it can be nearer, so
        // the search ends there.
        if (end == 0 || rects[end - 1].bottom != top) {
            edge.AddEmptyRow(rows);
            break;
        }
        const size_t start = BandStart(rects, end - 1);
        edge.AddBand(std::span(rects).subspan(start, end - start), rows);
        top = rects[start].top;
        end = start;
    }
    int32_t bottom = spans.front().bottom;
    for (size_t start = first + spans.size(); bottom - place.y < feather;) {
        // `bottom` is already the first row below the band, so nothing is added here.
        const int32_t rows = bottom - place.y;
        if (start == rects.size() || rects[start].top != bottom) {
            edge.AddEmptyRow(rows);
            break;
        }
        const size_t end = BandEnd(rects, start);
        edge.AddBand(std::span(rects).subspan(start, end - start), rows);
        bottom = rects[start].bottom;
        start = end;
    }
}

}  // namespace

bool LayerMask::FillCoverage(PixelPlace place, std::span<uint8_t> coverage) const {
    if (region == nullptr) {
        std::ranges::fill(coverage, uint8_t{255});
        return true;
    }
    std::ranges::fill(coverage, uint8_t{0});
    const std::span<const RECT> spans = region->Spans(place.y);
    const int64_t right = int64_t{place.x} + static_cast<int64_t>(coverage.size());
    bool any = false;
    for (const RECT& span : spans) {
        const int64_t from = std::max(span.left, place.x);
        const int64_t to = std::min<int64_t>(span.right, right);
        if (from >= to) continue;
        std::fill(coverage.begin() + (from - place.x), coverage.begin() + (to - place.x),
                  uint8_t{255});
        any = true;
    }
    // With a feather of 1 each inner pixel would get 255 anyway, as its distance is at least 1.
    if (!any || feather <= 1) return any;

    const int32_t width = std::min<int32_t>(feather, std::numeric_limits<uint16_t>::max());
    std::vector<uint16_t> distances(coverage.size(), static_cast<uint16_t>(width));
    MeasureEdgeDistances(*region, place, width, spans, distances);
    for (size_t i = 0; i < coverage.size(); ++i) {
        // With a feather of 4, the pixels from the edge inwards get 63, 127, 191 and 255. Above
        // 255 the outermost ones round to 0, and the result is still true.
        if (coverage[i] != 0) coverage[i] = static_cast<uint8_t>(distances[i] * 255 / width);
    }
    return true;
}

}  // namespace qm
