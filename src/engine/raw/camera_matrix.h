// Matrices from the colours of a camera to red, green and blue.
#pragma once

#include "engine/base/math/matrix.h"
#include "engine/raw/raw_description.h"

namespace qm {

// From linear sRGB to XYZ relative to its white, which is 1, 1, 1.
Matrix3x3 GetRgbToXyzMatrix();

// Makes the camera's matrix to sRGB, and the multipliers for daylight, out of one that takes XYZ to
// the colours of the camera. A matrix that can't be turned around changes nothing.
void SetCameraXyzMatrix(RawDescription& raw, const XyzToCamera& xyzToCamera);

// For sensors with layers in place of a mosaic.
void SetFoveonMatrix(RawDescription& raw);
// Between the plain colours of the sensor (0) and strong ones (1).
void SetDc20Matrix(RawDescription& raw, float weight);

}  // namespace qm
