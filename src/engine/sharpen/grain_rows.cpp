#include "engine/sharpen/grain_rows.h"

#include <algorithm>

#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

constexpr int kBorder = 3;

// Adds two rows to the sums of the next smaller block.
template <class Sample>
QM_WIDE_VECTORS void AddRowPair(const Sample* __restrict above, const Sample* __restrict below,
                                int32_t width, const double* __restrict smallerSums,
                                const double* __restrict smallerSquares, double* __restrict sums,
                                double* __restrict squares) {
    for (int32_t x = 0; x < width; ++x) {
        const double a = above[x];
        const double b = below[x];
        sums[x] = smallerSums[x] + a + b;
        squares[x] = smallerSquares[x] + a * a + b * b;
    }
}

template <class Sample>
QM_WIDE_VECTORS void CopyRow(const Sample* __restrict row, int32_t width, double* __restrict sums,
                             double* __restrict squares) {
    for (int32_t x = 0; x < width; ++x) {
        const double value = row[x];
        sums[x] = value;
        squares[x] = value * value;
    }
}

struct BlockSums {
    const double* sums[3];
    const double* squares[3];
};

template <class Sample>
QM_WIDE_VECTORS void Smooth(const Sample* __restrict row, const BlockSums& blocks, int32_t width,
                            double limit, double share, Sample* __restrict out) {
    const double* __restrict s3 = blocks.sums[0];
    const double* __restrict s5 = blocks.sums[1];
    const double* __restrict s7 = blocks.sums[2];
    const double* __restrict q3 = blocks.squares[0];
    const double* __restrict q5 = blocks.squares[1];
    const double* __restrict q7 = blocks.squares[2];
    for (int32_t x = kBorder; x < width - kBorder; ++x) {
        const double own = row[x];
        const double mean3 = (s3[x - 1] + s3[x] + s3[x + 1]) / 9;
        const double variance3 = (q3[x - 1] + q3[x] + q3[x + 1]) / 9 - mean3 * mean3;
        const double mean5 = (s5[x - 2] + s5[x - 1] + s5[x] + s5[x + 1] + s5[x + 2]) / 25;
        const double variance5 =
            (q5[x - 2] + q5[x - 1] + q5[x] + q5[x + 1] + q5[x + 2]) / 25 - mean5 * mean5;
        const double mean7 =
            (s7[x - 3] + s7[x - 2] + s7[x - 1] + s7[x] + s7[x + 1] + s7[x + 2] + s7[x + 3]) / 49;
        const double variance7 =
            (q7[x - 3] + q7[x - 2] + q7[x - 1] + q7[x] + q7[x + 1] + q7[x + 2] + q7[x + 3]) / 49 -
            mean7 * mean7;

        const double larger = variance7 < limit ? mean7 : mean5;
        const double mean = variance3 < limit && variance5 < limit ? larger : mean3;
        const double smoothed = (1 - share) * own + share * mean;
        // Uneven areas fade back to the pixel's own value, which they reach at nine times the
        // limit.
        const double excess = std::min(std::max(variance3 / limit, 1.0), 9.0) - 1;
        out[x] = Sample(int(smoothed - (smoothed - own) * excess / 8 + 0.5));
    }
}

}  // namespace

template <class Sample>
void GrainFilter::FilterRow(const Rows<const Sample>& in, int32_t row, int plane, Sample* out,
                            Scratch& scratch) const {
    const int32_t width = in.width;
    const Sample* own = in.Row(row, plane);
    if (width <= 2 * kBorder || m_variance <= 0) {
        std::copy_n(own, width, out);
        return;
    }
    BlockSums blocks;
    for (int i = 0; i < 3; ++i) {
        scratch.sums[i].resize(width);
        scratch.squares[i].resize(width);
        blocks.sums[i] = scratch.sums[i].data();
        blocks.squares[i] = scratch.squares[i].data();
    }
    // The row itself goes through the memory of the largest block, which is filled last.
    CopyRow(own, width, scratch.sums[2].data(), scratch.squares[2].data());
    for (int i = 0; i < 3; ++i) {
        const int smaller = (i + 2) % 3;
        AddRowPair(in.Row(row - 1 - i, plane), in.Row(row + 1 + i, plane), width,
                   scratch.sums[smaller].data(), scratch.squares[smaller].data(),
                   scratch.sums[i].data(), scratch.squares[i].data());
    }
    std::copy_n(own, kBorder, out);
    std::copy_n(own + width - kBorder, kBorder, out + width - kBorder);
    Smooth(own, blocks, width, m_variance, m_share, out);
}

template void GrainFilter::FilterRow(const Rows<const uint8_t>&, int32_t, int, uint8_t*,
                                     Scratch&) const;
template void GrainFilter::FilterRow(const Rows<const uint16_t>&, int32_t, int, uint16_t*,
                                     Scratch&) const;

}  // namespace qm
