/*
 * Checks the arithmetic behind placing, turning and hitting frames, and the conversion between
 * inches on the image and pixels in the preview. Screen coordinates grow downwards while frame
 * angles grow anticlockwise, so many expected values depend on the sign of y. Cases are small
 * enough to work out by hand, and tolerances are used where sines and cosines enter.
 */
#include "engine/frames/frame_geometry.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "engine/frames/frame_settings.h"
#include "engine/frames/preview_geometry.h"

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;

TEST(FrameGeometry, KeepsFramesInsideTheImage) {
    constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
    struct Case {
        DoubleRect in;
        DoubleRect out;
    };
    // The image is 10 x 5. A frame at 9 with width 2 would end at 11, so it moves to 8 and keeps
    // its size. Only a frame larger than the image is cut down, and one with a NaN becomes the
    // whole image.
    for (const Case& c : {
             Case{{1, 1, 2, 2}, {1, 1, 2, 2}},
             Case{{1, 1, 0, 2}, {1, 1, 0.1, 2}},   // 1 % of the width
             Case{{9, -3, 2, 2}, {8, 0, 2, 2}},    // moved, not shrunk
             Case{{3, 0, 20, 9}, {0, 0, 10, 5}},   // too large
             Case{{kNan, 0, 1, 1}, {0, 0, 10, 5}}  // damaged
         }) {
        DoubleRect rect = c.in;
        // The return value tells whether the rectangle was changed. The NaN case counts as changed
        // too, since NaN equals nothing.
        EXPECT_EQ(ClampFrameRect(rect, 10, 5), !(c.in == c.out));
        EXPECT_EQ(rect, c.out);
    }
    DoubleRect rect{1, 1, 2, 2};
    EXPECT_FALSE(ClampFrameRect(rect, 0, 0));  // no image open
    EXPECT_EQ(rect, (DoubleRect{1, 1, 2, 2}));
}

TEST(FrameGeometry, FindsHandles) {
    const RECT rect{100, 100, 300, 200};
    struct Case {
        POINT point;
        FrameHandle free;
        FrameHandle locked;
    };
    // A point 3 pixels off still hits, as (303, 203) does, and one 4 pixels off, (304, 150),
    // misses. With the last argument true an edge hit goes to the nearer corner of that edge;
    // exactly in the middle it goes to the left or the upper one, as at (200, 100) and (300, 150).
    for (const Case& c :
         {Case{{101, 98}, kTopLeft, kTopLeft}, Case{{303, 203}, kBottomRight, kBottomRight},
          Case{{150, 100}, kTop, kTopLeft}, Case{{200, 100}, kTop, kTopLeft},
          Case{{250, 200}, kBottom, kBottomRight}, Case{{300, 150}, kRight, kTopRight},
          Case{{98, 180}, kLeft, kBottomLeft}, Case{{200, 150}, kNoHandle, kNoHandle},
          Case{{304, 150}, kNoHandle, kNoHandle}}) {
        EXPECT_EQ(HitTestFrameHandles(rect, c.point, false), c.free) << c.point.x;
        EXPECT_EQ(HitTestFrameHandles(rect, c.point, true), c.locked) << c.point.x;
    }
}

TEST(FrameGeometry, MeasuresAnglesAnticlockwise) {
    const RECT rect{0, 0, 100, 100};
    // (50, 10) lies above the centre (50, 50) because y grows downwards, hence a quarter turn and
    // not three quarters.
    EXPECT_NEAR(AngleFromRectCentre({50, 10}, rect), kPi / 2, 1e-9);
    EXPECT_NEAR(AngleFromRectCentre({50, 90}, rect), kPi * 1.5, 1e-9);
    EXPECT_NEAR(AngleFromRectCentre({90, 50}, rect), 0, 1e-9);
    EXPECT_NEAR(AngleFromRectCentre({10, 10}, rect), kPi * 0.75, 1e-9);
    EXPECT_NEAR(AngleFromRectCentre({90, 90}, rect), kPi * 1.75, 1e-9);
}

