#include "engine/retouch/dust/busy_areas.h"

#include <algorithm>
#include <vector>

#include "engine/retouch/dust/defect_map.h"

namespace qm {
namespace {

template <class Sample>
class ColumnSums {
 public:
    explicit ColumnSums(const Rows<const Sample>& image)
        : m_image(image), m_sums(image.width), m_squares(image.width) {}

    // `sign` -1 takes the row away again.
    void Add(int32_t row, int32_t sign) {
        constexpr int kDivisor = sizeof(Sample) == 2 ? 256 : 1;
        const Sample* red = m_image.Row(row);
        const ptrdiff_t step = m_image.planeStep;
        for (int32_t x = 0; x < m_image.width; ++x) {
            const int32_t value =
                m_image.planes == 3 ? (red[x] + red[x + step] + red[x + 2 * step]) / (3 * kDivisor)
                                    : red[x] / kDivisor;
            m_sums[x] += sign * value;
            m_squares[x] += sign * value * value;
        }
    }

    // Variance / 10 of the columns left .. right - 1 over the rows that were added.
    int64_t Contrast(int32_t left, int32_t right, int32_t rows) const {
        int64_t sum = 0;
        int64_t squares = 0;
        for (int32_t x = left; x < right; ++x) {
            sum += m_sums[x];
            squares += m_squares[x];
        }
        const int64_t pixels = int64_t{rows} * (right - left);
        const int64_t mean = sum / pixels;
        return std::min<int64_t>((squares - pixels * mean * mean) / (10 * pixels), 255);
    }

 private:
    const Rows<const Sample> m_image;
    std::vector<int32_t> m_sums;
    std::vector<int32_t> m_squares;
};

// Near the sides the square is narrower, around the pixel or up to the side.
void FindColumns(int32_t x, int32_t width, int32_t half, int32_t& left, int32_t& right) {
    if (x < half) {
        left = 0;
        right = std::min(2 * x + 1, width);
    } else if (x >= width - half) {
        left = std::max(width - 2 * (width - x), 0);
        right = width;
    } else {
        left = x - half;
        right = x + half;
    }
}

}  // namespace

template <class Sample>
bool RejectBusyAreas(const Rows<const Sample>& image, const Rows<uint8_t>& labels, int32_t window,
                     int32_t border, int32_t limit, const PassProgress& progress) {
    const int32_t half = window / 2;
    const int32_t rows = std::min(window, image.count);
    const auto topOf = [&](int32_t row) { return std::clamp(row - half, 0, image.count - rows); };
    return progress.ForRows(
        image.count, image.width,
        [&](int64_t first, int64_t last) {
            first = std::max<int64_t>(first, border + 1);
            last = std::min<int64_t>(last, image.count - border - 1);
            ColumnSums<Sample> columns(image);
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                const int32_t top = topOf(y);
                if (y == first) {
                    for (int32_t row = top; row < top + rows; ++row) columns.Add(row, 1);
                } else if (top != topOf(y - 1)) {
                    columns.Add(top - 1, -1);
                    columns.Add(top + rows - 1, 1);
                }
                uint8_t* label = labels.Row(y);
                for (int32_t x = 0; x < image.width; ++x) {
                    if (label[x] == kCleanPixel) continue;
                    int32_t left = 0;
                    int32_t right = 0;
                    FindColumns(x, image.width, half, left, right);
                    if (columns.Contrast(left, right, rows) >= limit) label[x] = kRejectedPixel;
                }
            }
        },
        256);
}

template bool RejectBusyAreas(const Rows<const uint8_t>&, const Rows<uint8_t>&, int32_t, int32_t,
                              int32_t, const PassProgress&);
template bool RejectBusyAreas(const Rows<const uint16_t>&, const Rows<uint8_t>&, int32_t, int32_t,
                              int32_t, const PassProgress&);

}  // namespace qm
