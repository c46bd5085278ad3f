// Removes the halftone screen of a printed page and keeps its edges: even areas are smoothed most,
// areas with texture less, and text hardly at all. Works on a whole scan, since the strength of the
// filter changes along ramps.
#pragma once

#include "engine/image/rows.h"

namespace qm {

struct AdaptiveDescreenSettings {
    double frequency = 0;  // see `DescreenSettings::frequency`
    bool protectsText = false;
    float sensitivity = 50;  // 1 to 100
    float adaptation = 50;   // 1 to 100
};

// Filters the image in place. Steps the current progress. False when the person stopped it; the
// image is of no use then.
template <class Sample>
bool DescreenAdaptively(const Rows<Sample>& image, const AdaptiveDescreenSettings& settings);

}  // namespace qm
