/*
 * Develops rows of 16-bit samples in 512-bit registers, 32 pixels at a time. `DevelopInRegisters`
 * takes each row through the neutral tables into a spare row, if there are tables, and hands both
 * to `DevelopRow`. That judges the fading once for a register with `Highlights`, then multiplies
 * and fades the samples in parts, as doubles, and packs them again. An answer of false means that
 * nothing was written and the rows are still to be developed.
 */
#include "engine/raw/camera_in_registers.h"

#include <algorithm>
#include <memory>

#include "engine/base/wide_registers.h"
#include "engine/color/matrix_registers.h"
#include "engine/tone/channel_tables.h"

namespace qm {

#ifdef QM_WIDE_REGISTERS
namespace {

// The whole numbers of a part, as doubles.
QM_IN_REGISTERS __m512d Widen(__m512i words, int part) {
    return wide::Raise<uint16_t>(words, part) - wide::kRaise;
}

// Rounds towards zero as a cast to an integer does, but the numbers stay doubles.
QM_IN_REGISTERS __m512d Truncate(__m512d values) {
    return _mm512_roundscale_pd(values, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC);
}

// How far a register of pixels has faded. Limits are set while the numbers are still words, 32 at
// once; the quotients are the same, since 0 / n and n / n are exact.
template <Fading kFading>
class Highlights {
 public:
    QM_WIDE_REGISTERS Highlights(FadeRange range, const __m512i (&neutral)[3], __m512i greenAsRead)
        : m_width(range.end - range.start), m_strong(range.end / 1.5) {
        // The default range starts at 65536, which no word can hold. With 65535 instead, the
        // subtraction below leaves 0 for every sample, so nothing fades.
        const __m512i start =
            _mm512_set1_epi16(static_cast<uint16_t>(std::min(range.start, 65535.0)));
        m_others = _mm512_max_epu16(neutral[0], neutral[2]);
        if constexpr (kFading == Fading::kByGreen) {
            // Green behind the tables decides whether a pixel fades, green as read decides how
            // much. The excess may be more than the width here; `Weigh` sets that limit.
            m_excess = _mm512_maskz_subs_epu16(_mm512_cmpgt_epu16_mask(neutral[1], start),
                                               greenAsRead, start);
        } else {
            const __m512i brightest = _mm512_max_epu16(m_others, neutral[1]);
            // Kept within 0 and the width, so that the quotient in `Weigh` needs no limits: with
            // 49151 .. 65535 a sample of 57343 leaves 8192, and 8192 / 16384 is 0.5.
            m_excess = _mm512_min_epu16(_mm512_subs_epu16(brightest, start),
                                        _mm512_set1_epi16(static_cast<uint16_t>(m_width)));
        }
    }

    QM_WIDE_REGISTERS bool IsEmpty() const {
        return _mm512_test_epi16_mask(m_excess, m_excess) == 0;
    }

    QM_WIDE_REGISTERS __m512d Weigh(int part) const {
        const __m512d amount = Widen(m_excess, part) / m_width;
        if constexpr (kFading != Fading::kByGreen) return amount;
        const __m512d one = _mm512_set1_pd(1);
        const __m512d share = _mm512_min_pd(Widen(m_others, part) / m_strong, one);
        // The limit comes after the product: an amount of 2 with a share of 0.5 weighs 0.25, where
        // limiting the amount first would give 0.125.
        return _mm512_min_pd(share * share * share * amount, one);
    }

