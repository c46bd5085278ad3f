// What "Find Image Frames" can look for: pictures of any kind, film of certain sizes, and the
// windows of the film holder that a picture was scanned in.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "engine/detect/format_matcher.h"

namespace qm {

// The window of a mounted slide, in millimetres.
constexpr FilmFormat kSlideWindow{35, 23};

struct FramePreset {
    int text = 0;        // 0: a line between groups of the menu
    FilmFormat frame{};  // 0 x 0: any size
    bool isSlide = false;
    bool isStrip = false;
    std::vector<DoubleRect> windows;  // of a holder, in mm from the corner of the scan area

    // The last entry finds nothing: it gives all frames the settings of the current one.
    bool CopiesSettings() const { return isSlide && isStrip; }
    bool operator==(const FramePreset&) const = default;
};

// Pictures on the whole original, whatever their size.
FramePreset AnyPictures();

// The entries for an original of this size (inches). Holders are known by the scanner's family and
// model; 0 has none.
std::vector<FramePreset> ListFramePresets(double width, double height, int32_t deviceFamily,
                                          int32_t deviceModel);
// For the part of the current image that the preview shows.
std::vector<FramePreset> ListFramePresets();

// Scans keep the scanner's resolution beside the one that they are printed with: the original's
// inches for each inch of the current image.
double GetOriginalScale();

}  // namespace qm
