#include "engine/pipeline/strip_resampler.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <memory>

#include "engine/base/threads/parallel.h"
#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

template <class Sample>
Sample ToSample(double value) {
    constexpr double kMaximum = std::numeric_limits<Sample>::max();
    return static_cast<Sample>(std::clamp(value, 0.0, kMaximum) + 0.5);
}

constexpr int kColumnBlock = 256;

// output = sum of weight * row, one row after the other, so that the sums of all columns run side
// by side.
template <class Sample>
QM_WIDE_VECTORS void SumRows(const Sample* const* rows, const double* weights, int rowCount,
                             int width, Sample* output) {
    for (int start = 0; start < width; start += kColumnBlock) {
        const int columns = std::min(kColumnBlock, width - start);
        double sums[kColumnBlock] = {};
        for (int i = 0; i < rowCount; ++i) {
            const double weight = weights[i];
            const Sample* const row = rows[i] + start;
            for (int x = 0; x < columns; ++x) sums[x] += weight * row[x];
        }
        for (int x = 0; x < columns; ++x) output[start + x] = ToSample<Sample>(sums[x]);
    }
}

// Eight rows are scaled together. The sum of one sample must keep its order, but those of different
// rows run side by side.
constexpr int kRowsAtOnce = 8;
using Four = double __attribute__((vector_size(32), aligned(8)));
using FourNumbers = int32_t __attribute__((vector_size(16)));

template <class Sample>
QM_WIDE_VECTORS void ScaleRows(const Sample* const* from, ptrdiff_t pixelStep,
                               const ResampleKernel& kernel, int32_t sourceWidth, double* columns,
                               Sample* const* to) {
    constexpr double kMaximum = std::numeric_limits<Sample>::max();
    for (ptrdiff_t x = 0; x < sourceWidth; ++x) {
        for (int i = 0; i < kRowsAtOnce; ++i) {
            columns[kRowsAtOnce * x + i] = from[i][x * pixelStep];
        }
    }
    const int taps = kernel.Taps();
    const int32_t* indices = kernel.Indices(0).data();
    const double* weights = kernel.Weights(0).data();
    for (int32_t x = 0; x < kernel.OutputLength(); ++x, indices += taps, weights += taps) {
        Four sums[2] = {};
        for (int tap = 0; tap < taps; ++tap) {
            const double* column = columns + size_t{kRowsAtOnce} * indices[tap];
            for (int half = 0; half < 2; ++half) {
                sums[half] += weights[tap] * *reinterpret_cast<const Four*>(column + 4 * half);
            }
        }
        for (int half = 0; half < 2; ++half) {
            Four sum = sums[half];
            sum = sum < 0.0 ? Four{} : sum;
            sum = (sum > kMaximum ? Four{} + kMaximum : sum) + 0.5;
            const auto rounded = __builtin_convertvector(sum, FourNumbers);
            for (int i = 0; i < 4; ++i) to[4 * half + i][x] = static_cast<Sample>(rounded[i]);
        }
    }
}

// Weight of the left or upper of two neighbours in 1/65536.
uint32_t LinearWeight(double position, int32_t first) {
    return static_cast<uint32_t>(std::lround((first + 1 - position) * 65536));
}

template <class Sample>
Sample MixLinear(Sample first, Sample second, uint32_t weight) {
    return static_cast<Sample>((uint64_t{weight} * first + uint64_t{65536 - weight} * second) >>
                               16);
}

}  // namespace

template <class Sample>
StripResampler<Sample>::StripResampler(const ResampleSizes& sizes)
    : m_sizes(sizes), m_rowRatio(static_cast<double>(sizes.sourceHeight) / sizes.outputHeight) {
    if (!sizes.useKernels) return;
    if (sizes.sourceWidth != sizes.outputWidth) {
        m_horizontal.emplace(sizes.sourceWidth, sizes.outputWidth);
    }
    if (m_rowRatio != 1.0) {
        // Reduced images have their last source row at the last output row.
        const double rows = m_rowRatio < 1 ? sizes.sourceHeight / m_rowRatio
                                           : (sizes.sourceHeight - 1) / m_rowRatio + 1;
        m_vertical.emplace(sizes.sourceHeight,
                           std::max<int32_t>(std::lround(rows), sizes.outputHeight));
    }
}

template <class Sample>
int32_t StripResampler<Sample>::FirstSourceRow(int32_t outputRow) const {
    // A weight of 0 doesn't count here: a later output row may need that row.
    if (m_vertical) return m_vertical->Indices(outputRow).front();
    return std::min(static_cast<int32_t>(outputRow * m_rowRatio), m_sizes.sourceHeight - 1);
}

template <class Sample>
int32_t StripResampler<Sample>::LastSourceRow(int32_t outputRow) const {
    // Here, too: the output row before this one may need that source row.
    if (m_vertical) return m_vertical->Indices(outputRow).back();
    const int32_t first = FirstSourceRow(outputRow);
    return m_rowRatio == 1.0 ? first : std::min(first + 1, m_sizes.sourceHeight - 1);
}

template <class Sample>
int32_t StripResampler<Sample>::SourceRowsNeeded(int32_t outputRows) const {
    return outputRows == 0 ? 0 : LastSourceRow(outputRows - 1) + 1;
}

template <class Sample>
const Sample* StripResampler<Sample>::KeptRow(int32_t sourceRow, int32_t plane) const {
    return m_kept.data() +
           (int64_t{sourceRow - m_firstKept} * m_sizes.planes + plane) * m_sizes.outputWidth;
}

