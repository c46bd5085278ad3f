// From rows of three colours to one channel, and on to 1-bit rows. The final image uses this where
// a grey or line-art frame is made from a colour picture.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/selective/grey_conversion.h"

namespace qm {

// Which value of a pixel becomes its grey.
enum class GreySource { AllColors = 0, Red = 1, Green = 2, Blue = 3 };

// `out` may be the first plane of `in`.
template <class Sample>
void ConvertRgbLinesToGray(const Rows<const Sample>& in, GreySource source,
                           const GreyConversion& conversion, const Rows<Sample>& out);

// Values below one half become black. The bytes of a row are (width + 7) / 8, and bits behind the
// last pixel are clear.
template <class Sample>
void ConvertGreyToBits(const Rows<const Sample>& in, uint8_t* bits, ptrdiff_t rowBytes);

}  // namespace qm
