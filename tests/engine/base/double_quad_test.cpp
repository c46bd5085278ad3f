/*
 * Exercises the geometry of four-cornered shapes: the corner order made from a rectangle, the
 * inside test, the mapping from the unit square, and the way back from a turned quad to its
 * rectangle and angle. Most cases start from one rectangle, turned about its own centre so that
 * the centre stays put.
 */
#include "engine/base/geometry/double_quad.h"

#include <gtest/gtest.h>

#include <numbers>

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;
// Left, top, width and height, so the corners reach {40, 60} and the centre is {25, 40}.
const DoubleRect kRect{10, 20, 30, 40};

void ExpectNear(const DoublePoint& a, const DoublePoint& b) {
    EXPECT_NEAR(a.x, b.x, 1e-9);
    EXPECT_NEAR(a.y, b.y, 1e-9);
}

TEST(DoubleQuad, CornersFollowMirrorsAndTurn) {
    const DoublePoint a{10, 20}, b{40, 20}, c{40, 60}, d{10, 60};
    EXPECT_EQ(QuadFromRect(kRect), (DoubleQuad{a, b, c, d}));
    // A mirror changes the order of the corners, not the area covered: left and right swap, so b
    // comes first.
    EXPECT_EQ(QuadFromRect(kRect, true), (DoubleQuad{b, a, d, c}));
    EXPECT_EQ(QuadFromRect(kRect, false, true), (DoubleQuad{d, c, b, a}));
    // The turn shifts the order by one place, so the list starts with d.
    EXPECT_EQ(QuadFromRect(kRect, false, false, true), (DoubleQuad{d, a, b, c}));
    EXPECT_EQ(QuadBounds({{{1, 5}, {4, 2}, {3, 9}, {2, 3}}}), (DoubleRect{1, 2, 3, 7}));
}

TEST(DoubleQuad, TellsInsideByWinding) {
    const DoubleQuad quad = RotateQuad(QuadFromRect(kRect), 0.3, {25, 40});
    EXPECT_TRUE(IsPointInQuad(QuadCentroid(quad), quad));
    // The last argument asks for the opposite winding, so the same point in the same quad is now
    // outside.
    EXPECT_FALSE(IsPointInQuad(QuadCentroid(quad), quad, true));
    EXPECT_FALSE(IsPointInQuad({10, 20}, quad));
    DoubleQuad reversed = quad;
    ReverseQuadPoints(reversed);
    EXPECT_FALSE(IsPointInQuad(QuadCentroid(quad), reversed));
    EXPECT_TRUE(IsPointInQuad(QuadCentroid(quad), reversed, true));
}

TEST(DoubleQuad, MapsTheUnitSquareOntoItself) {
    const DoubleQuad quad{{{1, 1}, {5, 2}, {6, 7}, {0, 4}}};
    const auto transform = TransformQuad(quad);
    ASSERT_TRUE(transform);
    DoubleQuad points = QuadFromRect({0, 0, 1, 1});
    MapPointsThroughQuad(*transform, points);
    // Corner i of the square has to land on corner i of the quad; the order counts as well as the
    // places.
    for (size_t i = 0; i < 4; ++i) ExpectNear(points[i], quad[i]);
    // The middle of the square is the mean of the corners.
    DoubleQuad middle{{{0.5, 0.5}}};
    MapPointsThroughQuad(*transform, middle);
    // (1 + 5 + 6 + 0) / 4 = 3 and (1 + 2 + 7 + 4) / 4 = 3.5. A perspective mapping would give the
    // crossing of the diagonals instead, {2.625, 2.95}.
    ExpectNear(middle[0], {3, 3.5});
    // The first, second and fourth corners lie on the line y = x, so the sides meeting at the
    // first corner are parallel and there is no transform.
    EXPECT_FALSE(TransformQuad({{{0, 0}, {1, 1}, {3, 0}, {2, 2}}}));
}

TEST(DoubleQuad, FindsTheTurnedRectangle) {
    // The same corners also fit a rectangle with its sides swapped and turned by 90 degrees more,
    // so the angles stay below 45 either way.
    for (const double degrees : {0.0, 30.0, -30.0, 44.0, -44.0}) {
        const double angle = degrees * kPi / 180;
        const DoubleQuad quad = RotateQuad(QuadFromRect(kRect), angle, {25, 40});
        const OrientedBounds bounds = OrientedBoundsOfQuad(quad);
        EXPECT_NEAR(bounds.angle, angle, 1e-9);
        EXPECT_NEAR(bounds.rect.x, 10, 1e-9);
        EXPECT_NEAR(bounds.rect.y, 20, 1e-9);
        EXPECT_NEAR(bounds.rect.width, 30, 1e-9);
        EXPECT_NEAR(bounds.rect.height, 40, 1e-9);
        for (size_t i = 0; i < 4; ++i) ExpectNear(bounds.corners[i], quad[i]);
    }
}

TEST(DoubleQuad, DistanceIsPositiveBelowALineToTheRight) {
    EXPECT_EQ(SignedDistanceToLine({0, 1}, {0, 0}, {1, 0}), 1);
    EXPECT_EQ(SignedDistanceToLine({0, -2}, {0, 0}, {1, 0}), -2);
    // Two equal points make no line; the result is then the distance to that point, here 5 from 3
    // and 4.
    EXPECT_EQ(SignedDistanceToLine({0, 0}, {3, 4}, {3, 4}), 5);
}

}  // namespace
}  // namespace qm
