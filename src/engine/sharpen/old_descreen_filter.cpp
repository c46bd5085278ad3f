#include "engine/sharpen/old_descreen_filter.h"

#include <algorithm>
#include <cstring>

#include "engine/base/parallel.h"
#include "engine/base/vector_code.h"
#include "engine/image/progress.h"

namespace qm {
namespace {

constexpr int kDescreeningText = 12;
constexpr int32_t kRowsPerStep = 64;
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
    const int side = 2 * m_radius + 1;
    const int32_t width = in.width;
    const int32_t blocks = (width + kBlock - 1) / kBlock * kBlock;
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            const size_t step = size_t(blocks) + 2 * m_radius;
            std::vector<float> memory(step * side);
            std::vector<float> sums(blocks);
            std::vector<float*> rows(side);
            for (int plane = 0; plane < in.planes; ++plane) {
                const auto load = [&](int32_t row, float* to) {
                    row = std::clamp(row, 0, in.count - 1);
                    for (int32_t x = -m_radius; x < width + m_radius; ++x) {
                        to[x + m_radius] = in.At(std::clamp(x, 0, width - 1), row, plane);
                    }
                };
                const int32_t start = firstRow + int32_t(first);
                for (int k = 0; k < side; ++k) {
                    rows[k] = memory.data() + k * step;
                    load(start - m_radius + k, rows[k]);
                }
                for (int32_t y = int32_t(first); y < last; ++y) {
                    if (y > first) {
                        std::rotate(rows.begin(), rows.begin() + 1, rows.end());
                        load(firstRow + y + m_radius, rows.back());
                    }
                    ConvolveRow(rows.data(), m_kernel.data(), side, width, sums.data());
                    for (int32_t x = 0; x < width; ++x) {
                        out.At(x, y, plane) = Sample(std::clamp(sums[x], 0.0F, float(Sample(-1))));
                    }
                }
            }
        },
        side / 2);
}

template <class Sample>
bool OldDescreenFilter::Run(const Rows<const Sample>& in, const Rows<Sample>& out,
                            const std::atomic<bool>* cancel) const {
    const ProgressScope progress(kDescreeningText);
    bool stopped = false;
    for (int32_t row = 0; row < out.count && !stopped; row += kRowsPerStep) {
        Apply(in, row, out.Part(row, std::min(kRowsPerStep, out.count - row)));
        stopped = StepProgress(row, out.count) || (cancel && *cancel);
    }
    return !stopped;
}

template void OldDescreenFilter::Apply(const Rows<const uint8_t>&, int32_t,
                                       const Rows<uint8_t>&) const;
template void OldDescreenFilter::Apply(const Rows<const uint16_t>&, int32_t,
                                       const Rows<uint16_t>&) const;
template bool OldDescreenFilter::Run(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                     const std::atomic<bool>*) const;
template bool OldDescreenFilter::Run(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                     const std::atomic<bool>*) const;

}  // namespace qm
