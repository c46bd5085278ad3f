#include "engine/frames/frame_quads.h"

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_settings.h"

namespace qm {

bool SetFrameFromQuad(FrameSettings& frame, std::span<const POINT> quad,
                      const PreviewGeometry& preview) {
    const auto oriented = FindOrientedRectangle(quad);
    if (!oriented) return false;
    const RECT bounds = GetPolygonBounds(oriented->upright, {preview.area.left, preview.area.top});
    frame.unrotatedRect = PreviewRectToImageRect(preview, bounds);
    const Orientation& shown = preview.orientation;
    frame.fineRotation =
        static_cast<float>(PreviewAngle(oriented->angle, shown.mirrorX, shown.mirrorY));
    frame.frameRect = RotateFrameRect(frame.unrotatedRect, frame.fineRotation);
    frame.rotationBaseRect = frame.frameRect;
    return true;
}

}  // namespace qm
