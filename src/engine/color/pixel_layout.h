// Copies of rows between layouts and sample widths: planar and interleaved, 16 bits and floats.
// Writers, the delivery to the host and the conversions of colour management use them.
#pragma once

#include <atomic>
#include <cstdint>

#include "engine/image/rows.h"

namespace qm {

// `count` pixels of one row from `left` on, in the same memory.
template <class Sample>
Rows<Sample> CutRow(const Rows<Sample>& rows, int32_t row, int32_t left, int32_t count) {
    Rows<Sample> part = rows.Part(row, 1);
    part.data += left * rows.pixelStep;
    part.width = count;
    return part;
}

// Copies as many rows, pixels and planes as both have, whatever their layouts are. `Sample` is
// uint8_t, uint16_t or float.
template <class Sample>
void CopyChannels(const Rows<const Sample>& in, const Rows<Sample>& out);

// 16-bit samples as floats of the same value, and back: limited to 0 ... 65535 and truncated. False
// when `cancel` (may be null) was set before all rows were done.
bool Channels16ToFloat(const Rows<const uint16_t>& in, const Rows<float>& out,
                       const std::atomic<bool>* cancel = nullptr);
bool FloatToChannels16(const Rows<const float>& in, const Rows<uint16_t>& out,
                       const std::atomic<bool>* cancel = nullptr);

// Moves the pixels of each row by `shift` to the right (negative: to the left) and repeats the
// sample at the edge. False, and nothing moved, when the shift is as long as the row or longer.
template <class Sample>
bool ShiftLines(const Rows<Sample>& rows, int32_t shift);

// Lays two prints over each other: white leaves the other as it is, but for one level.
void MultiplyRgb8(const Rows<const uint8_t>& a, const Rows<const uint8_t>& b,
                  const Rows<uint8_t>& out);

// Sets the planes whose bit (1 for the first) isn't in `keep` to 0, and answers how many stay.
int MaskChannels(const Rows<uint8_t>& rows, unsigned keep);

}  // namespace qm
