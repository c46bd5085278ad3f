/*
 * Pins down the results of the polygon functions on small shapes that can be worked out by hand:
 * angles, hit tests, rotation and scaling, hulls, simplified lines and enclosing rectangles. Much
 * of it is about rounding, because points are whole pixels and the operations round differently.
 * The last test joins the parts: a tilted quad on a preview becomes the rectangle and fine
 * rotation of a frame.
 */
#include "engine/base/geometry/polygon_kit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/frames/frame_quads.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr float kTenDegrees = 0.17453293f;
const PointList kSquare{{0, 0}, {10, 0}, {10, 10}, {0, 10}};

TEST(PolygonKit, DirectionsOfTheQuartersAreExact) {
    // These angles are in degrees and grow from +x towards +y, whereas RotatePolygon takes
    // radians.
    EXPECT_EQ(GetPointPairAngle({0, 0}, {5, 0}), 0);
    EXPECT_EQ(GetPointPairAngle({0, 0}, {0, 5}), 90);
    EXPECT_EQ(GetPointPairAngle({0, 0}, {-5, 0}), 180);
    EXPECT_EQ(GetPointPairAngle({0, 0}, {0, -5}), 270);
    EXPECT_NEAR(GetPointPairAngle({0, 0}, {5, -5}), 315, 0.1);
}

TEST(PolygonKit, LocatesPoints) {
    const PointList triangle{{0, 0}, {10, 10}, {0, 10}};
    EXPECT_EQ(LocatePointInPolygon(kSquare, {5, 5}), 1);
    // Points on the left edge count as inside and those on the right edge as outside. The 0
    // further down is for a point on the slanting edge from (0, 0) to (10, 10).
    EXPECT_EQ(LocatePointInPolygon(kSquare, {0, 5}), 1);
    EXPECT_EQ(LocatePointInPolygon(kSquare, {10, 5}), -1);
    EXPECT_EQ(LocatePointInPolygon(kSquare, {20, 5}), -1);
    EXPECT_EQ(LocatePointInPolygon(triangle, {5, 5}), 0);
    EXPECT_EQ(LocatePointInPolygon({}, {5, 5}), -1);
    const PointList corner = MakeQuadFromRect({9, 9, 40, 40});
    // One corner at (9, 9) is enough, though the quad reaches out to 40; with its corner at (11,
    // 11) it no longer meets the square.
    EXPECT_TRUE(IsPolygonInsidePolygon(corner, kSquare));
    EXPECT_FALSE(IsPolygonInsidePolygon(MakeQuadFromRect({11, 11, 40, 40}), kSquare));
}

TEST(PolygonKit, TurnsWithTheRoundingOfEachOperation) {
    EXPECT_EQ(RotatePolygon(PointList{{1, 0}}, 1.5707964f, POINT{0, 0}), (PointList{{0, 1}}));
    // Half a turn about a centre between two pixels never happens; halves come from scaling.
    EXPECT_EQ(RotatePointAbout({0, 0}, {5, -5}, 0, 0.5f), (POINT{3, -2}));
    // The centroid is at (2/3, 1/3) and is cut down to whole pixels; rounding would give (1, 0).
    EXPECT_EQ(GetPolygonCentroid(PointList{{0, 0}, {1, 0}, {1, 1}}), (POINT{0, 0}));
    PointList square = kSquare;
    // The factor is the share of the size that goes from each side. 0.25 of 10 puts the sides at
    // 2.5 and 7.5, which round to 3 and 8. With 0.6 the sides would pass each other, so the
    // polygon stays as it was.
    ScalePolygonAboutCentroid(square, 0.6);
    EXPECT_EQ(square, kSquare);
    ScalePolygonAboutCentroid(square, 0.25);
    EXPECT_EQ(square, (PointList{{3, 3}, {8, 3}, {8, 8}, {3, 8}}));
}

TEST(PolygonKit, StraightensTiltedRectangles) {
    const PointList rect = MakeQuadFromRect({100, 100, 300, 200});
    for (const float tilt : {0.0f, kTenDegrees, -kTenDegrees}) {
        const PointList tilted = RotatePolygon(rect, tilt);
        const auto oriented = FindOrientedRectangle(tilted);
        ASSERT_TRUE(oriented);
        // The angle is the turn that sets the rectangle upright, hence the opposite of the tilt.
        // The tolerances allow for corners that were rounded to whole pixels.
        EXPECT_NEAR(oriented->angle, -tilt, 0.01);
        for (size_t i = 0; i < 4; ++i) {
            EXPECT_NEAR(oriented->upright[i].x, rect[i].x, 2);
            EXPECT_NEAR(oriented->upright[i].y, rect[i].y, 2);
        }
    }
    EXPECT_FALSE(FindOrientedRectangle(std::span(rect).first(3)));
    // Corners that coincide have no direction.
    EXPECT_FALSE(FindOrientedRectangle(PointList{{5, 5}, {5, 5}, {5, 5}, {5, 5}}));
}

