// From millimetres of the page to the pixels of the page view, and back. Pixels are only shown:
// what a drag makes is computed from the mouse's place on the page.
#pragma once

#include <cmath>

#include "engine/base/geometry/double_rect.h"
#include "platform/base/types.h"

namespace qm {

struct PageScale {
    double pixelsPerMm = 1;
    POINT corner;  // of the paper, in the view's item; it moves when the view is scrolled

    DoublePoint ToPage(POINT pixel) const {
        return {(pixel.x - corner.x) / pixelsPerMm, (pixel.y - corner.y) / pixelsPerMm};
    }
    int ToPixelX(double mm) const { return corner.x + Length(mm); }
    int ToPixelY(double mm) const { return corner.y + Length(mm); }
    POINT ToPixel(DoublePoint point) const { return {ToPixelX(point.x), ToPixelY(point.y)}; }
    RECT ToPixels(const DoubleRect& rect) const {
        return {ToPixelX(rect.x), ToPixelY(rect.y), ToPixelX(rect.x + rect.width),
                ToPixelY(rect.y + rect.height)};
    }
    int Length(double mm) const { return static_cast<int>(std::lround(mm * pixelsPerMm)); }
};

}  // namespace qm
