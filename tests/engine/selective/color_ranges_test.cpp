/*
 * Checks the arithmetic behind editing colour ranges: which row a hue belongs to, how a step in
 * lightness, saturation or hue changes the six components of a row, and how values become lines on
 * the colour wheel and drags become values again. The wheel tests use a square of 128 pixels with
 * its centre at 64, so their coordinates can be worked out by hand. A drag is begun at a point and
 * then moved, writing into the caller's row with each move.
 */
#include "engine/selective/color_ranges.h"

#include <gtest/gtest.h>

#include "engine/selective/color_wheel.h"

namespace qm {
namespace {

using Row = std::array<int16_t, kColorComponents>;  // red, green, blue, cyan, magenta, yellow

TEST(ColorRanges, HuesBelongToTheNearestRow) {
    struct Case {
        int hue;
        int sixColorRow;
        int range;
    };
    // Six rows are centred on multiples of 60 degrees, twelve ranges on multiples of 30. A border
    // belongs to the row after it: 30 is yellow, 15 is range 1. The last half row wraps round, so
    // 330 is red again and 345 is range 0.
    for (const Case& c : {Case{0, kRed, 0},
                          {14, kRed, 0},
                          {15, kRed, 1},
                          {29, kRed, 1},
                          {30, kYellow, 1},
                          {45, kYellow, 2},
                          {89, kYellow, 3},
                          {90, kGreen, 3},
                          {150, kCyan, 5},
                          {210, kBlue, 7},
                          {270, kMagenta, 9},
                          {329, kMagenta, 11},
                          {330, kRed, 11},
                          {344, kRed, 11},
                          {345, kRed, 0},
                          {359, kRed, 0}}) {
        EXPECT_EQ(RowOfHue(kSixColors, c.hue), c.sixColorRow) << c.hue;
        EXPECT_EQ(RowOfHue(kTwelveColors, c.hue), c.range) << c.hue;
    }
    // Blue 64 gives 60 * -64 / 255, about -15, which becomes 345. With blue 1 the result is a
    // fraction below zero and must become 0, not 360.
    EXPECT_EQ(HueOf(RGB(255, 0, 64)), 345);
    EXPECT_EQ(HueOf(RGB(255, 0, 1)), 0);
    EXPECT_EQ(HueOf(RGB(9, 9, 9)), 0);
}

// What a step makes of a row that begins with `before`.
TEST(ColorRanges, StepsChangeTheComponentsThatBelongToARange) {
    using enum ColorStep;
    struct Case {
        int range;
        ColorStep what;
        int step;
        Row before;
        Row after;
    };
    // Even ranges are the pure colours, odd ones lie between two of them. A step in hue first
    // takes away the ink that pulls the other way: in range 0, magenta falls from 4 to 2 and red
    // rises by 1, whereas without magenta yellow rises by 2 and red falls by 1. Sums are limited,
    // so 32760 + 10 gives 32767.
    const Case cases[] = {
        {0, kLightness, 10, {}, {10, 0, 0, 10, 0, 0}},
        {1, kLightness, -10, {}, {-10, 0, 0, -10, 0, 0}},
        {7, kLightness, 1, {}, {1, 0, 0, 1, 0, 0}},
        {0, kSaturation, 1, {}, {-1, 0, 0, 2, 0, 0}},
        {2, kSaturation, 1, {}, {0, 0, 1, 0, 0, -2}},
        {1, kSaturation, 1, {}, {-1, 0, 1, 1, 0, -1}},
        {5, kSaturation, 1, {}, {1, -1, 0, -1, 1, 0}},
        {11, kSaturation, 1, {}, {-1, 1, 0, 1, -1, 0}},
        {0, kHue, 1, {}, {-1, 0, 0, 0, 0, 2}},
        {0, kHue, 1, {0, 0, 0, 0, 4, 0}, {1, 0, 0, 0, 2, 0}},
        {0, kHue, -1, {0, 0, 0, 0, 0, 4}, {1, 0, 0, 0, 0, 2}},
        {0, kHue, -1, {}, {-1, 0, 0, 0, 2, 0}},
        {2, kHue, 3, {3, 0, 0, 0, 0, 0}, {0, 0, 0, 0, 0, 6}},
        {6, kHue, 1, {}, {0, 0, 1, -2, 0, 0}},
        {8, kHue, -1, {}, {0, 0, -1, 2, 0, 0}},
        {10, kHue, 1, {}, {1, 0, 0, 0, -2, 0}},
        {1, kHue, 1, {}, {0, 1, 0, 0, -1, 0}},
        {9, kHue, -1, {}, {-1, 0, 0, 1, 0, 0}},
        {0, kLightness, 10, {32760, 0, 0, 0, 0, 0}, {32767, 0, 0, 10, 0, 0}},
    };
    for (const Case& c : cases) {
        Row row = c.before;
        StepColorRow(row, c.range, c.what, c.step);
        EXPECT_EQ(row, c.after) << "range " << c.range << ", kind " << int(c.what);
    }
}

// 128 pixels: radius 58, points 5, length 43.
TEST(ColorWheel, LinesShowValuesUpToTheScale) {
    const ColorWheel wheel({128, 128});
    const auto line = wheel.LineOf(kRed, 80, 50);
    ASSERT_TRUE(line);
    // The line starts at 64 + 5 + 1 and has at most 43 pixels. The value 80 exceeds the scale of
    // 50, so it ends at 113 and is marked as longer; on a scale of 200 it takes 80 * 43 / 200 = 17
    // pixels.
    EXPECT_EQ(line->from, (POINT{70, 64}));
    EXPECT_EQ(line->to, (POINT{113, 64}));
    EXPECT_TRUE(line->isLonger);
    EXPECT_EQ(wheel.LineOf(kRed, 80, 200)->to.x, 70 + 17);
    EXPECT_FALSE(wheel.LineOf(kRed, 50, 50)->isLonger);
    EXPECT_EQ(wheel.LineOf(kRed, -50, 50)->to.x, 75);
    EXPECT_FALSE(wheel.LineOf(kRed, 0, 50));
}

TEST(ColorWheel, DragsSetOneComponentOrAll) {
    const ColorWheel wheel({128, 128});
    Row row{20, 0, 0, 0, 0, 0};
    const POINT handle = wheel.LineOf(kRed, 20, 50)->to;
    auto drag = WheelDrag::Begin(wheel, handle, row, 50, false);
    ASSERT_TRUE(drag);
    EXPECT_FALSE(drag->PullsInwards());
    drag->MoveTo({64 + 5 + 43, 64}, row);
    EXPECT_EQ(row, (Row{50, 0, 0, 0, 0, 0}));
    drag->MoveTo({64, 50}, row);  // beside its direction
    EXPECT_EQ(row, (Row{}));
    // Far outside the wheel the drag gives back the value from its beginning. The row holds 0 by
    // now, so the drag itself must remember the 20.
    drag->MoveTo({64, -20}, row);  // and far away
    EXPECT_EQ(row, (Row{20, 0, 0, 0, 0, 0}));

    // With the last argument true, one drag moves green and blue together. Pulled from the rim to
    // the centre, the values fall below the negative end of the scale.
    drag = WheelDrag::Begin(wheel, wheel.PointOf(kGreen), row, 50, true);
    ASSERT_TRUE(drag);
    EXPECT_TRUE(drag->PullsInwards());
    drag->MoveTo(wheel.centre, row);
    EXPECT_EQ(row[kGreen], row[kBlue]);
    EXPECT_LT(row[kGreen], -50);

    // From the centre the direction chooses, and the component before gets its value back.
    row = {20, 0, 0, 0, 0, 7};
    drag = WheelDrag::Begin(wheel, wheel.centre, row, 50, false);
    ASSERT_TRUE(drag);
    drag->MoveTo({64 + 48, 64 - 10}, row);
    EXPECT_GT(row[kRed], 45);
    // 45 degrees is nearer to yellow than to red, so the drag changes over: red returns to 20 and
    // yellow takes the new value instead of its 7.
    drag->MoveTo({64 + 37, 64 - 37}, row);
    EXPECT_EQ(row[kRed], 20);
    EXPECT_GT(row[kYellow], 45);
    // There is nothing to take hold of 26 pixels below the centre, so no drag begins.
    EXPECT_FALSE(WheelDrag::Begin(wheel, {64, 90}, row, 50, false));
}

}  // namespace
}  // namespace qm
