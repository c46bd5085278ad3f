/*
 * Turns colour rows into a single grey channel, then grey rows into packed 1-bit rows. Both steps
 * are templates, instantiated at the end for 8-bit and 16-bit samples.
 */
#include "engine/pipeline/grey_rows.h"

#include <algorithm>
#include <limits>

namespace qm {

template <class Sample>
void ConvertRgbLinesToGray(const Rows<const Sample>& in, GreySource source,
                           const GreyConversion& conversion, const Rows<Sample>& out) {
    if (source == GreySource::AllColors) {
        conversion.Apply(in, out);
        return;
    }
    // Red = 1 reads plane 0 and Blue = 3 plane 2. Each pixel is read before its own place is
    // written, so `out` may overlay the first plane.
    const int32_t plane = static_cast<int32_t>(source) - 1;
    for (int32_t row = 0; row < in.count; ++row) {
        for (int32_t x = 0; x < in.width; ++x) out.At(x, row) = in.At(x, row, plane);
    }
}

template <class Sample>
void ConvertGreyToBits(const Rows<const Sample>& in, uint8_t* bits, ptrdiff_t rowBytes) {
    // 128 for bytes, 32768 for 16 bits: a byte of 127 turns black, 128 stays white.
    constexpr Sample kHalf = std::numeric_limits<Sample>::max() / 2 + 1;
    for (int32_t row = 0; row < in.count; ++row, bits += rowBytes) {
        // The loop below only sets bits, so the row must start cleared.
        std::fill_n(bits, (in.width + 7) / 8, 0);
        for (int32_t x = 0; x < in.width; ++x) {
            // The leftmost pixel takes the highest bit: x = 10 sets 128 >> 2 = 32 in byte 1.
            if (in.At(x, row) < kHalf) bits[x / 8] |= static_cast<uint8_t>(128 >> x % 8);
        }
    }
}

template void ConvertRgbLinesToGray(const Rows<const uint8_t>&, GreySource, const GreyConversion&,
                                    const Rows<uint8_t>&);
template void ConvertRgbLinesToGray(const Rows<const uint16_t>&, GreySource, const GreyConversion&,
                                    const Rows<uint16_t>&);
template void ConvertGreyToBits(const Rows<const uint8_t>&, uint8_t*, ptrdiff_t);
template void ConvertGreyToBits(const Rows<const uint16_t>&, uint8_t*, ptrdiff_t);

}  // namespace qm
