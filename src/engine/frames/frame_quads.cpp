#include "engine/frames/frame_quads.h"

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_settings.h"

namespace qm {

PointList MakeQuadFromFrame(const DoubleQuad& corners, const PreviewGeometry& preview,
                            bool orient) {
    PointList quad;
    for (const DoublePoint& corner : corners) {
        const POINT place = ImagePointToPreview(preview, corner, orient);
        quad.push_back({place.x - preview.area.left, place.y - preview.area.top});
    }
    return quad;
}

bool SetFrameFromQuad(FrameSettings& frame, std::span<const POINT> quad,
                      const PreviewGeometry& preview, bool unorient) {
    const auto oriented = FindOrientedRectangle(quad);
    if (!oriented) return false;
    const RECT bounds = GetPolygonBounds(oriented->upright, {preview.area.left, preview.area.top});
    frame.unrotatedRect = PreviewRectToImageRect(preview, bounds, unorient);
    const Orientation& shown = preview.orientation;
    frame.fineRotation =
        unorient ? static_cast<float>(PreviewAngle(oriented->angle, shown.mirrorX, shown.mirrorY))
                 : oriented->angle;
    frame.frameRect = RotateFrameRect(frame.unrotatedRect, frame.fineRotation);
    frame.rotationBaseRect = frame.frameRect;
    return true;
}

}  // namespace qm
