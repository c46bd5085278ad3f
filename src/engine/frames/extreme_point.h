// The brightest and the darkest place of a frame on the preview, which people look at to judge its
// highlights and shadows.
#pragma once

#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/frames/preview_geometry.h"
#include "engine/image/packed_bitmap.h"

namespace qm {

// The first pixel, row by row on the unturned preview, whose sum of red, green and blue is the
// largest or smallest. `inset` percent of the frame's width and height are left out, at most 80.
std::optional<POINT> FindExtremePoint(const PackedDib& picture, const PreviewGeometry& preview,
                                      const FrameSettings& frame, int inset, bool brightest);

}  // namespace qm
