// How the image lies on the preview: `PreviewGeometry` is a plain value with all that the way
// between image units (inches, in which frames keep their place) and preview pixels depends on.
// Frame overlay, mouse handling, pipettes and detection convert with it; the preview window fills
// it.
#pragma once

#include <optional>

#include "engine/base/geometry/double_quad.h"
#include "engine/base/geometry/double_rect.h"
#include "engine/image/orientation.h"
#include "platform/base/types.h"

namespace qm {

struct PreviewGeometry {
    RECT area;                // what the image fills before it is mirrored and turned
    Orientation orientation;  // how it is then shown
    double imageWidth = 0;    // full extent of the image in inches
    double imageHeight = 0;
    std::optional<DoubleRect> visible;  // the part that a zoomed preview shows

    DoubleRect VisiblePart() const {
        return visible ? *visible : DoubleRect{0, 0, imageWidth, imageHeight};
    }
    // The preview as it would be with the image neither mirrored nor turned.
    PreviewGeometry Unturned() const { return {area, {}, imageWidth, imageHeight, visible}; }
    bool operator==(const PreviewGeometry&) const = default;
};

// For a preview control with this client rectangle, in which the image is shown turned.
PreviewGeometry MakePreviewGeometry(RECT client, Orientation orientation, double imageWidth,
                                    double imageHeight, std::optional<DoubleRect> visible = {});

RECT ImageRectToPreviewRect(const PreviewGeometry& preview, const DoubleRect& rect);
DoubleRect PreviewRectToImageRect(const PreviewGeometry& preview, const RECT& rect);
POINT ImagePointToPreview(const PreviewGeometry& preview, const DoublePoint& point);
DoublePoint PreviewPointToImage(const PreviewGeometry& preview, const POINT& point);

// The corner whose place on the shown preview is nearest, if that is closer than 5 pixels.
std::optional<int> FindNearestQuadCorner(const PreviewGeometry& preview, const POINT& point,
                                         const DoubleQuad& quad);
bool IsPointInQuadPreview(const PreviewGeometry& preview, const POINT& point,
                          const DoubleQuad& quad);

}  // namespace qm
