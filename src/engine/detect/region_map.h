// Finds what lies on a uniform background: a picture becomes a map of the cells that differ from
// the background, the map's regions become outlines, and each outline the smallest rectangle around
// it. The frame detector makes its first candidates this way.
#pragma once

#include <cstdint>

#include "engine/base/geometry/polygon_kit.h"
#include "engine/image/rows.h"

namespace qm {

// Which tones never differ from the background.
enum class IgnoredTones { kNone, kBright, kDark, kBoth };

// How `FindCandidateOutlines` tells what lies on the background.
enum class MapKind {
    kReflective,       // prints on a lid
    kLargeReflective,  // the same, without smoothing
    kTransparent,      // film and mounts, by each colour; taken a little larger than their edge
    kInsideRegion,     // prints within a region that was found before: taken a little smaller
};
struct MapSettings {
    MapKind kind = MapKind::kReflective;
    IgnoredTones ignored = IgnoredTones::kNone;
    int threshold = 25;  // for the reflective kinds; the others have their own
};
// One rectangle for each region, in pixels of the picture. Rectangles can reach outside it, and an
// outline without an area gives an empty list.
QuadList FindCandidateOutlines(const Rows<const uint8_t>& picture, const MapSettings& settings);

}  // namespace qm
