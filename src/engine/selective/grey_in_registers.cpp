#include "engine/selective/grey_in_registers.h"

#include <limits>

#include "engine/image/fetch_ahead.h"
#include "engine/image/sample_registers.h"

namespace qm {

#ifdef QM_WIDE_REGISTERS
namespace {

using namespace wide;

// The operations of the portable form, one for one. A register is taken for eight fields of 64
// bits; the n-th samples of all fields become doubles where they stand, and their results return
// there.
template <class Sample>
QM_IN_REGISTERS Register<Sample> Weigh(const std::array<double, 3>& weights,
                                       const Pixels<Sample>& pixels) {
    constexpr uint64_t kFull = std::numeric_limits<Sample>::max();
    Register<uint64_t> result{};
#pragma GCC unroll 8
    for (size_t shift = 0; shift < 64; shift += 8 * sizeof(Sample)) {
        Register<double> parts[3];
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) {
            const Register<uint64_t> samples = As<uint64_t>(pixels.planes[k]) >> shift & kFull;
            parts[k] = _mm512_cvtepi64_pd(Bits(samples)) * weights[k];
        }
        const Register<double> sum = parts[2] + parts[1] + parts[0];
        const Register<double> grey =
            _mm512_min_pd(_mm512_max_pd(sum, _mm512_setzero_pd()), _mm512_set1_pd(kFull));
        result |= As<uint64_t>(_mm512_cvttpd_epi64(grey)) << shift;
    }
    return As<Sample>(result);
}

template <class Sample>
QM_WIDE_REGISTERS void WeighRow(const std::array<double, 3> weights, const Rows<const Sample> in,
                                Sample* grey) {
    for (int32_t x = 0; x < in.width; x += kLanes<Sample>) {
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) FetchAhead(in.Row(0, k) + x);
        FetchAhead(grey + x);
        Store(Weigh(weights, LoadPixels(in, x)), grey + x, in.width - x);
    }
}

}  // namespace

template <class Sample>
bool WeighInRegisters(const std::array<double, 3>& weights, const Rows<const Sample>& in,
                      const Rows<Sample>& out) {
    if (!HasWideRegisters() || in.pixelStep != 1 || out.pixelStep != 1) return false;
    WeighRow(weights, in, out.data);
    return true;
}
#else
template <class Sample>
bool WeighInRegisters(const std::array<double, 3>&, const Rows<const Sample>&,
                      const Rows<Sample>&) {
    return false;
}
#endif

template bool WeighInRegisters(const std::array<double, 3>&, const Rows<const uint8_t>&,
                               const Rows<uint8_t>&);
template bool WeighInRegisters(const std::array<double, 3>&, const Rows<const uint16_t>&,
                               const Rows<uint16_t>&);

}  // namespace qm
