#include "engine/sharpen/old_descreen_filter.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <numeric>

#include "engine/base/threads/parallel.h"
#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

constexpr int kBlock = 64;  // pixels that are summed up side by side

using Eight = float __attribute__((vector_size(32)));

// Sums of `kernel` over a row and its neighbours. Rows begin `side / 2` pixels left of the first
// result, and both they and `sums` have room for whole blocks.
QM_WIDE_VECTORS void ConvolveRow(const float* const* rows, const float* kernel, int side,
                                 int32_t width, float* sums) {
    for (int32_t x = 0; x < width; x += kBlock) {
        Eight block[kBlock / 8] = {};
        for (int k = 0; k < side; ++k) {
            for (int j = 0; j < side; ++j) {
                const float weight = kernel[k * side + j];
                for (int i = 0; i < kBlock / 8; ++i) {
                    Eight samples;
                    std::memcpy(&samples, rows[k] + x + j + 8 * i, sizeof(samples));
                    block[i] += weight * samples;
                }
            }
        }
        std::memcpy(sums + x, block, sizeof(block));
    }
}

size_t RoundUpToBlocks(int32_t width) {
    return (static_cast<size_t>(width) + kBlock - 1) / kBlock * kBlock;
}

// The rows of one plane that a result is made of, as numbers. Rows that the next result needs, too,
// stay where they are.
template <class Sample>
class LoadedRows {
 public:
    LoadedRows(const Rows<const Sample>& in, int radius)
        : m_in(in),
          m_radius(radius),
          m_step(RoundUpToBlocks(in.width) + 2 * static_cast<size_t>(radius)),
          m_memory(m_step * static_cast<size_t>(2 * radius + 1)),
          m_rows(2 * radius + 1) {}

    void SetPlane(int plane) {
        m_plane = plane;
        m_next = -m_radius;
    }

    // The rows from `m_radius` above `row` to as many below it. Rows must be asked for in order.
    const float* const* Around(int32_t row) {
        const int32_t top = row - m_radius;
        for (m_next = std::max(m_next, top); m_next <= row + m_radius; ++m_next)
            Load(m_next, Place(m_next));
        for (size_t i = 0; i < m_rows.size(); ++i) m_rows[i] = Place(top + static_cast<int32_t>(i));
        return m_rows.data();
    }

 private:
    // Each row has its place in turn; `row` is at least -`m_radius`.
    float* Place(int32_t row) {
        return m_memory.data() + m_step * (static_cast<size_t>(row + m_radius) % m_rows.size());
    }
    void Load(int32_t row, float* to) const {
        const Sample* const from = m_in.Row(std::clamp(row, 0, m_in.count - 1), m_plane);
        const int32_t width = m_in.width;
        std::fill_n(to, m_radius, from[0]);
        to += m_radius;
        for (int32_t x = 0; x < width; ++x) to[x] = from[x * m_in.pixelStep];
        std::fill_n(to + width, m_radius, from[(width - 1) * m_in.pixelStep]);
    }

    const Rows<const Sample> m_in;
    const int32_t m_radius;
    const size_t m_step;
    std::vector<float> m_memory;
    std::vector<const float*> m_rows;
    int m_plane = 0;
    int32_t m_next = 0;  // the first row that hasn't been loaded yet
};

template <class Sample>
void StoreRow(const float* sums, const Rows<Sample>& out, int32_t row, int plane) {
    constexpr float kMost = std::numeric_limits<Sample>::max();
    Sample* const to = out.Row(row, plane);
    for (int32_t x = 0; x < out.width; ++x)
        to[x * out.pixelStep] = static_cast<Sample>(std::clamp(sums[x], 0.0F, kMost));
}

}  // namespace

OldDescreenFilter::OldDescreenFilter(std::span<const double> kernel, int size)
    : m_radius(size / 2) {
    // Sums in single precision may end a little below the value of an even area.
    constexpr double kAboveRounding = 1 + 5e-6;
    for (const double weight : kernel)
        m_kernel.push_back(static_cast<float>(weight * kAboveRounding));
}

template <class Sample>
void OldDescreenFilter::Apply(const Rows<const Sample>& in, int32_t firstRow,
                              const Rows<Sample>& out) const {
    std::vector<int32_t> rows(out.count);
    std::iota(rows.begin(), rows.end(), firstRow);
    Apply(in, rows, out);
}

template <class Sample>
void OldDescreenFilter::Apply(const Rows<const Sample>& in, std::span<const int32_t> rows,
                              const Rows<Sample>& out) const {
    const int side = 2 * m_radius + 1;
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            LoadedRows<Sample> window(in, m_radius);
            std::vector<float> sums(RoundUpToBlocks(in.width));
            for (int plane = 0; plane < in.planes; ++plane) {
                window.SetPlane(plane);
                for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                    ConvolveRow(window.Around(rows[y]), m_kernel.data(), side, in.width,
                                sums.data());
                    StoreRow(sums.data(), out, y, plane);
                }
            }
        },
        side / 2);
}

template void OldDescreenFilter::Apply(const Rows<const uint8_t>&, int32_t,
                                       const Rows<uint8_t>&) const;
template void OldDescreenFilter::Apply(const Rows<const uint16_t>&, int32_t,
                                       const Rows<uint16_t>&) const;
template void OldDescreenFilter::Apply(const Rows<const uint8_t>&, std::span<const int32_t>,
                                       const Rows<uint8_t>&) const;
template void OldDescreenFilter::Apply(const Rows<const uint16_t>&, std::span<const int32_t>,
                                       const Rows<uint16_t>&) const;

}  // namespace qm