TEST(FrameGeometry, HandlesTurnWithTheFrame) {
    const RECT rect{100, 100, 300, 200};  // centre 200, 150
    // A quarter turn clockwise brings the top-left corner to (250, 50).
    EXPECT_EQ(HitTestRotatedFrameHandles(rect, {250, 50}, kPi / 2, false), kTopLeft);
    // Turned by a quarter, the 200 x 100 frame covers x 150 to 250 and y 50 to 250. So (200, 60)
    // is inside although it lies above the upright rectangle, and (120, 150) is outside although
    // the upright rectangle contains it.
    EXPECT_TRUE(PointInRotatedFrame(rect, {200, 60}, kPi / 2));
    EXPECT_FALSE(PointInRotatedFrame(rect, {120, 150}, kPi / 2));
    // The mark sits 3 pixels inside the middle of the top edge, 47 above the centre; a quarter
    // turn clockwise puts it 47 to the right, at 247.
    EXPECT_EQ(RotationHandlePosition(rect, 1, 0), (POINT{200, 103}));
    EXPECT_EQ(RotationHandlePosition(rect, 1, kPi / 2), (POINT{247, 150}));
    FrameSettings frame;
    frame.bitsPerChannel = 8;
    EXPECT_TRUE(HitTestRotationHandles(rect, {250, 150}, kPi / 2, frame));
    // With one bit per channel the same point no longer hits, as such frames have no turning.
    frame.bitsPerChannel = 1;
    EXPECT_FALSE(HitTestRotationHandles(rect, {250, 150}, kPi / 2, frame));
}

TEST(FrameGeometry, PlacesACornerOnAPoint) {
    DoubleRect rect{0, 0, 4, 2};
    PlaceRotatedFrameByCornerD(rect, {10, 10}, kBottomRight, 0);
    EXPECT_EQ(rect, (DoubleRect{6, 8, 4, 2}));
    PlaceRotatedFrameByCornerD(rect, {20, 20}, kTopLeft, kPi / 2);
    // Turned back, anticlockwise, the top-left corner stands at the bottom left of the upright box.
    const DoublePoint corner = RotatePoint2D({rect.x, rect.y}, -kPi / 2, {rect.x + 2, rect.y + 1});
    EXPECT_NEAR(corner.x, 20, 1e-9);
    EXPECT_NEAR(corner.y, 20, 1e-9);
    // A tolerance of 0: placing moves the frame but must leave its size exactly as it was.
    EXPECT_NEAR(rect.width, 4, 0);
}

TEST(FrameGeometry, FitsTurnedFramesIntoBounds) {
    double width = 20;
    double height = 20;
    // From the anchor (2, 3) there are 10 - 2 = 8 to the right and 10 - 3 = 7 below. Each side is
    // limited by itself, so the square doesn't stay one.
    FitRotatedFrameScale({2, 3}, width, height, 0, {0, 0, 10, 10});
    EXPECT_EQ(width, 8);
    EXPECT_EQ(height, 7);
    width = height = 5;
    FitRotatedFrameScale({2, 3}, width, height, 0, {0, 0, 10, 10});
    EXPECT_EQ(width, 5);
    EXPECT_EQ(height, 5);
    // Turned, all four corners stay inside to the right and below.
    for (const double angle : {0.2, -0.2, 0.7, -0.7}) {
        width = height = 20;
        const DoublePoint anchor{4, 4};
        FitRotatedFrameScale(anchor, width, height, angle, {0, 0, 10, 10});
        // Without this a frame shrunk to nothing would pass the checks on the corners.
        EXPECT_GT(width * height, 1);
        // The directions of the turned width and height; the minus sign makes a positive angle
        // lift the right end.
        const DoublePoint u{std::cos(angle), -std::sin(angle)};
        const DoublePoint v{std::sin(angle), std::cos(angle)};
        for (const DoublePoint& corner :
             {anchor + u * width, anchor + v * height, anchor + u * width + v * height}) {
            EXPECT_LE(corner.x, 10 + 1e-9) << angle;
            EXPECT_LE(corner.y, 10 + 1e-9) << angle;
        }
    }
}

