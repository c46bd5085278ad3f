// Frames on film by the tones along its sides, without looking for edges. Quick, and good where the
// place of the film is known, as in a holder.
#pragma once

#include <vector>

#include "engine/detect/film_frame_quad.h"
#include "engine/detect/format_matcher.h"
#include "engine/image/rows.h"

namespace qm {

// One frame inside the dark border around it, or in the middle where there is none.
std::vector<FilmFrameQuad> SearchFramesDirect(const Rows<const uint8_t>& grey, double dpi,
                                              FilmFormat format);
// The frames of a strip of 35 mm film along the picture's longer side, by the regular gaps between
// them. One frame alone isn't found.
std::vector<FilmFrameQuad> SearchFrames35mm(const Rows<const uint8_t>& grey, double dpi,
                                            const FilmFormat& format);

}  // namespace qm
