// Follows the lines of an edge map and keeps their straight pieces, from which frames are put
// together.
#pragma once

#include <functional>
#include <vector>

#include "engine/detect/edge_map.h"
#include "engine/detect/line_geometry.h"

namespace qm {

// Hears how much of a search is done (0 ... 1) and answers true to end it early.
using FrameProgressCallback = std::function<bool(double done)>;

// Pieces of at least 2 mm, by rising angle, which lies from 0 up to pi. The marks of the map
// change. With `axisAlignedOnly` pieces end where they leave the directions of rows and columns. An
// early end leaves what was found so far.
std::vector<LineSegment> FindFrameCandidates(EdgeMap& map, double dpi, bool axisAlignedOnly,
                                             const FrameProgressCallback& progress);

}  // namespace qm
