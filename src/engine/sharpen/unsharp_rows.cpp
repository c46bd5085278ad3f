#include "engine/sharpen/unsharp_rows.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

// Sums of the weights of the three kernels; the centre has none.
constexpr int kWeightSums[] = {12, 28, 56};

template <class Sample>
constexpr int kMaximum = sizeof(Sample) == 2 ? 65535 : 255;

// Adds up two rows over all planes; `above` and `below` may be the same.
template <class Sample>
QM_WIDE_VECTORS void SumRowPair(const Rows<const Sample>& in, int32_t above, int32_t below,
                                int32_t* __restrict sums) {
    for (int plane = 0; plane < in.planes; ++plane) {
        const Sample* __restrict a = in.Row(above, plane);
        const Sample* __restrict b = in.Row(below, plane);
        if (above == below) {
            for (int32_t x = 0; x < in.width; ++x) sums[x] = (plane ? sums[x] : 0) + a[x];
        } else {
            for (int32_t x = 0; x < in.width; ++x) sums[x] = (plane ? sums[x] : 0) + a[x] + b[x];
        }
    }
}

// The weighted surroundings of each pixel, from the sums of row pairs at the distances 0 to 3.
QM_WIDE_VECTORS void WeighSurround(int radius, int32_t width, const int32_t* __restrict s0,
                                   const int32_t* __restrict s1, const int32_t* __restrict s2,
                                   const int32_t* __restrict s3, int32_t* __restrict out) {
    if (radius == 1) {
        for (int32_t x = 1; x < width - 1; ++x) {
            out[x] = 2 * (s0[x - 1] + s0[x + 1] + s1[x]) + s1[x - 1] + s1[x + 1];
        }
    } else if (radius == 2) {
        for (int32_t x = 2; x < width - 2; ++x) {
            out[x] = 2 * (s0[x - 1] + s0[x + 1] + s1[x - 1] + s1[x] + s1[x + 1]) + s0[x - 2] +
                     s0[x + 2] + s1[x - 2] + s1[x + 2] + s2[x - 1] + s2[x] + s2[x + 1];
        }
    } else {
        for (int32_t x = 3; x < width - 3; ++x) {
            const int32_t inner = s0[x - 2] + s0[x - 1] + s0[x + 1] + s0[x + 2] + s1[x - 2] +
                                  s1[x - 1] + s1[x] + s1[x + 1] + s1[x + 2] + s2[x - 1] + s2[x] +
                                  s2[x + 1];
            out[x] = 2 * inner + s0[x - 3] + s0[x + 3] + s1[x - 3] + s1[x + 3] + s2[x - 2] +
                     s2[x + 2] + s3[x - 1] + s3[x] + s3[x + 1];
        }
    }
}

struct ChangeValues {
    int weightSum;  // over all planes
    int centreWeight;
    int threshold;
    int light;
    int dark;
    int protectedLevel;
    int ramp;
    int sign;  // -1 on negatives
    double rounding;
};

// How far each pixel moves: up where its surroundings are darker, down where they are lighter.
QM_WIDE_VECTORS void FindChangeRow(const ChangeValues& values, int32_t first, int32_t last,
                                   const int32_t* __restrict centre,
                                   const int32_t* __restrict surround, int32_t* __restrict change) {
    const ChangeValues v = values;
    for (int32_t x = first; x < last; ++x) {
        const int32_t own = std::max(centre[x] * v.centreWeight, 1);
        const int32_t around = std::max(surround[x], 1);
        // Both are below 2^53, so the quotient is cut as an integer division would cut it.
        const int32_t distance = int32_t(double(std::abs(around - own) * 10) / v.weightSum);
        const int32_t position = (own - v.protectedLevel) * v.sign;
        const int32_t share = std::min(std::max(position, 0), v.ramp);
        const int32_t softened = std::min(distance, (distance - v.threshold) * 2);
        const int32_t moved = int32_t(double(softened) * share / v.ramp + v.rounding);
        const int32_t strength = around > own ? -v.dark : v.light;
        const int32_t amount = (moved * std::abs(strength) + 50) / 100;
        const int32_t step = strength < 0 ? -amount : amount;
        change[x] = (distance > v.threshold) & (position > 0) ? step : 0;
    }
}

// Moves the pixels of one plane and keeps them near the range of their 3x3 neighbours.
template <class Sample>
QM_WIDE_VECTORS void MoveRow(const Sample* __restrict above, const Sample* __restrict own,
                             const Sample* __restrict below, const int32_t* __restrict change,
                             int32_t first, int32_t last, float reach, Sample* __restrict out) {
    constexpr int kTop = kMaximum<Sample>;
    for (int32_t x = first; x < last; ++x) {
        int lowest = own[x];
        int highest = own[x];
        for (int i = -1; i <= 1; ++i) {
            lowest = std::min({lowest, int(above[x + i]), int(own[x + i]), int(below[x + i])});
            highest = std::max({highest, int(above[x + i]), int(own[x + i]), int(below[x + i])});
        }
        int value = std::clamp(own[x] + change[x], 0, kTop);
        value = std::max(value, int(reach * float(lowest)));
        value = std::min(value, kTop - int(reach * float(kTop - highest)));
        out[x] = Sample(value);
    }
}

}  // namespace

