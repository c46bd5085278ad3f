#include "engine/preview/zoomed_part.h"

#include <algorithm>

namespace qm {
namespace {

double GrowthOf(ZoomMargin margin) {
    switch (margin) {
        case ZoomMargin::kSmall:
            return 1.1;
        case ZoomMargin::kNormal:
            return 1.2;
        case ZoomMargin::kLarge:
            return 1.5;
        default:
            return 1;
    }
}

// Where a stretch of `shown` begins that has the old one in its middle, as far as the picture goes.
double PlaceAround(double start, double length, double shown, double limit) {
    return std::clamp(start + length / 2 - shown / 2, 0.0, limit - shown);
}

}  // namespace

DoubleRect AddZoomMargin(const PreviewGeometry& preview, const DoubleRect& area,
                         ZoomMargin margin) {
    const double width = std::min(area.width * GrowthOf(margin), preview.imageWidth);
    const double height = std::min(area.height * GrowthOf(margin), preview.imageHeight);
    return {PlaceAround(area.x, area.width, width, preview.imageWidth),
            PlaceAround(area.y, area.height, height, preview.imageHeight), width, height};
}

DoubleRect StepPreviewZoom(const PreviewGeometry& preview, const DoubleRect& area,
                           ZoomMargin margin, double largestScale) {
    const DoubleRect whole{0, 0, preview.imageWidth, preview.imageHeight};
    const double width = double(preview.area.right) - preview.area.left;
    const double height = double(preview.area.bottom) - preview.area.top;
    if (!(width > 0 && height > 0 && area.width > 0 && area.height > 0)) return whole;

    const double growth = GrowthOf(margin);
    const double scale =
        std::min({width / std::min(area.width * growth, whole.width),
                  height / std::min(area.height * growth, whole.height), largestScale});
    DoubleRect visible;
    visible.width = std::min(width / scale, whole.width);
    visible.height = std::min(height / scale, whole.height);
    visible.x = PlaceAround(area.x, area.width, visible.width, whole.width);
    visible.y = PlaceAround(area.y, area.height, visible.height, whole.height);
    return visible;
}

}  // namespace qm
