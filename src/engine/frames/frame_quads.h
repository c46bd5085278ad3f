// Frames as quads of whole pixels on the preview, and back: what frame detection, cropping and
// calibration find with the polygon kit becomes the place of a frame here.
#pragma once

#include "engine/base/geometry/polygon_kit.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

struct FrameSettings;

// Between corners in image units and pixels relative to the preview's area.
PointList MakeQuadFromFrame(const DoubleQuad& corners, const PreviewGeometry& preview, bool orient);
// Makes a detected quad the place of the frame, with its fine rotation. False for no quad.
bool SetFrameFromQuad(FrameSettings& frame, std::span<const POINT> quad,
                      const PreviewGeometry& preview, bool unorient);

}  // namespace qm
