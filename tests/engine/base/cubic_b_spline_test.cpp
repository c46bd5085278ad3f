/*
 * Checks the weight function at known points, beyond its reach, and as a sum over four neighbours
 * one apart.
 */
#include "engine/base/math/cubic_b_spline.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(CubicBSpline, WeighsTheFourNeighboursToOne) {
    EXPECT_NEAR(CubicBSpline(0), 4.0 / 6, 1e-6);
    EXPECT_NEAR(CubicBSpline(1), 1.0 / 6, 1e-6);
    EXPECT_NEAR(CubicBSpline(-1), 1.0 / 6, 1e-6);
    // From 4/6 - x^2 + x^3/2 at x = 0.5: 0.6667 - 0.25 + 0.0625 = 23/48.
    EXPECT_NEAR(CubicBSpline(0.5F), 23.0 / 48, 1e-6);
    EXPECT_NEAR(CubicBSpline(2), 0, 1e-6);
    EXPECT_EQ(CubicBSpline(-2.5F), 0);
    for (float f = 0; f < 1; f += 0.125F) {
        EXPECT_NEAR(
            CubicBSpline(f + 1) + CubicBSpline(f) + CubicBSpline(f - 1) + CubicBSpline(f - 2), 1,
            1e-5);
    }
}

}  // namespace
}  // namespace qm