TEST(PolygonKit, InflatesQuads) {
    PointList quad = MakeQuadFromRect({10, 10, 30, 20});
    ASSERT_TRUE(InflateQuad(quad, -3));
    EXPECT_EQ(quad, MakeQuadFromRect({13, 13, 27, 17}));
    // The quad is changed in place, so this starts from the shrunk one: 13 - 6 = 7 and 27 + 6 =
    // 33.
    ASSERT_TRUE(InflateQuad(quad, 6));
    EXPECT_EQ(quad, MakeQuadFromRect({7, 7, 33, 23}));
    // The corners of a mirrored quad run the other way.
    PointList mirrored{{10, 10}, {10, 20}, {30, 20}, {30, 10}};
    ASSERT_TRUE(InflateQuad(mirrored, 2));
    EXPECT_EQ(mirrored, (PointList{{8, 8}, {8, 22}, {32, 22}, {32, 8}}));
}

TEST(PolygonKit, FindsTheSpanOfARow) {
    // The left edge crosses row 1 at 3.2, the right one at 17.8.
    const PointList quad{{3, 0}, {18, 0}, {17, 5}, {4, 5}};
    const auto span = GetQuadSpanAtRow(quad, 1);
    ASSERT_TRUE(span);
    // The ends are rounded inwards, so that the span holds just the pixels between the edges.
    EXPECT_EQ(span->first, 4);
    EXPECT_EQ(span->last, 17);
    EXPECT_FALSE(GetQuadSpanAtRow(quad, -1));
    // The quad reaches down to row 5, so 6 is the first row below it.
    EXPECT_FALSE(GetQuadSpanAtRow(quad, 6));
}

TEST(PolygonKit, HullLeavesInnerPointsOut) {
    const PointList points{{5, 5}, {0, 0}, {10, 0}, {3, 7}, {10, 10}, {0, 10}, {7, 2}};
    const PointList hull = GetConvexHull(points);
    EXPECT_EQ(hull, (PointList{{0, 0}, {0, 10}, {10, 10}, {10, 0}}));
    // Two points have no hull and come back in the order given.
    EXPECT_EQ(GetConvexHull(std::span(points).first(2)), (PointList{{5, 5}, {0, 0}}));
    // Nearly vertical neighbours come in the wrong order; the hull must bear it.
    const PointList narrow{{0, 0}, {1, 100000}, {0, 90000}, {0, 100}, {-1, 90000}};
    EXPECT_GE(GetConvexHull(narrow).size(), 3u);
}

TEST(PolygonKit, SimplifiesLines) {
    const PointList bent{{0, 0}, {5, 1}, {10, 0}, {10, 5}, {11, 9}, {10, 20}};
    // (10, 0) is about 8.9 away from the line between the two ends and has to stay. After that (5,
    // 1) and (11, 9) are 1 away from their new lines, less than the tolerance of 2, and are
    // dropped.
    EXPECT_EQ(SimplifyPolyline(bent, 2), (PointList{{0, 0}, {10, 0}, {10, 20}}));
    EXPECT_EQ(SimplifyPolyline(PointList{{0, 0}, {5, 1}, {10, 0}}, 2),
              (PointList{{0, 0}, {10, 0}}));
}

TEST(PolygonKit, EnclosesInTheSmallestRectangle) {
    EXPECT_EQ(FindMinimumAreaRectangle(MakeQuadFromRect({2, 3, 22, 13})),
              MakeQuadFromRect({2, 3, 22, 13}));
    // Points on one line enclose no area, which gives an empty list.
    EXPECT_TRUE(FindMinimumAreaRectangle(PointList{{0, 0}, {5, 5}, {9, 9}}).empty());
}

TEST(PolygonKit, DetectedQuadBecomesTheFrame) {
    // 600 pixels show 6 inches, so 100 pixels are one inch: the quad from 100 to 300 starts at 1
    // and is 2 wide.
    const PreviewGeometry preview = MakePreviewGeometry({0, 0, 600, 400}, {}, 6, 4);
    FrameSettings frame;
    const PointList quad = RotatePolygon(MakeQuadFromRect({100, 100, 300, 200}), kTenDegrees);
    ASSERT_TRUE(SetFrameFromQuad(frame, quad, preview));
    EXPECT_NEAR(frame.fineRotation, -kTenDegrees, 0.01);
    EXPECT_NEAR(frame.unrotatedRect.x, 1, 0.03);
    EXPECT_NEAR(frame.unrotatedRect.width, 2, 0.03);
    // A box of 2 x 1 inches turned by 10 degrees.
    EXPECT_NEAR(frame.frameRect.width, 2 * std::cos(kTenDegrees) + std::sin(kTenDegrees), 0.05);
    EXPECT_EQ(frame.rotationBaseRect, frame.frameRect);
    EXPECT_FALSE(SetFrameFromQuad(frame, std::span(quad).first(3), preview));
    // What a mirrored preview shows is turned the other way on the image.
    const PreviewGeometry mirrored = MakePreviewGeometry({0, 0, 600, 400}, {.mirrorX = true}, 6, 4);
    ASSERT_TRUE(SetFrameFromQuad(frame, quad, mirrored));
    EXPECT_NEAR(frame.fineRotation, kTenDegrees, 0.01);
}

}  // namespace
}  // namespace qm
