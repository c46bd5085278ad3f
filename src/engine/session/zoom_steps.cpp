#include "engine/session/zoom_steps.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"

namespace qm {

double NextZoomPercent(const ZoomRange& range) {
    const auto next = std::ranges::upper_bound(kZoomPercentList, range.current);
    if (next == kZoomPercentList.end() || *next > range.largest) return 0;
    return *next / 100.0;
}

double PreviousZoomPercent(const ZoomRange& range) {
    const auto current = std::ranges::lower_bound(kZoomPercentList, range.current);
    if (current == kZoomPercentList.begin()) return 0;
    const int previous = *std::prev(current);
    return previous > range.fullView ? previous / 100.0 : 0;
}

DoubleRect ZoomedArea(const PreviewGeometry& preview, double pixelsX, double pixelsY, double factor,
                      const DoublePoint& centre) {
    const auto side = [factor](int32_t shown, double pixels, double inches) {
        return std::min(inches, shown / (pixels * factor) * inches);
    };
    const double width = side(GetRectWidth(preview.area), pixelsX, preview.imageWidth);
    const double height = side(GetRectHeight(preview.area), pixelsY, preview.imageHeight);
    return {std::clamp(centre.x - width / 2, 0.0, preview.imageWidth - width),
            std::clamp(centre.y - height / 2, 0.0, preview.imageHeight - height), width, height};
}

}  // namespace qm
