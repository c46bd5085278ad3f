/*
 * Tests the splines that fill lookup tables, and the tone curve whose points each carry a place in
 * the picture, source levels and destination levels. Points are added and checked for order, then
 * bend an existing table in place, and finally travel into frame settings and back. Levels are
 * fractions of 1 in the curve but whole numbers up to 255 in the frame, so storing has to round.
 */
#include "engine/tone/tone_curve.h"

#include <gtest/gtest.h>

#include <memory>
#include <numeric>

#include "engine/base/math/spline.h"
#include "engine/film/film_profile.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(Spline, PassesThroughItsPoints) {
    // A straight line to the middle point would give 50 at level 32. The spline gives 56 there and
    // still meets all three points exactly.
    const std::vector<uint16_t> inputs{0, 128, 255};
    const std::vector<uint16_t> outputs{0, 200, 255};
    Bytes table(256);
    BuildSplineTable(inputs, outputs, table);
    const std::pair<int, int> cases[] = {{0, 0},     {32, 56},   {64, 111},  {100, 166}, {128, 200},
                                         {160, 225}, {192, 239}, {224, 248}, {255, 255}};
    for (const auto& [level, value] : cases) EXPECT_EQ(table[level], value) << level;
}

TEST(Spline, StraightPointsGiveTheIdentityAtAnyDepth) {
    const std::vector<int32_t> points{0, 8224, 16448, 32896, 49344, 57568, 65535};
    std::vector<uint16_t> table(65536);
    BuildSplineTable16(points, points, table);
    for (int i = 0; i < 65536; ++i) ASSERT_EQ(table[i], i);
}

TEST(Spline, SurvivesUselessPoints) {
    // Inputs have to rise for a spline, so equal or falling ones are moved apart first. A table
    // with one entry can't hold three points and ends with the last output, 30.
    const std::vector<uint16_t> falling{200, 200, 100};
    const std::vector<uint16_t> outputs{10, 20, 30};
    Bytes single(1);
    BuildSplineTable(falling, outputs, single);
    EXPECT_EQ(single[0], 30);
    Bytes three(3);  // the inputs become 200, 201, 202
    BuildSplineTable(falling, outputs, three);
    EXPECT_EQ(three, (Bytes{10, 20, 30}));
}

ToneCurvePoint MakePoint(double x, double y, std::array<double, 4> source,
                         std::array<double, 4> destination = {}) {
    return {x, y, source, destination};
}

TEST(ToneCurve, RefusesPointsInContradictingOrder) {
    ToneCurve curve;
    EXPECT_TRUE(curve.AddPoint(MakePoint(0, 0, {0, 0.5, 0.5, 0.5})));
    // Against the first point this one is higher in channel 1 but lower in channel 2, so neither
    // can come first. The point accepted below is lower in one channel and equal in the others,
    // which is no contradiction.
    EXPECT_FALSE(curve.AddPoint(MakePoint(0, 0, {0, 0.6, 0.4, 0.5})));
    EXPECT_FALSE(curve.AddPoint(MakePoint(0.5, 0.5, {})));
    EXPECT_TRUE(curve.AddPoint(MakePoint(0, 0, {0, 0.5, 0.4, 0.5})));
    // Lists the slots from dark to light, with -1 for free ones. The accepted point is in slot 1,
    // so the refused ones took no slot.
    EXPECT_EQ(curve.CheckOrder(), (std::vector<int>{1, 0, -1, -1}));
    curve.ClearPointAt(0);
    curve.Compact();
    EXPECT_EQ(curve.Point(0).source[2], 0.4);
    EXPECT_EQ(curve.FindFreePoint(), 1);
}

TEST(ToneCurve, FindsThePointNextToAClick) {
    ToneCurve curve;
    curve.AddPoint(MakePoint(0.5, 0.5, {0, 0.1, 0.1, 0.1}));
    curve.AddPoint(MakePoint(0.75, 0.5, {0, 0.2, 0.2, 0.2}));
    EXPECT_EQ(curve.FindNearestPoint(0.7, 0.5, 0.5, 0.5), 1);
    // The first point is exactly 0.25 away, and these numbers are exact in binary, so the test
    // really hits the limit.
    EXPECT_EQ(curve.FindNearestPoint(0.25, 0.5, 0.25, 1), -1) << "the limits are exclusive";
    EXPECT_EQ(curve.FindNearestPoint(0, 0, 0.1, 0.1), -1) << "free points lie nowhere";
}

