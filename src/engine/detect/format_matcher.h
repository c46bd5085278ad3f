// Frames of known formats among the edges of a picture, lying at any angle.
#pragma once

#include <span>
#include <vector>

#include "engine/detect/film_frame_quad.h"
#include "engine/detect/line_geometry.h"
#include "engine/detect/segment_tracing.h"
#include "engine/image/rows.h"

namespace qm {

// In millimetres. A side of 0 fits any length.
struct FilmFormat {
    int32_t width = 0;
    int32_t height = 0;
    bool operator==(const FilmFormat&) const = default;
};

struct FormatMatch {
    double dpi = 0;
    double tolerance = 0;                 // pixels
    std::span<const FilmFormat> formats;  // without any, all rectangles are frames
    // Frames have no white along their edges, and mounts of 5 x 5 cm stand for their windows.
    bool verifyFrames = false;
    bool averagePairs = false;
};
std::vector<FilmFrameQuad> MatchFramesByFormat(const Rows<const uint8_t>& grey,
                                               std::vector<LineSegment> segments,
                                               const FormatMatch& match,
                                               const FrameProgressCallback& progress);

}  // namespace qm
