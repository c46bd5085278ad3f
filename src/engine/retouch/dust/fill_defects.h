// Replaces the pixels that a defect map marks by what surrounds them.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

// Fills from the rim of each defect inwards: pixels with many clean neighbours come first, and each
// filled pixel helps those after it. `window` is the side of the square that a pixel takes its
// colour from: 3, 5 or 7. The map is clean afterwards. False: stopped.
template <class Sample>
bool FillDefects(const Rows<Sample>& image, const Rows<uint8_t>& labels, int32_t window,
                 const PassProgress& progress);

}  // namespace qm
