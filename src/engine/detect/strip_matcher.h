// Frames of 35 mm film that runs down the picture, found by its edges. Knows how far apart frames
// are, and fills gaps where a picture has no edges of its own.
#pragma once

#include <vector>

#include "engine/detect/film_frame_quad.h"
#include "engine/detect/line_geometry.h"
#include "engine/image/rows.h"

namespace qm {

// `tolerance` is a millimetre in whole pixels.
std::vector<FilmFrameQuad> MatchFrames35mmStrip(const Rows<const uint8_t>& grey,
                                                const std::vector<LineSegment>& segments,
                                                double dpi, int32_t tolerance);

}  // namespace qm
