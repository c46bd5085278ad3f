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

DoubleQuad FrameCornersFromQuad(std::span<const POINT> quad, const PreviewGeometry& preview,
                                bool unorient) {
    DoubleQuad corners{};
    if (quad.size() != 4) return corners;
    for (size_t i = 0; i < 4; ++i) {
        const int32_t x = quad[i].x + preview.area.left;
        const int32_t y = quad[i].y + preview.area.top;
        const DoubleRect pixel = PreviewRectToImageRect(preview, {x, y, x + 1, y + 1}, unorient);
        corners[i] = {pixel.x, pixel.y};
    }
    return corners;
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