template <class Sample>
void StripResampler<Sample>::AddRows(const Rows<const Sample>& rows) {
    const int64_t rowSamples = int64_t{m_sizes.outputWidth} * m_sizes.planes;
    const int64_t keptRows = m_added - m_firstKept;
    m_kept.resize((keptRows + rows.count) * rowSamples);
    const Rows<Sample> target = PlanarRows(m_kept.data() + keptRows * rowSamples,
                                           m_sizes.outputWidth, rows.count, m_sizes.planes);
    ParallelRows(
        rows.count,
        [&](int64_t first, int64_t last) {
            const int32_t number = static_cast<int32_t>(last - first);
            ScaleWidth(rows.Part(first, number), target.Part(first, number));
        },
        kRowsAtOnce);
    m_added += rows.count;
}

template <class Sample>
void StripResampler<Sample>::ScaleWidth(const Rows<const Sample>& source,
                                        const Rows<Sample>& output) const {
    const int32_t sourceWidth = m_sizes.sourceWidth;
    const int32_t outputWidth = m_sizes.outputWidth;
    const int32_t surplus = sourceWidth - outputWidth;
    const bool crops =
        surplus == 0 || (!m_horizontal && surplus > 0 && surplus <= m_sizes.widthTolerance);
    const auto columns = std::make_unique_for_overwrite<double[]>(
        m_horizontal ? size_t{kRowsAtOnce} * sourceWidth : 0);
    for (int32_t plane = 0; plane < m_sizes.planes; ++plane) {
        if (crops) {
            for (int32_t row = 0; row < source.count; ++row) {
                const Sample* const from = source.Row(row, plane);
                Sample* const to = output.Row(row, plane);
                for (int32_t x = 0; x < outputWidth; ++x) to[x] = from[x * source.pixelStep];
            }
        } else if (m_horizontal) {
            for (int32_t row = 0; row < source.count; row += kRowsAtOnce) {
                const Sample* from[kRowsAtOnce];
                Sample* to[kRowsAtOnce];
                for (int32_t i = 0; i < kRowsAtOnce; ++i) {
                    const int32_t existing = std::min(row + i, source.count - 1);
                    from[i] = source.Row(existing, plane);
                    to[i] = output.Row(existing, plane);
                }
                ScaleRows(from, source.pixelStep, *m_horizontal, sourceWidth, columns.get(), to);
            }
        } else {
            for (int32_t row = 0; row < source.count; ++row) {
                const Sample* const from = source.Row(row, plane);
                Sample* const to = output.Row(row, plane);
                const double step = static_cast<double>(sourceWidth) / outputWidth;
                double x = 0;
                for (int32_t column = 0; column < outputWidth; ++column, x += step) {
                    const int32_t left = std::min(static_cast<int32_t>(x), sourceWidth - 1);
                    const Sample value = from[left * source.pixelStep];
                    to[column] = left + 1 < sourceWidth
                                     ? MixLinear(value, from[(left + 1) * source.pixelStep],
                                                 LinearWeight(x, left))
                                     : value;
                }
            }
        }
    }
}

template <class Sample>
void StripResampler<Sample>::ScaleHeight(int32_t outputRow, const Rows<Sample>& output) const {
    const int32_t width = m_sizes.outputWidth;
    for (int32_t plane = 0; plane < m_sizes.planes; ++plane) {
        Sample* const to = output.Row(0, plane);
        if (m_rowRatio == 1.0) {
            std::memcpy(to, KeptRow(outputRow, plane), width * sizeof(Sample));
        } else if (m_vertical) {
            const auto indices = m_vertical->Indices(outputRow);
            const auto allWeights = m_vertical->Weights(outputRow);
            std::vector<const Sample*> rows;
            std::vector<double> weights;
            for (size_t tap = 0; tap < allWeights.size(); ++tap) {
                if (allWeights[tap] == 0) continue;
                rows.push_back(KeptRow(indices[tap], plane));
                weights.push_back(allWeights[tap]);
            }
            SumRows(rows.data(), weights.data(), static_cast<int>(rows.size()), width, to);
        } else {
            const double position = outputRow * m_rowRatio;
            const int32_t upper = FirstSourceRow(outputRow);
            const Sample* const first = KeptRow(upper, plane);
            const Sample* const second = KeptRow(LastSourceRow(outputRow), plane);
            const uint32_t weight = first == second ? 65536 : LinearWeight(position, upper);
            for (int32_t x = 0; x < width; ++x) to[x] = MixLinear(first[x], second[x], weight);
        }
    }
}

template <class Sample>
void StripResampler<Sample>::TakeRows(const Rows<Sample>& rows) {
    ParallelRows(
        rows.count,
        [&](int64_t first, int64_t last) {
            for (int64_t row = first; row < last; ++row) {
                ScaleHeight(m_taken + static_cast<int32_t>(row),
                            rows.Part(static_cast<int32_t>(row), 1));
            }
        },
        4);
    m_taken += rows.count;
    if (m_taken >= m_sizes.outputHeight) {
        m_kept.clear();
        m_firstKept = m_added;
        return;
    }
    const int32_t needed = std::min(FirstSourceRow(m_taken), m_added);
    m_kept.erase(m_kept.begin(), m_kept.begin() + int64_t{needed - m_firstKept} * m_sizes.planes *
                                                      m_sizes.outputWidth);
    m_firstKept = needed;
}

template class StripResampler<uint8_t>;
template class StripResampler<uint16_t>;

}  // namespace qm
