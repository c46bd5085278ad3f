// Quads of whole pixels on the preview: what frame detection finds with the polygon kit becomes the
// place of a frame here.
#pragma once

#include "engine/base/geometry/polygon_kit.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

struct FrameSettings;

// Makes a detected quad the place of the frame, with its fine rotation. False for no quad.
bool SetFrameFromQuad(FrameSettings& frame, std::span<const POINT> quad,
                      const PreviewGeometry& preview);

}  // namespace qm
