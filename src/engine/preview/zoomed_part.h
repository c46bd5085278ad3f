// Which part of the picture a preview shows when it is zoomed to an area.
#pragma once

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

// How much is seen around the area.
enum class ZoomMargin { kNone, kSmall, kNormal, kLarge };

// The area with its margin, inside the picture.
DoubleRect AddZoomMargin(const PreviewGeometry& preview, const DoubleRect& area, ZoomMargin margin);

// The whole area, in the middle where the edges of the picture allow it, in the proportions of the
// preview. `largestScale` limits the preview pixels for each inch of the picture.
DoubleRect StepPreviewZoom(const PreviewGeometry& preview, const DoubleRect& area,
                           ZoomMargin margin, double largestScale);

}  // namespace qm
