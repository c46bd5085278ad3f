// Registers full of samples of one plane, for the quick forms of stages (see
// base/wide_registers.h). Operators work on them sample by sample.
#pragma once

#include <cstdint>

#include "engine/base/wide_registers.h"
#include "engine/image/rows.h"

#ifdef QM_WIDE_REGISTERS
namespace qm::wide {

template <class Number>
struct RegisterOf {
    using Type [[gnu::vector_size(64)]] = Number;
};
template <class Number>
using Register = typename RegisterOf<Number>::Type;
template <class Number>
constexpr int kLanes = 64 / sizeof(Number);

template <class Vector>
QM_IN_REGISTERS __m512i Bits(Vector vector) {
    return reinterpret_cast<__m512i>(vector);
}
template <class Number, class Vector>
QM_IN_REGISTERS Register<Number> As(Vector vector) {
    return reinterpret_cast<Register<Number>>(vector);
}

// A bit for each byte of a register that the `left` samples of a row reach.
template <class Sample>
uint64_t MaskBytes(int32_t left) {
    return left >= kLanes<Sample> ? ~uint64_t{0} : (uint64_t{1} << left * sizeof(Sample)) - 1;
}

// `left` samples are left in the row; nothing behind them is read or written. Masks cost time, so
// only the end of a row gets one.
template <class Sample>
QM_IN_REGISTERS Register<Sample> Load(const Sample* from, int32_t left) {
    if (left >= kLanes<Sample>) return As<Sample>(_mm512_loadu_si512(from));
    return As<Sample>(_mm512_maskz_loadu_epi8(MaskBytes<Sample>(left), from));
}
template <class Sample>
QM_IN_REGISTERS void Store(Register<Sample> samples, Sample* to, int32_t left) {
    if (left >= kLanes<Sample>) return _mm512_storeu_si512(to, Bits(samples));
    _mm512_mask_storeu_epi8(to, MaskBytes<Sample>(left), Bits(samples));
}

template <class Sample>
struct Pixels {
    Register<Sample> planes[3];
};

// From `x` on in the first row, whose samples lie side by side.
template <class Sample>
QM_IN_REGISTERS Pixels<Sample> LoadPixels(const Rows<const Sample>& rows, int32_t x) {
    const int32_t left = rows.width - x;
    return {Load(rows.Row(0, 0) + x, left), Load(rows.Row(0, 1) + x, left),
            Load(rows.Row(0, 2) + x, left)};
}

}  // namespace qm::wide
#endif