template <class Sample>
UnsharpMask<Sample>::UnsharpMask(const SharpenSettings& settings, int planes)
    : m_radius(settings.radius),
      m_planes(planes),
      m_weightSum(kWeightSums[settings.radius - 1] * planes),
      m_threshold(settings.threshold * (sizeof(Sample) == 2 ? 256 : 1)),
      m_light(settings.intensity * settings.lightContour / 100),
      m_dark(settings.intensity * settings.darkContour / 100),
      m_isNegative(settings.isNegative),
      m_shadowsSoft(settings.shadowsSoft),
      m_reach(1 - float(settings.oversharpen) / 400) {
    const int64_t fullScale = int64_t{m_weightSum} * (sizeof(Sample) == 2 ? 65536 : 256);
    const int limit = m_isNegative ? settings.sharpenUpTo : 100 - settings.sharpenUpTo;
    m_protectedLevel = int(fullScale * limit / 100);
    m_ramp = std::max(int(fullScale * (settings.sharpenUpTo / 2) / 100), 1);
}

template <class Sample>
void UnsharpMask<Sample>::FilterRow(const Rows<const Sample>& in, int32_t row,
                                    const Rows<Sample>& out, int32_t outRow,
                                    Scratch& scratch) const {
    const int32_t width = in.width;
    const bool isWideEnough = width > 2 * m_radius;
    const int32_t border = isWideEnough ? m_radius : width;
    for (int plane = 0; plane < m_planes; ++plane) {
        const Sample* from = in.Row(row, plane);
        Sample* to = out.Row(outRow, plane);
        std::copy_n(from, border, to);
        std::copy_n(from + width - border, border, to + width - border);
    }
    if (!isWideEnough) return;

    for (int distance = 0; distance <= m_radius; ++distance) {
        scratch.sums[distance].resize(width);
        SumRowPair(in, row - distance, row + distance, scratch.sums[distance].data());
    }
    scratch.surround.resize(width);
    scratch.change.resize(width);
    WeighSurround(m_radius, width, scratch.sums[0].data(), scratch.sums[1].data(),
                  scratch.sums[2].data(), scratch.sums[3].data(), scratch.surround.data());
    const ChangeValues values{m_weightSum,
                              m_weightSum / m_planes,
                              m_threshold,
                              m_light,
                              m_dark,
                              m_protectedLevel,
                              m_ramp,
                              m_isNegative ? -1 : 1,
                              sizeof(Sample) == 2 ? 0.5 : 0};
    FindChangeRow(values, m_radius, width - m_radius, scratch.sums[0].data(),
                  scratch.surround.data(), scratch.change.data());
    for (int plane = 0; plane < m_planes; ++plane) {
        MoveRow(in.Row(row - 1, plane), in.Row(row, plane), in.Row(row + 1, plane),
                scratch.change.data(), m_radius, width - m_radius, m_reach, out.Row(outRow, plane));
    }
    if (m_shadowsSoft) SoftenProtected(in, row, out, outRow, scratch);
}

template <class Sample>
int UnsharpMask<Sample>::LimitOvershoot(int value, int lowest, int highest) const {
    constexpr int kTop = kMaximum<Sample>;
    value = std::max(std::clamp(value, 0, kTop), int(m_reach * float(lowest)));
    return std::min(value, kTop - int(m_reach * float(kTop - highest)));
}

// Protected tones move by half the ratio between a pixel and its surroundings.
template <class Sample>
void UnsharpMask<Sample>::SoftenProtected(const Rows<const Sample>& in, int32_t row,
                                          const Rows<Sample>& out, int32_t outRow,
                                          const Scratch& scratch) const {
    for (int32_t x = m_radius; x < in.width - m_radius; ++x) {
        const int64_t own = std::max(scratch.sums[0][x] * (m_weightSum / m_planes), 1);
        const int64_t around = std::max(scratch.surround[x], 1);
        const bool isProtected = m_isNegative ? own >= m_protectedLevel : own <= m_protectedLevel;
        if (!isProtected || std::abs(around - own) * 10 / m_weightSum <= m_threshold) continue;
        const int64_t ratio = std::min(own, around) * 256 / std::max(own, around);
        const int factor = int(256 - ((256 - ratio) >> 1));
        for (int plane = 0; plane < m_planes; ++plane) {
            const int value = in.At(x, row, plane);
            int lowest = value;
            int highest = value;
            for (int y = row - 1; y <= row + 1; ++y) {
                for (int i = -1; i <= 1; ++i) {
                    lowest = std::min<int>(lowest, in.At(x + i, y, plane));
                    highest = std::max<int>(highest, in.At(x + i, y, plane));
                }
            }
            const int changed = around > own ? value * 256 / factor : value * factor >> 8;
            out.At(x, outRow, plane) = Sample(LimitOvershoot(changed, lowest, highest));
        }
    }
}

template class UnsharpMask<uint8_t>;
template class UnsharpMask<uint16_t>;

}  // namespace qm
