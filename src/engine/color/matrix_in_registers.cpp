/*
 * Multiplies planar rows by a 3x3 matrix in 512-bit registers and limits the results.
 * `MultiplyInRegisters` chooses between two instances of `MultiplyRows` by the pattern of the
 * factors. Each loads a register of samples per plane, takes it through doubles in parts of eight
 * pixels and packs the levels into samples again. Builds without `QM_WIDE_REGISTERS` get a form
 * that only answers false, so callers need the portable form at hand.
 */
#include "engine/color/matrix_in_registers.h"

#include <algorithm>

#include "engine/base/wide_registers.h"
#include "engine/color/matrix_registers.h"

namespace qm {

#ifdef QM_WIDE_REGISTERS
namespace {

// The comparisons must be unsigned: as a signed byte, 200 would count as -56 and lose against each
// `lowest`. The maximum comes first, as in the portable form.
QM_IN_REGISTERS __m512i Limit(__m512i samples, uint8_t lowest, uint8_t highest) {
    return _mm512_min_epu8(_mm512_max_epu8(samples, _mm512_set1_epi8(lowest)),
                           _mm512_set1_epi8(highest));
}
QM_IN_REGISTERS __m512i Limit(__m512i samples, uint16_t lowest, uint16_t highest) {
    return _mm512_min_epu16(_mm512_max_epu16(samples, _mm512_set1_epi16(lowest)),
                            _mm512_set1_epi16(highest));
}

// A saturation matrix has one factor on the diagonal and another everywhere else.
Matrix3x3 RepeatTwoFactors(const Matrix3x3& m) {
    return {m[0], m[1], m[1], m[1], m[0], m[1], m[1], m[1], m[0]};
}

// With `kHasTwoFactors` the compiler sees that six products serve for nine.
template <bool kHasTwoFactors, class Sample>
QM_WIDE_REGISTERS void MultiplyRows(const Matrix3x3& matrix, Rows<const Sample> in,
                                    Rows<Sample> out, Sample lowest, Sample highest) {
    const Matrix3x3 m = kHasTwoFactors ? RepeatTwoFactors(matrix) : matrix;
    const wide::Factor factors[9]{m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8]};
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        // With 8-bit samples a register holds 64 pixels, so a width of 70 takes two rounds: x = 0,
        // and x = 64 with 6 pixels left for `Load` and `Store`.
        for (int32_t x = 0; x < width; x += wide::kLanes<Sample>) {
            wide::FetchNextRow(in, out, row, x);
            // All three planes are loaded before one is stored, since each result needs all of
            // them and `in` and `out` may be the same rows.
            __m512i samples[3];
#pragma GCC unroll 3
            for (int k = 0; k < 3; ++k)
                samples[k] = wide::Bits(wide::Load(in.Row(row, k) + x, width - x));
            wide::Packer<Sample> results[3];
#pragma GCC unroll 8
            // The parts have to go up one by one: `Packer::Add` keeps an even part alone and joins
            // the odd one after it to the same pair.
            for (int part = 0; part < wide::kParts<Sample>; ++part) {
                __m512d levels[3];
                wide::Multiply<Sample>(factors, samples, part, levels);
#pragma GCC unroll 3
                for (int k = 0; k < 3; ++k) results[k].Add(part, levels[k]);
            }
#pragma GCC unroll 3
            for (int k = 0; k < 3; ++k) {
                // `Pack` has already limited the levels to what a sample can hold, so 300 arrives
                // as 255 with 8 bits, and a `highest` of 235 then makes it 235.
                const __m512i limited = Limit(results[k].Pack(), lowest, highest);
                wide::Store(wide::As<Sample>(limited), out.Row(row, k) + x, width - x);
            }
        }
    }
}

}  // namespace

template <class Sample>
bool MultiplyInRegisters(const Matrix3x3& matrix, const Rows<const Sample>& in,
                         const Rows<Sample>& out, Sample lowest, Sample highest) {
    if (!HasWideRegisters()) return false;
    // With 1.4 on the diagonal and -0.2 elsewhere the copy equals the matrix, so repeating the two
    // factors in `MultiplyRows` changes no result.
    if (matrix == RepeatTwoFactors(matrix)) {
        MultiplyRows<true>(matrix, in, out, lowest, highest);
    } else {
        MultiplyRows<false>(matrix, in, out, lowest, highest);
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
