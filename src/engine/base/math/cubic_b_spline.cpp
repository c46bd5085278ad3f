/*
 * Sums shifted, truncated cubes so that one formula covers the whole curve; at 0 it gives (8 - 4)
 * / 6.
 */
#include "engine/base/math/cubic_b_spline.h"

namespace qm {
namespace {

float PositiveCube(float t) { return t > 0 ? t * t * t : 0; }

}  // namespace

float CubicBSpline(float x) {
    return (PositiveCube(x + 2) - 4 * PositiveCube(x + 1) + 6 * PositiveCube(x) -
            4 * PositiveCube(x - 1)) *
           0.16666667F;
}

}  // namespace qm
