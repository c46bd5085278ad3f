// The way of samples from planar rows into doubles, through a matrix and back, for the quick forms
// of the colour matrix and the camera colours. A register of samples is worked off in parts of
// eight pixels, as many as a register has doubles. Loops over parts and channels have to be
// unrolled, or their arrays leave the registers.
#pragma once

#include <cstdint>

#include "engine/base/matrix.h"
#include "engine/base/wide_registers.h"
#include "engine/image/sample_registers.h"

#ifdef QM_WIDE_REGISTERS
namespace qm::wide {

template <class Sample>
constexpr int kParts = kLanes<Sample> / 8;

// As `FetchAhead` (image/fetch_ahead.h), but a whole row ahead, so that no plane starts cold.
template <class In, class Out>
[[gnu::always_inline]] inline void FetchNextRow(const Rows<const In>& in, const Rows<Out>& out,
                                                int32_t row, int32_t x) {
#pragma GCC unroll 3
    for (int k = 0; k < 3; ++k) {
        __builtin_prefetch(in.Row(row + 1, k) + x, 0);
        __builtin_prefetch(out.Row(row + 1, k) + x, 1);
    }
}

// The last bit of a double of this size is worth 1, so a sample that is written into its lowest
// bits is added to it. That takes one instruction where a conversion takes three.
constexpr double kRaise = 0x1p52;

// `kRaise` plus the samples of a part. Part n has the n-th pair of pixels from each quarter of the
// register: that is the order which `Packer` undoes for free.
template <class Sample>
QM_IN_REGISTERS __m512d Raise(__m512i samples, int part) {
    constexpr int64_t kSize = sizeof(Sample);
    const int64_t first = 0x0100 + 0x0101 * kSize * 2 * part;  // the numbers of its bytes
    const int64_t second = first + 0x0101 * kSize;
    const __mmask64 lowest = 0x0101010101010101 * (kSize == 1 ? 0b01 : 0b11);
    return _mm512_castsi512_pd(
        _mm512_mask_shuffle_epi8(_mm512_castpd_si512(_mm512_set1_pd(kRaise)), lowest, samples,
                                 _mm512_set4_epi64(second, first, second, first)));
}

// A factor of a matrix from `LimitFactors`.
class Factor {
 public:
    QM_WIDE_REGISTERS Factor(double value)
        : m_value(_mm512_set1_pd(value)), m_excess(_mm512_set1_pd(value * kRaise)) {}

    // Exactly the double `value * sample`: the excess is exact, since `kRaise` is a power of two,
    // and the instruction rounds only once, after it has taken the excess away.
    QM_WIDE_REGISTERS __m512d Times(__m512d raised) const {
        return _mm512_fmsub_pd(m_value, raised, m_excess);
    }

 private:
    __m512d m_value;
    __m512d m_excess;
};

// The sums of a part, in the order of the portable form and with the half that rounds them.
template <class Sample>
QM_IN_REGISTERS void Multiply(const Factor (&m)[9], const __m512i (&samples)[3], int part,
                              __m512d (&levels)[3]) {
    const __m512d a = Raise<Sample>(samples[0], part);
    const __m512d b = Raise<Sample>(samples[1], part);
    const __m512d c = Raise<Sample>(samples[2], part);
    levels[0] = m[0].Times(a) + m[1].Times(b) + m[2].Times(c) + 0.5;
    levels[1] = m[3].Times(a) + m[4].Times(b) + m[5].Times(c) + 0.5;
    levels[2] = m[6].Times(a) + m[7].Times(b) + m[8].Times(c) + 0.5;
}

// Collects the levels of one channel, part by part from the first on, for a register of samples.
template <class Sample>
class Packer {
 public:
    // The whole parts of `levels` count; they have to fit into 32 bits.
    QM_WIDE_REGISTERS void Add(int part, __m512d levels) {
        const __m512 wholes = _mm512_castsi512_ps(_mm512_cvttpd_epi64(levels));
        __m512i& pair = m_pairs[part / 2];
        pair = _mm512_castps_si512(
            part % 2 == 0 ? wholes
                          : _mm512_shuffle_ps(_mm512_castsi512_ps(pair), wholes, kLowerHalves));
    }

    // Limited to the range of samples.
    QM_WIDE_REGISTERS __m512i Pack() const {
        if constexpr (sizeof(Sample) == 2) {
            return _mm512_packus_epi32(m_pairs[0], m_pairs[1]);
        } else {
            return _mm512_packus_epi16(_mm512_packs_epi32(m_pairs[0], m_pairs[1]),
                                       _mm512_packs_epi32(m_pairs[2], m_pairs[3]));
        }
    }

 private:
    static constexpr int kLowerHalves = _MM_SHUFFLE(2, 0, 2, 0);
    __m512i m_pairs[kParts<Sample> / 2];  // two parts each, as numbers of 32 bits
};

}  // namespace qm::wide
#endif