 private:
    __m512i m_excess;  // over the start of the range
    __m512i m_others;  // the brighter of red and blue
    double m_width;
    double m_strong;
};

template <Fading kFading>
QM_IN_REGISTERS void FadeToGrey(__m512d weight, __m512d (&levels)[3]) {
#pragma GCC unroll 3
    for (__m512d& level : levels) {
        if constexpr (kFading == Fading::kLimitedByBrightest) {
            // Done before the mean is taken, so that a level of 90000 adds just 65535 to the grey.
            level = _mm512_min_pd(_mm512_max_pd(level, _mm512_setzero_pd()), _mm512_set1_pd(65535));
        }
        // The mean has to be that of whole levels, as it is for the integers in camera_color.cpp.
        level = Truncate(level);
    }
    const __m512d grey = Truncate((levels[0] + levels[1] + levels[2]) * (1 / 3.0)) * weight;
#pragma GCC unroll 3
    for (__m512d& level : levels) level = level * (1 - weight) + grey;
}

QM_IN_REGISTERS void StoreLevels(__m512i levels, uint16_t* to, int32_t count) {
    wide::Store(wide::As<uint16_t>(levels), to, count);
}
QM_IN_REGISTERS void StoreLevels(__m512i levels, uint8_t* to, int32_t count) {
    // Keeps the high half of each level, so 43981 (0xABCD) becomes 171 (0xAB); no curve is
    // applied.
    const __m256i highBytes = _mm512_cvtepi16_epi8(_mm512_srli_epi16(levels, 8));
    _mm256_mask_storeu_epi8(to, static_cast<__mmask32>(wide::MaskBytes<uint8_t>(count)), highBytes);
}

// One row. `neutral` is `in` behind the tables.
template <Fading kFading, class Out>
QM_WIDE_REGISTERS void DevelopRow(const Matrix3x3& m, FadeRange range, Rows<const uint16_t> in,
                                  Rows<const uint16_t> neutral, Rows<Out> out, int32_t width) {
    const wide::Factor factors[9]{m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8]};
    for (int32_t x = 0; x < width; x += wide::kLanes<uint16_t>) {
        wide::FetchNextRow(in, out, 0, x);
        __m512i samples[3];
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k)
            samples[k] = wide::Bits(wide::Load(neutral.Row(0, k) + x, width - x));
        const Highlights<kFading> highlights(range, samples,
                                             wide::Bits(wide::Load(in.Row(0, 1) + x, width - x)));
        const bool fades = !highlights.IsEmpty();  // a weight of 0 changes nothing
        wide::Packer<uint16_t> results[3];
#pragma GCC unroll 4
        // A register holds 32 words but just 8 doubles, hence the parts.
        for (int part = 0; part < wide::kParts<uint16_t>; ++part) {
            __m512d levels[3];
            wide::Multiply<uint16_t>(factors, samples, part, levels);
            if (fades) FadeToGrey<kFading>(highlights.Weigh(part), levels);
#pragma GCC unroll 3
            for (int k = 0; k < 3; ++k) results[k].Add(part, levels[k]);
        }
#pragma GCC unroll 3
        // Stored after all samples of these pixels were loaded, so `in` and `out` may be the same
        // rows.
        for (int k = 0; k < 3; ++k) StoreLevels(results[k].Pack(), out.Row(0, k) + x, width - x);
    }
}

}  // namespace

// Expects three planes, and either no tables or three complete ones; the caller has to see to
// that.
template <Fading kFading, class Out>
bool DevelopInRegisters(const CameraSteps& steps, const Rows<const uint16_t>& in,
                        const Rows<Out>& out) {
    // The loads and stores take neighbouring samples of one plane, so pixels with interleaved
    // samples are refused.
    if (!HasWideRegisters() || in.pixelStep != 1 || out.pixelStep != 1) return false;
    const int32_t width = std::min(in.width, out.width);
    const bool hasTables = !steps.neutral.empty();
    const auto memory =
        std::make_unique_for_overwrite<uint16_t[]>(hasTables ? size_t{3} * width : 0);
    const Rows<uint16_t> lookedUp = PlanarRows(memory.get(), width, 1, 3);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        const Rows<const uint16_t> source = in.Part(row, 1);
        if (hasTables) ApplyChannelTables(steps.neutral, source, lookedUp);
        DevelopRow<kFading>(steps.matrix, steps.range, source, hasTables ? lookedUp : source,
                            out.Part(row, 1), width);
    }
    return true;
}
#else
// Lets callers compile without wide registers; they get the same refusal.
template <Fading kFading, class Out>
bool DevelopInRegisters(const CameraSteps&, const Rows<const uint16_t>&, const Rows<Out>&) {
    return false;
}
#endif

// The body of the template is in a source file, so each pair of fading and output type that others
// call needs its line here, or linking fails.
template bool DevelopInRegisters<Fading::kByBrightest>(const CameraSteps&,
                                                       const Rows<const uint16_t>&,
                                                       const Rows<uint16_t>&);
template bool DevelopInRegisters<Fading::kLimitedByBrightest>(const CameraSteps&,
                                                              const Rows<const uint16_t>&,
                                                              const Rows<uint16_t>&);
template bool DevelopInRegisters<Fading::kByGreen>(const CameraSteps&, const Rows<const uint16_t>&,
                                                   const Rows<uint16_t>&);
template bool DevelopInRegisters<Fading::kLimitedByBrightest>(const CameraSteps&,
                                                              const Rows<const uint16_t>&,
                                                              const Rows<uint8_t>&);

}  // namespace qm
