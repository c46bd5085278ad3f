// The exact corners of a printed chart of 38 x 27 dark and bright patches, for profiling a printer.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/base/geometry/polygon_kit.h"
#include "engine/image/rows.h"

namespace qm {

// Walks from a dark point towards a brighter one and answers the last dark pixel. Nothing when it
// doesn't get brighter before the end, or when one of the points lies outside the picture.
std::optional<POINT> FindEdgeAlongLine(const Rows<const uint16_t>& picture, const POINT& from,
                                       const POINT& to);

// Moves each corner of a rough outline to where the patch there ends. The outline itself when that
// isn't to be seen at all four.
PointList RefineChartCorners(const Rows<const uint16_t>& picture, const PointList& outline);

}  // namespace qm