TEST(ToneCurve, BendsATableThroughItsPoints) {
    Bytes identity(256);
    std::iota(identity.begin(), identity.end(), uint8_t{0});
    const FrameSettings frame;
    const ToneContext context;

    ToneCurve curve;
    Bytes table = identity;
    EXPECT_TRUE(curve.ApplyToTable(std::span(table), 256, 0, 255, 0, 255, frame, 1, context));
    EXPECT_EQ(table, identity);
    // Without points: scaled into 10 .. 210 between the indexes 51 and 204, 0.8 levels a step.
    EXPECT_TRUE(curve.ApplyToTable(std::span(table), 256, 51, 204, 10, 214, frame, 1, context));
    // Entry 50 lies before the first index and stays. Inside the range the old value is scaled,
    // not the distance from index 51: entry 101 becomes 10 + 204 * 101 / 255 = 90.8.
    EXPECT_EQ(table[50], 50);
    EXPECT_EQ(table[51], 51);    // 10 + 204 * 51 / 255 = 50.8
    EXPECT_EQ(table[101], 91);   // 90.8
    EXPECT_EQ(table[204], 173);  // 173.2

    curve.AddPoint(MakePoint(0, 0, {0, 100 / 255.0, 0, 0}, {0, 120 / 255.0, 0, 0}));
    // The table was scaled above and has to start afresh. The point then splits it into two
    // straight parts, so entry 50 gets 50 * 120 / 100 = 60.
    table = identity;
    EXPECT_TRUE(curve.ApplyToTable(std::span(table), 256, 0, 255, 0, 255, frame, 1, context));
    EXPECT_EQ(table[50], 60);
    EXPECT_EQ(table[100], 120);
    EXPECT_EQ(table[200], 207);  // 120 + 100 * 135 / 155 = 207.1
    EXPECT_EQ(table[255], 255);
}

TEST(ToneCurve, BendsTablesOfFilmAlikeAtAnyDepth) {
    constexpr uint16_t kTop = 32767, kMiddle = 16384;
    const auto film = std::make_shared<FilmProfile>();
    film->curves.push_back({{{0, 0, 0}, {0, 0, 0}},
                            {{kMiddle, kMiddle, kMiddle}, {8192, 8192, 8192}},
                            {{kTop, kTop, kTop}, {kTop, kTop, kTop}}});
    ToneContext context;
    context.negative = true;
    context.film = film;
    FrameSettings frame;
    frame.imageKind = kColorImageKind;
    ToneCurve curve;
    curve.AddPoint(MakePoint(0, 0, {0, 100 / 255.0, 0, 0}, {0, 120 / 255.0, 0, 0}));

    std::vector<uint16_t> coarse(256), fine(65536);
    std::iota(coarse.begin(), coarse.end(), uint16_t{0});
    std::iota(fine.begin(), fine.end(), uint16_t{0});
    ASSERT_TRUE(curve.ApplyToTable(std::span(coarse), 256, 0, 255, 0, 255, frame, 1, context));
    ASSERT_TRUE(curve.ApplyToTable(std::span(fine), 65536, 0, 65535, 0, 65535, frame, 1, context));
    EXPECT_GT(coarse[60], 65);
    // Entry i * 257 of the fine table is the same tone as entry i of the coarse one, since 255 *
    // 257 = 65535. Divided by 257, both may differ by 2 levels.
    for (int i = 0; i < 256; ++i) EXPECT_NEAR(fine[i * 257] / 257.0, coarse[i], 2) << i;
}

TEST(ToneCurve, TravelsThroughAFrameUnchanged) {
    FrameSettings frame;
    for (int i = 0; i < 4; ++i) {
        frame.measuringPoints[i] = {0.1 * i + 0.1, 0.2};
        for (ToneChannelBlock& block : frame.toneBlocks) {
            // The levels rise from point to point in every block, so the points don't contradict
            // each other in order.
            block.greyBalance[i] = {static_cast<int16_t>(63 * i + 7), static_cast<int16_t>(60 * i)};
        }
    }
    const FrameSettings before = frame;
    StoreToneCurvePoints(LoadToneCurvePoints(frame), frame);
    EXPECT_EQ(frame, before);
    EXPECT_EQ(CountToneCurvePoints(frame), 4);

    // Levels measured at 16 bits lie between the stored ones.
    ToneCurve fine;
    // 0.5 * 255 is 127.5, which no stored level can hold; it is rounded up to 128.
    fine.AddPoint({.x = 0.5, .y = 0.5, .source = {0.5, 0.5, 0.5, 0.5}, .destination = {}});
    StoreToneCurvePoints(fine, frame);
    EXPECT_EQ(frame.toneBlocks[1].greyBalance[0], (GreyBalancePair{128, 0}));

    // The very first pixel is a place like any other.
    ToneCurve corner;
    corner.AddPoint({.x = 0, .y = 0, .source = {0.5, 0.5, 0.5, 0.5}, .destination = {}});
    StoreToneCurvePoints(corner, frame);
    EXPECT_EQ(CountToneCurvePoints(frame), 1);

    // Storing replaces all points of the frame, so a curve without points also clears the pairs
    // that were there.
    StoreToneCurvePoints(ToneCurve(0), frame);
    EXPECT_EQ(CountToneCurvePoints(frame), 0);
    EXPECT_EQ(frame.toneBlocks[2].greyBalance[3], GreyBalancePair{});
}

}  // namespace
}  // namespace qm
