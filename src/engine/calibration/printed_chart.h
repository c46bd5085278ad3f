// Measures the patches of a printed test chart that was scanned into the preview: a grid of colours
// that begins with four dark and four light patches, by which it is known how the chart lies. The
// companion library's printer assistant asks for it.
#pragma once

#include <array>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "engine/image/region_buffer.h"

namespace qm {

class IcmTransform;

struct PrintedChart {
    DoubleRect frame;  // around the upright chart, in the units of the region
    double angle = 0;  // radians, as frames have it
    int columns = 0;
    int rows = 0;
    int patches = 0;
    DoublePoint inset{0.2, 0.2};  // of each patch, in parts of its size
};

// L, a and b of each patch. `gamma` is the exponent from the levels of the picture to those of the
// profile that `toLab` begins with. Empty when there is no such chart.
std::vector<std::array<float, 3>> MeasurePatchLabValues(const RegionBuffer16& picture,
                                                        const PrintedChart& chart, double gamma,
                                                        const IcmTransform& toLab);

}  // namespace qm
