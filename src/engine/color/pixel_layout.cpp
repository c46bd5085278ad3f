/*
 * Copies, converts and changes samples in rows whose steps between pixels and planes may differ.
 * Both conversions between 16 bits and floats run through `ConvertSamples`, which handles the part
 * that both sides have and can be cancelled between rows. `CopyChannels` cuts both sides to their
 * common size and leaves the copying to `CopyRows`. `ShiftLines` and `MaskChannels` work in place,
 * while `MultiplyRgb8` joins two pictures in a third.
 */
#include "engine/color/pixel_layout.h"

#include <algorithm>

#include "engine/image/oriented_rows.h"

namespace qm {
namespace {

// Calls `convert` for each sample that both have, row by row. `cancel` may be null.
template <class In, class Out, class Convert>
bool ConvertSamples(const Rows<const In>& in, const Rows<Out>& out, const std::atomic<bool>* cancel,
                    Convert convert) {
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t plane = 0; plane < std::min(in.planes, out.planes); ++plane) {
            const In* source = in.Row(row, plane);
            Out* destination = out.Row(row, plane);
            for (int32_t x = 0; x < width; ++x) {
                destination[x * out.pixelStep] = convert(source[x * in.pixelStep]);
            }
        }
        // Asked once per row, so no row is left half converted. It is asked after the last row
        // too: a flag set by then gives false although all rows are written.
        if (cancel != nullptr && *cancel) return false;
    }
    return true;
}

}  // namespace

template <class Sample>
void CopyChannels(const Rows<const Sample>& in, const Rows<Sample>& out) {
    // Same memory with the same steps means that each sample would be copied onto itself. The
    // sizes needn't agree for that.
    const bool isSame = in.data == out.data && in.rowStep == out.rowStep &&
                        in.pixelStep == out.pixelStep && in.planeStep == out.planeStep;
    if (isSame) return;
    Rows<const Sample> from = in;
    Rows<Sample> to = out;
    // `CopyRows` gets two sides of equal size: four planes copied to three give three, and what
    // `out` has beyond the common part stays as it was.
    from.width = to.width = std::min(in.width, out.width);
    from.count = to.count = std::min(in.count, out.count);
    from.planes = to.planes = std::min(in.planes, out.planes);
    CopyRows(from, to);
}
template void CopyChannels(const Rows<const uint8_t>&, const Rows<uint8_t>&);
template void CopyChannels(const Rows<const uint16_t>&, const Rows<uint16_t>&);
template void CopyChannels(const Rows<const float>&, const Rows<float>&);

bool Channels16ToFloat(const Rows<const uint16_t>& in, const Rows<float>& out,
                       const std::atomic<bool>* cancel) {
    return ConvertSamples(in, out, cancel,
                          [](uint16_t value) { return static_cast<float>(value); });
}

bool FloatToChannels16(const Rows<const float>& in, const Rows<uint16_t>& out,
                       const std::atomic<bool>* cancel) {
    // Written so that a value that is no number becomes 0.
    return ConvertSamples(in, out, cancel, [](float value) {
        // The limits come before the cast, because casting a float outside the range of the
        // integer is undefined. 70000 becomes 65535, -3 becomes 0 and 12.9 becomes 12.
        return static_cast<uint16_t>(value > 0 ? std::min(value, 65535.0f) : 0);
    });
}

template <class Sample>
bool ShiftLines(const Rows<Sample>& rows, int32_t shift) {
    const int32_t width = rows.width;
    // This also turns away empty rows: with a width of 0 each shift meets one of the conditions,
    // so the clamp below never gets -1 as its upper limit.
    if (shift <= -width || shift >= width) return false;
    for (int32_t row = 0; row < rows.count; ++row) {
        for (int32_t plane = 0; plane < rows.planes; ++plane) {
            Sample* line = rows.Row(row, plane);
            // Reads from `shift` pixels further left, or from the edge where the row ends. With a
            // shift of 2, the row a b c d e becomes a a a b c.
            const auto move = [&](int32_t x) {
                line[x * rows.pixelStep] =
                    line[std::clamp(x - shift, 0, width - 1) * rows.pixelStep];
            };
            // In the order in which no sample is overwritten before it is read.
            if (shift > 0) {
                // Sources lie to the left, so the right end goes first. From the left, pixel 2
                // would be overwritten before pixel 4 has read it.
                for (int32_t x = width - 1; x >= 0; --x) move(x);
            } else {
                for (int32_t x = 0; x < width; ++x) move(x);
            }
        }
    }
    return true;
}
template bool ShiftLines(const Rows<uint8_t>&, int32_t);
template bool ShiftLines(const Rows<uint16_t>&, int32_t);

// The size of `out` counts, so `a` and `b` must have at least as many rows, planes and pixels.
void MultiplyRgb8(const Rows<const uint8_t>& a, const Rows<const uint8_t>& b,
                  const Rows<uint8_t>& out) {
    for (int32_t row = 0; row < out.count; ++row) {
        for (int32_t plane = 0; plane < out.planes; ++plane) {
            for (int32_t x = 0; x < out.width; ++x) {
                // The shift divides by 256 rather than 255. Under white, 100 gives (25500 + 127)
                // >> 8 = 100, but 255 gives (65025 + 127) >> 8 = 254: levels from 128 up lose one,
                // lower ones stay.
                out.At(x, row, plane) =
                    static_cast<uint8_t>((a.At(x, row, plane) * b.At(x, row, plane) + 127) >> 8);
            }
        }
    }
}

// Bits beyond the last plane aren't counted. With three planes and a `keep` of 5 the middle one is
// cleared and the answer is 2.
int MaskChannels(const Rows<uint8_t>& rows, unsigned keep) {
    int kept = 0;
    for (int32_t plane = 0; plane < rows.planes; ++plane) {
        if (keep >> plane & 1) {
            ++kept;
            continue;
        }
        for (int32_t row = 0; row < rows.count; ++row) {
            for (int32_t x = 0; x < rows.width; ++x) rows.At(x, row, plane) = 0;
        }
    }
    return kept;
}

}  // namespace qm
