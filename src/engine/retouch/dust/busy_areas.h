// Foliage, grain and fine patterns look like dust on a line through them. Where the picture around
// a defect varies much, it is taken for a part of the picture.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

// Turns marked pixels into rejected ones where the brightness around them varies too much:
// variance / 10 of a square with the side `window`, on the scale of 8 bits, reaches `limit`.
// `border` rows and one more at the top and at the bottom stay as they are. False: stopped.
template <class Sample>
bool RejectBusyAreas(const Rows<const Sample>& image, const Rows<uint8_t>& labels, int32_t window,
                     int32_t border, int32_t limit, const PassProgress& progress);

}  // namespace qm