TEST(FrameGeometry, BringsAnglesIntoAnEighthOfATurn) {
    DoubleRect rect{0, 0, 4, 2};
    double angle = 2;
    NormalizeFrameRotation(rect, angle);
    // One quarter turn is taken off the angle and made up for by swapping the sides about the
    // centre (2, 1): 4 x 2 at (0, 0) becomes 2 x 4 at (1, -1).
    EXPECT_NEAR(angle, 2 - kPi / 2, 1e-9);
    EXPECT_EQ(rect, (DoubleRect{1, -1, 2, 4}));
    angle = 3;
    NormalizeFrameRotation(rect, angle);
    // This takes a half turn, which maps the rectangle onto itself, so the sides stay as they are.
    EXPECT_NEAR(angle, 3 - kPi, 1e-9);
    EXPECT_EQ(rect, (DoubleRect{1, -1, 2, 4}));
}

TEST(PreviewGeometry, ConvertsBothWays) {
    const Orientation turned{false, false, true};
    // A control of 200 x 300 shows an image of 6 x 4 inches turned by a quarter: 50 pixels an inch.
    const PreviewGeometry preview = MakePreviewGeometry({0, 0, 200, 300}, turned, 6, 4);
    const DoubleRect rect{1, 1, 2, 1};
    EXPECT_EQ(ImageRectToPreviewRect(preview.Unturned(), rect), (RECT{50, 50, 150, 100}));
    const RECT shown = ImageRectToPreviewRect(preview, rect);
    // After the quarter turn the image is 200 pixels wide. The image's y of 1 to 2 inches becomes
    // x from 200 - 100 to 200 - 50, and its x of 1 to 3 becomes y from 50 to 150.
    EXPECT_EQ(shown, (RECT{100, 50, 150, 150}));
    EXPECT_EQ(PreviewRectToImageRect(preview, shown), rect);

    // Only 1.5 x 1 inches from (3, 2) fill the 300 x 200 control, so an inch is 200 pixels here
    // and (3, 2) is the control's origin.
    const PreviewGeometry zoomed =
        MakePreviewGeometry({0, 0, 300, 200}, {}, 6, 4, DoubleRect{3, 2, 1.5, 1});
    EXPECT_EQ(ImageRectToPreviewRect(zoomed, {3, 2, 0.75, 0.5}), (RECT{0, 0, 150, 100}));
    EXPECT_EQ(PreviewRectToImageRect(zoomed, {150, 100, 300, 200}),
              (DoubleRect{3.75, 2.5, 0.75, 0.5}));
    EXPECT_EQ(ImageRectToPreviewRect(PreviewGeometry{}, rect), RECT{});  // no image
}

TEST(PreviewGeometry, FindsCornersAndInsideAlsoWhenMirrored) {
    const DoubleQuad quad = QuadFromRect({1, 1, 2, 1});
    const PreviewGeometry preview = MakePreviewGeometry({0, 0, 600, 400}, {true}, 6, 4);
    // Mirroring puts the corner (1, 1) at x = 600 - 100 = 500, y = 100. The first point is close
    // enough; the next one, 5 pixels away, is not.
    EXPECT_EQ(FindNearestQuadCorner(preview, {503, 102}, quad), 0);
    EXPECT_FALSE(FindNearestQuadCorner(preview, {505, 100}, quad));
    EXPECT_TRUE(IsPointInQuadPreview(preview, {400, 150}, quad));
    EXPECT_FALSE(IsPointInQuadPreview(preview, {200, 150}, quad));
}

}  // namespace
}  // namespace qm
