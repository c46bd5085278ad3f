// Matrices from the colours of a camera to red, green and blue.
#pragma once

#include "engine/base/math/matrix.h"
#include "engine/raw/raw_description.h"

namespace qm {

// XYZ relative to the white, which is 1, 1, 1, as the program's own spaces have it: adapted to D50
// like the colours in profiles. `toXyz` makes XYZ under any light, and its white of 1, 1, 1.
Matrix3x3 RelateToWhite(const Matrix3x3& toXyz);
// From linear sRGB to that.
Matrix3x3 GetRgbToXyzMatrix();

// Makes the camera's matrix to sRGB, and the multipliers for daylight, out of one that takes XYZ to
// the colours of the camera. A matrix that can't be turned around changes nothing.
void SetCameraXyzMatrix(RawDescription& raw, const XyzToCamera& xyzToCamera);

// For sensors with layers in place of a mosaic.
void SetFoveonMatrix(RawDescription& raw);
// Between the plain colours of the sensor (0) and strong ones (1).
void SetDc20Matrix(RawDescription& raw, float weight);

}  // namespace qm
