#include "engine/retouch/dust/defect_map.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "platform/base/region.h"

namespace qm {

void ClearLabelsOutsideDustArea(const Rows<uint8_t>& labels, const Region* area) {
    if (!area) return;
    ParallelRows(
        labels.count,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                uint8_t* row = labels.Row(y);
                int32_t x = 0;
                for (const RECT& span : area->Spans(y)) {
                    const int32_t left = std::clamp(span.left, x, labels.width);
                    std::fill(row + x, row + left, uint8_t{kCleanPixel});
                    x = std::clamp(span.right, left, labels.width);
                }
                std::fill(row + x, row + labels.width, uint8_t{kCleanPixel});
            }
        },
        64);
}

namespace {

constexpr int32_t kPixelsTogether = 1 << 21;

// Half the width of the disc at each distance from its centre row.
std::vector<int32_t> DiscWidths(int32_t radius) {
    std::vector<int32_t> widths;
    for (int32_t dy = 0; dy <= radius; ++dy) {
        widths.push_back(static_cast<int32_t>(std::sqrt(radius * radius - dy * dy)));
    }
    return widths;
}

void GrowRow(const Rows<const uint8_t>& source, int32_t row, DefectLabel label,
             const std::vector<int32_t>& widths, uint8_t* out) {
    const auto radius = static_cast<int32_t>(widths.size()) - 1;
    for (int32_t dy = -radius; dy <= radius; ++dy) {
        if (row + dy < 0 || row + dy >= source.count) continue;
        const uint8_t* in = source.Row(row + dy);
        const uint8_t* const end = in + source.width;
        const int32_t reach = widths[std::abs(dy)];
        for (const uint8_t* found = in; (found = static_cast<const uint8_t*>(std::memchr(
                                             found, label, static_cast<size_t>(end - found))));) {
            const uint8_t* past = found + 1;
            while (past < end && *past == label) ++past;
            const auto left = std::max<int32_t>(static_cast<int32_t>(found - in) - reach, 0);
            const auto right =
                std::min<int32_t>(static_cast<int32_t>(past - in) + reach, source.width);
            std::fill(out + left, out + right, uint8_t{label});
            found = past;
            if (found == end) break;
        }
    }
}

}  // namespace

void DilateLabel(const Rows<uint8_t>& labels, DefectLabel label, int32_t radius) {
    if (radius < 1) return;
    const std::vector<int32_t> widths = DiscWidths(radius);
    const int32_t width = labels.width;
    const int32_t rowsTogether = std::max(kPixelsTogether / std::max(width, 1), radius);
    // The rows of a part as they were, with `radius` more on both sides.
    std::vector<uint8_t> before(size_t{1} * width * (rowsTogether + 2 * radius));
    const auto rowBefore = [&](int32_t row) { return before.data() + size_t{1} * width * row; };
    for (int32_t top = 0; top < labels.count; top += rowsTogether) {
        const int32_t bottom = std::min(top + rowsTogether, labels.count);
        const int32_t above = std::min(radius, top);
        // Those above have been changed already: they come from the part before.
        std::copy_n(rowBefore(rowsTogether + radius - above), size_t{1} * width * above,
                    rowBefore(radius - above));
        const int32_t end = std::min(bottom + radius, labels.count);
        for (int32_t y = top; y < end; ++y) {
            std::copy_n(labels.Row(y), width, rowBefore(y - top + radius));
        }
        const Rows<const uint8_t> source =
            PlanarRows<const uint8_t>(rowBefore(radius - above), width, end - top + above, 1);
        ParallelRows(
            bottom - top,
            [&](int64_t first, int64_t last) {
                for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                    GrowRow(source, y + above, label, widths, labels.Row(top + y));
                }
            },
            16);
    }
}

}  // namespace qm
