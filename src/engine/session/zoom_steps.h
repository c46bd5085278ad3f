// The steps in which the preview is zoomed, and the part of the image that each step shows. The
// zoom menu and the zoom tool use them.
#pragma once

#include <array>

#include "engine/frames/preview_geometry.h"

namespace qm {

inline constexpr std::array kZoomPercentList{1, 3, 6, 12, 25, 33, 50, 66, 100, 200, 400, 800, 1000};

// What the steps depend on, in percent.
struct ZoomRange {
    int current = 100;
    int fullView = 100;  // at which the whole image fits
    int largest = 1000;
};
// As a factor; 0 when there is none.
double NextZoomPercent(const ZoomRange& range);
double PreviousZoomPercent(const ZoomRange& range);

// The part of the image that fills the preview at a zoom factor, as near around `centre` as the
// image allows. `pixelsX` and `pixelsY` are the size of the full image.
DoubleRect ZoomedArea(const PreviewGeometry& preview, double pixelsX, double pixelsY, double factor,
                      const DoublePoint& centre);

}  // namespace qm
