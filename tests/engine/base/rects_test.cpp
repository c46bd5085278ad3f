/*
 * Fixes the arithmetic of three kinds of rectangle: RECT with four edges, DoubleRect with a corner
 * and a size, and ShortRect with 16-bit edges in the order top, left, bottom, right. Most
 * functions change their argument in place, so a test often goes on with the result of the step
 * before.
 */
#include "engine/base/geometry/rects.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(Rects, MovesInsideAndKeepsTheSize) {
    const RECT bounds{10, 10, 110, 60};
    struct Case {
        RECT rect;
        RECT moved;    // left and top edges win
        RECT shifted;  // right and bottom edges win
    };
    const Case cases[] = {
        {{20, 20, 40, 40}, {20, 20, 40, 40}, {20, 20, 40, 40}},
        {{0, 50, 20, 80}, {10, 30, 30, 60}, {10, 30, 30, 60}},
        {{0, 0, 200, 100}, {10, 10, 210, 110}, {-90, -40, 110, 60}},
    };
    for (const Case& c : cases) {
        RECT rect = c.rect;
        MoveRectInside(rect, bounds);
        EXPECT_EQ(rect, c.moved);
        // The first call has moved the rectangle, so the second one needs a fresh copy.
        rect = c.rect;
        ShiftRectInside(rect, bounds);
        EXPECT_EQ(rect, c.shifted);
    }
}

TEST(Rects, FitsAndCenters) {
    RECT rect{5, 5, 205, 105};
    // 200 x 100 is scaled by 1/4 to 50 x 25. The top left corner stays at (5, 5), so the right
    // edge is still beyond 50 until the rectangle is centred.
    FitRectInside(rect, {0, 0, 50, 100});
    EXPECT_EQ(rect, (RECT{5, 5, 55, 30}));
    // (100 - 25) / 2 = 37.5 is rounded up to 38.
    CenterRectOn(rect, {0, 0, 50, 100});
    EXPECT_EQ(rect, (RECT{0, 38, 50, 63}));
    // A rectangle without width has no proportions to keep and is left alone.
    rect = {7, 7, 7, 17};
    FitRectInside(rect, {0, 0, 50, 100});
    EXPECT_EQ(rect, (RECT{7, 7, 7, 17}));
}

TEST(Rects, DoubleRectsThatOnlyTouchDontOverlap) {
    EXPECT_EQ(IntersectDoubleRects({0, 0, 10, 10}, {10, 0, 5, 5}), DoubleRect{});
    EXPECT_EQ(IntersectDoubleRects({0, 0, 10, 10}, {5, 5, 10, 10}), (DoubleRect{5, 5, 5, 5}));
    DoubleRect rect{2, 2, 10, 20};
    // The factors are shares of the size, split between both sides: 0.5 takes 5 off the width and
    // moves x by 2.5; -0.5 adds 10 to the height and moves y by -5.
    ShrinkDoubleRect(rect, 0.5, -0.5);
    EXPECT_EQ(rect, (DoubleRect{4.5, -3, 5, 30}));
}

TEST(Rects, ShortRectsKeepLargeSizes) {
    ShortRect rect;
    EXPECT_TRUE(RectToShortRect({0, 0, 40000, 65535}, rect));
    // 40000 doesn't fit a signed 16-bit number, so the difference of the edges must not be read as
    // one.
    EXPECT_EQ(GetShortRectWidth(rect), 40000);
    EXPECT_EQ(GetShortRectHeight(rect), 65535);
    EXPECT_FALSE(RectToShortRect({0, 0, 65536, 1}, rect));
}

TEST(Rects, ShortRectsMoveAndMeet) {
    ShortRect rect{.top = 10, .left = 20, .bottom = 30, .right = 60};
    OffsetShortRect(rect, 5, -10);
    EXPECT_EQ(ShortRectToRect(rect), (RECT{25, 0, 65, 20}));
    ShrinkShortRect(rect, 5, 2);
    EXPECT_EQ(ShortRectToRect(rect), (RECT{30, 2, 60, 18}));
    EXPECT_TRUE(IsShortRectInside(rect, rect));
    EXPECT_FALSE(IsShortRectInside(rect, {2, 31, 18, 60}));
    ClipShortRect(rect, {0, 40, 10, 100});
    EXPECT_EQ(ShortRectToRect(rect), (RECT{40, 2, 60, 10}));

    ShortRect common;
    EXPECT_TRUE(IntersectShortRects(rect, {5, 50, 50, 90}, common));
    EXPECT_EQ(common, (ShortRect{5, 50, 10, 60}));
    // The bottom edge at 10 only touches the top edge at 10. The output is emptied then and
    // doesn't keep the earlier result.
    EXPECT_FALSE(IntersectShortRects(rect, {10, 40, 20, 60}, common));
    EXPECT_EQ(common, ShortRect{});

    ShortPoint point;
    // A failed conversion still stores the low 16 bits: 65543 becomes 7.
    EXPECT_FALSE(PointToShortPoint({65536 + 7, 9}, point));
    EXPECT_EQ(ShortPointToPoint(point), (POINT{7, 9}));
}

TEST(Rects, SquaresLieBothWays) {
    constexpr DoubleRect kSquare{0, 0, 10, 10}, kWide{0, 0, 20, 10}, kHigh{5, 5, 5, 45};
    EXPECT_TRUE(SameOrientation(kSquare, kWide));
    EXPECT_TRUE(SameOrientation(kHigh, kSquare));
    EXPECT_FALSE(SameOrientation(kWide, kHigh));
}

}  // namespace
}  // namespace qm
