// Finds the edges of a calibration target inside a rough outline of it, by the bright and the dark
// marker at the ends of one long side.
#pragma once

#include "engine/base/geometry/polygon_kit.h"
#include "engine/color/working_space.h"
#include "engine/image/rows.h"

namespace qm {

// Where the search for the markers begins.
enum class TargetSurround {
    kMeasured,  // the outline holds a margin: it ends where the target's tones begin
    kNarrow,    // the person drew the outline close around the target
};
// The corners of the target in pixels of the picture: the far ends of the sides that begin at the
// bright and the dark marker, then the dark and the bright marker. Without markers the outline, a
// little smaller. Empty when the outline is no quad. `pixelsPerCm` is across.
PointList FindRectanglesInImage(const Rows<const uint8_t>& picture, PointList outline,
                                double pixelsPerCmX, double pixelsPerCmY, TargetSurround surround,
                                const WorkingSpace& space);

}  // namespace qm
