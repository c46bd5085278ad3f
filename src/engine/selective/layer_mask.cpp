#include "engine/selective/layer_mask.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <vector>

#include "engine/base/threads/vector_code.h"
#include "platform/base/region.h"

namespace qm {
namespace {

// Loops run over whole blocks of this many pixels, a fixed number that the compiler turns into
// vectors.
constexpr int32_t kBlock = 32;

// Distances of the pixels of one row to the outside of the region: as far as they are away in
// columns or rows, whichever is more. All rows of a band are alike, so only its nearest row counts.
// Most pixels are farther inside than the soft edge is wide; blocks of such pixels are never
// touched.
class EdgeDistance {
 public:
    // `spans` are the parts of the row that lie in the region; nothing else is measured.
    EdgeDistance(PixelPlace place, size_t width, int32_t feather, std::span<const RECT> spans)
        : m_left(place.x),
          m_right(int64_t{place.x} + static_cast<int64_t>(width)),
          m_feather(feather),
          m_spans(spans),
          m_touched((width + kBlock - 1) / kBlock),
          m_distances(std::make_unique_for_overwrite<uint16_t[]>(m_touched.size() * kBlock)) {}

    // The rectangles of a band whose nearest row is `rows` away; none for rows outside the region.
    void AddBand(std::span<const RECT> rects, int32_t rows) {
        constexpr int64_t kFar = std::numeric_limits<int32_t>::max();
        size_t span = 0;
        int64_t gapLeft = -kFar;
        for (size_t i = 0; i <= rects.size(); ++i) {
            const int64_t gapRight = i < rects.size() ? rects[i].left : kFar;
            // Spans that end before this gap is felt are out of reach of the next ones too.
            while (span < m_spans.size() && m_spans[span].right <= gapLeft - m_feather) ++span;
            for (size_t near = span;
                 near < m_spans.size() && m_spans[near].left < gapRight + m_feather; ++near)
                AddGap(m_spans[near], gapLeft, gapRight, rows);
            if (i < rects.size()) gapLeft = rects[i].right;
        }
    }

    // Turns the 255 of pixels near the edge into their share of the way inside.
    QM_WIDE_VECTORS void SoftenCoverage(std::span<uint8_t> coverage) const {
        const auto full = static_cast<float>(m_feather);
        // Product and quotient are exact enough that cutting gives the whole part.
        const auto share = [full](uint16_t distance) {
            return static_cast<uint8_t>(
                static_cast<int32_t>(static_cast<float>(distance * 255) / full));
        };
        for (size_t block = 0; block < m_touched.size(); ++block) {
            if (!m_touched[block]) continue;
            const uint16_t* distances = &m_distances[block * kBlock];
            uint8_t* values = &coverage[block * kBlock];
            if (const size_t left = coverage.size() - block * kBlock; left < kBlock) {
                for (size_t i = 0; i < left; ++i) values[i] &= share(distances[i]);
            } else {
                for (int32_t i = 0; i < kBlock; ++i) values[i] &= share(distances[i]);
            }
        }
    }

 private:
    void AddGap(const RECT& span, int64_t left, int64_t right, int32_t rows) {
        const int64_t first = std::max(span.left, m_left);
        const int64_t last = std::min<int64_t>(span.right, m_right);
        const auto lower = [&](int64_t from, int64_t to, int64_t value, int32_t step) {
            const int64_t start = std::max(from, first);
            const int64_t end = std::min(to, last);
            if (start >= end) return;
            // Distances rise by no more than 1 from pixel to pixel: where the lowest value of a
            // slope changes nothing, the others don't either.
            const int64_t lowest = step < 0 ? end - 1 : start;
            if (step != 0 && DistanceAt(lowest) <= value + (lowest - from) * step) return;
            LowerTo(static_cast<int32_t>(start - m_left), static_cast<int32_t>(end - m_left),
                    static_cast<int32_t>(value + (start - from) * step), step);
        };
        // Towards the gap, above or below it, and away from it.
        lower(left - m_feather + 1, left - rows, m_feather - 1, -1);
        lower(left - rows, right + rows, rows, 0);
        lower(right + rows, right + m_feather - 1, rows + 1, 1);
    }

    int32_t DistanceAt(int64_t x) const {
        const auto place = static_cast<size_t>(x - m_left);
        return m_touched[place / kBlock] ? m_distances[place] : m_feather;
    }

    // Lowers the distances from place `first` on to `value`, `value + step` and so on.
    void LowerTo(int32_t first, int32_t last, int32_t value, int32_t step) {
        for (int32_t block = first / kBlock; block * kBlock < last; ++block) {
            const int32_t start = block * kBlock;
            uint16_t* distances = &m_distances[start];
            if (!m_touched[block]) {
                m_touched[block] = true;
                std::fill_n(distances, kBlock, static_cast<uint16_t>(m_feather));
            }
            const auto from = static_cast<int16_t>(std::max(first, start) - start);
            const auto to = static_cast<int16_t>(std::min(last - start, kBlock));
            const int32_t valueAtStart = value + (start - first) * step;
            for (int16_t i = 0; i < kBlock; ++i) {
                const auto lower = static_cast<uint16_t>(valueAtStart + i * step);
                const uint16_t outside = (i < from) | (i >= to) ? 0xFFFF : 0;
                distances[i] = std::min<uint16_t>(distances[i], lower | outside);
            }
        }
    }

    int32_t m_left;
    int64_t m_right;
    int32_t m_feather;
    std::span<const RECT> m_spans;
    std::vector<uint8_t> m_touched;  // for each block, whether its distances are set
    std::unique_ptr<uint16_t[]> m_distances;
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

void AddBandsInReach(EdgeDistance& edge, const Region& region, PixelPlace place, int32_t feather,
                     std::span<const RECT> spans) {
    const std::vector<RECT>& rects = region.Rects();
    edge.AddBand(spans, 0);
    const size_t first = static_cast<size_t>(spans.data() - rects.data());

    // Upwards, until the region or the feather ends.
    int32_t top = spans.front().top;
    for (size_t end = first; place.y - top + 1 < feather;) {
        const int32_t rows = place.y - top + 1;
        if (end == 0 || rects[end - 1].bottom != top) {
            edge.AddBand({}, rows);
            break;
        }
        const size_t start = BandStart(rects, end - 1);
        edge.AddBand(std::span(rects).subspan(start, end - start), rows);
        top = rects[start].top;
        end = start;
    }
    int32_t bottom = spans.front().bottom;
    for (size_t start = first + spans.size(); bottom - place.y < feather;) {
        const int32_t rows = bottom - place.y;
        if (start == rects.size() || rects[start].top != bottom) {
            edge.AddBand({}, rows);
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
    if (!any || feather <= 1) return any;

    const int32_t width = std::min<int32_t>(feather, std::numeric_limits<uint16_t>::max());
    EdgeDistance edge(place, coverage.size(), width, spans);
    AddBandsInReach(edge, *region, place, width, spans);
    edge.SoftenCoverage(coverage);
    return true;
}

}  // namespace qm
