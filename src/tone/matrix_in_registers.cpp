#include "tone/matrix_in_registers.h"

#include <algorithm>

#include "base/wide_registers.h"

namespace qm {

#ifdef QM_WIDE_REGISTERS
namespace {

// A register of samples is taken for eight fields of 64 bits, each with the samples of neighbouring
// pixels: eight bytes or four words, the first in the lowest bits. Shifting and masking leaves the
// n-th sample of every field as a whole number of 64 bits, which turns into a double where it
// stands. The results return to the same fields, so no sample has to move across the register.
template <class Sample>
constexpr int kBits = 8 * sizeof(Sample);
template <class Sample>
constexpr int kFieldPixels = 64 / kBits<Sample>;
template <class Sample>
constexpr int kRegisterPixels = 8 * kFieldPixels<Sample>;

// Only the samples whose bits are set in the mask.
QM_WIDE_REGISTERS inline __m512i LoadPart(const uint8_t* from, uint64_t mask) {
    return _mm512_maskz_loadu_epi8(mask, from);
}
QM_WIDE_REGISTERS inline __m512i LoadPart(const uint16_t* from, uint64_t mask) {
    return _mm512_maskz_loadu_epi16(static_cast<__mmask32>(mask), from);
}

// `pairs` hold the results of pixels 0 and 1, 2 and 3, .. of each field as numbers of 32 bits. The
// packing instructions limit them to the range of samples, but put two pairs of the one field
// before two of the other; the shuffle mends that.
QM_WIDE_REGISTERS inline void Store(const __m512i (&pairs)[4], uint8_t lowest, uint8_t highest,
                                    uint8_t* to, uint64_t mask) {
    const __m512i order = _mm512_set4_epi32(0x0F0E0B0A, 0x07060302, 0x0D0C0908, 0x05040100);
    const __m512i packed = _mm512_packus_epi16(_mm512_packs_epi32(pairs[0], pairs[1]),
                                               _mm512_packs_epi32(pairs[2], pairs[3]));
    const __m512i samples = _mm512_shuffle_epi8(packed, order);
    const __m512i limited = _mm512_min_epu8(_mm512_max_epu8(samples, _mm512_set1_epi8(lowest)),
                                            _mm512_set1_epi8(highest));
    _mm512_mask_storeu_epi8(to, mask, limited);
}
QM_WIDE_REGISTERS inline void Store(const __m512i (&pairs)[2], uint16_t lowest, uint16_t highest,
                                    uint16_t* to, uint64_t mask) {
    const __m512i order = _mm512_set4_epi32(0x0F0E0D0C, 0x07060504, 0x0B0A0908, 0x03020100);
    const __m512i samples = _mm512_shuffle_epi8(_mm512_packus_epi32(pairs[0], pairs[1]), order);
    const __m512i limited = _mm512_min_epu16(_mm512_max_epu16(samples, _mm512_set1_epi16(lowest)),
                                             _mm512_set1_epi16(highest));
    _mm512_mask_storeu_epi16(to, static_cast<__mmask32>(mask), limited);
}

template <class Sample>
QM_WIDE_REGISTERS void MultiplyRow(const Matrix3x3& matrix, const Rows<const Sample>& in,
                                   const Rows<Sample>& out, int32_t row, Sample lowest,
                                   Sample highest) {
    constexpr int kPixels = kFieldPixels<Sample>;
    constexpr int kAhead = 512 / sizeof(Sample);  // see pipeline/fetch_ahead.h
    const __m512i sampleBits = _mm512_set1_epi64((1 << kBits<Sample>)-1);
    const __m512d half = _mm512_set1_pd(0.5);
    __m512d factors[9];
    for (int i = 0; i < 9; ++i) factors[i] = _mm512_set1_pd(matrix[i]);

    const int32_t width = std::min(in.width, out.width);
    for (int32_t x = 0; x < width; x += kRegisterPixels<Sample>) {
        // Masks make reading slow, but not writing.
        const bool isWhole = width - x >= kRegisterPixels<Sample>;
        const uint64_t mask = isWhole ? ~uint64_t{0} : (uint64_t{1} << (width - x)) - 1;
        __m512i samples[3];
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) {
            const Sample* from = in.Row(row, k) + x;
            samples[k] = isWhole ? _mm512_loadu_si512(from) : LoadPart(from, mask);
            __builtin_prefetch(from + kAhead, 0);
            __builtin_prefetch(out.Row(row, k) + x + kAhead, 1);
        }
        __m512i pairs[3][kPixels / 2];
#pragma GCC unroll 8
        for (int n = 0; n < kPixels; ++n) {
            __m512d pixels[3];
#pragma GCC unroll 3
            for (int k = 0; k < 3; ++k) {
                pixels[k] = _mm512_cvtepi64_pd((samples[k] >> n * kBits<Sample>)&sampleBits);
            }
#pragma GCC unroll 3
            for (int k = 0; k < 3; ++k) {
                const __m512d sum = factors[3 * k] * pixels[0] + factors[3 * k + 1] * pixels[1] +
                                    factors[3 * k + 2] * pixels[2] + half;
                const __m512i result = _mm512_cvttpd_epi64(sum);
                // The second of a pair goes into the upper half of the field.
                __m512i& pair = pairs[k][n / 2];
                pair = n % 2 == 0 ? result
                                  : _mm512_mask_shuffle_epi32(pair, 0xAAAA, result, _MM_PERM_CCAA);
            }
        }
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) Store(pairs[k], lowest, highest, out.Row(row, k) + x, mask);
    }
}

}  // namespace

template <class Sample>
bool MultiplyInRegisters(const Matrix3x3& matrix, const Rows<const Sample>& in,
                         const Rows<Sample>& out, Sample lowest, Sample highest) {
    if (!HasWideRegisters()) return false;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        MultiplyRow(matrix, in, out, row, lowest, highest);
    }
    return true;
}
#else
template <class Sample>
bool MultiplyInRegisters(const Matrix3x3&, const Rows<const Sample>&, const Rows<Sample>&, Sample,
                         Sample) {
    return false;
}
#endif

template bool MultiplyInRegisters(const Matrix3x3&, const Rows<const uint8_t>&,
                                  const Rows<uint8_t>&, uint8_t, uint8_t);
template bool MultiplyInRegisters(const Matrix3x3&, const Rows<const uint16_t>&,
                                  const Rows<uint16_t>&, uint16_t, uint16_t);

}  // namespace qm
