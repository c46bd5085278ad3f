// The light in which the current camera raw picture is developed: chosen from a list, measured on
// the preview, or as the camera saw it. A chart of known colours in the picture calibrates the
// camera.
#pragma once

#include <optional>

#include "engine/base/geometry/double_rect.h"

namespace qm {

// One of the lights that have values of their own; others change nothing.
void SelectLightSource(int light);
// Makes an area, in inches, neutral, or the picture on the whole. False, and nothing changed, when
// that has no neutral.
bool RunAutoWhiteBalance(const std::optional<DoubleRect>& area);
// The same; and then the current frame must lie on a colour checker, by which the colours of the
// camera are found out and appended to "xCameraRawRGB.txt". Answers whether that was done.
bool CalibrateCamera(const std::optional<DoubleRect>& area);
// Finds out which light of the list the values in force belong to. Those of none are remembered as
// the custom light.
void UpdateLightSourceSelection();

}  // namespace qm
