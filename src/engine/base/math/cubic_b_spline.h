// The cubic B-spline basis, with which local contrast and descreening interpolate between samples.
#pragma once

namespace qm {

// Weight of a sample at the distance `x`, which must lie within -2 to 2. Computed in single
// precision at every step.
float CubicBSpline(float x);

}  // namespace qm
