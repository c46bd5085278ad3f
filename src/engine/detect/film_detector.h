// Finds the frames of film strips, mounted slides and single frames by the sizes they have on film.
// Needs the true resolution of the scan.
#pragma once

#include <vector>

#include "engine/detect/film_frame_quad.h"
#include "engine/detect/format_matcher.h"
#include "engine/detect/segment_tracing.h"
#include "engine/image/rows.h"

namespace qm {

struct FilmSearch {
    double dpi = 0;
    RECT area;                        // of the picture that is searched
    std::vector<FilmFormat> formats;  // most likely first; without any, all rectangles are frames
    // By tones and the first format alone, where it is known how the film lies; else by edges.
    bool isDirect = false;
    // The film is 35 mm; by edges it is then a strip that runs down the picture.
    bool isStrip35mm = false;
    bool axisAlignedOnly = false;
    // By edges and formats: see `FormatMatch`.
    bool verifyFrames = false;
    bool averagePairs = false;
};

// The picture is grey, or red, green and blue. Empty when nothing is found or the resolution makes
// no sense. Corners are pixels of the picture and can lie outside it, so callers clamp what they
// make of them.
std::vector<FilmFrameQuad> DetectFilmFrames(const Rows<const uint8_t>& picture,
                                            const FilmSearch& search,
                                            const FrameProgressCallback& progress = {});

}  // namespace qm
