/*
 * Checks the arithmetic that keeps tone marks apart: limits for typed values, output and
 * compression levels that push each other, the middle mark between shadow and highlight, and the
 * graded removal of a colour cast. A drag takes the block as it was at the start besides the one
 * it changes, so the tests repeat drags with the same start. The expected numbers keep input marks
 * 20 levels apart, and a compression level 10 from the opposite output level.
 */
#include "engine/tone/tone_range.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

TEST(ToneRange, TypedValuesKeepTheirDistance) {
    ToneChannelBlock tones;
    tones.highlightPoint = 200;
    tones.compressionHighlight = 180;
    tones.minimumOutput = 40;
    EXPECT_EQ(TypedLimits(tones, kInputShadow), (LevelLimits{0, 180}));
    EXPECT_EQ(TypedLimits(tones, kInputHighlight), (LevelLimits{20, 255}));
    EXPECT_EQ(TypedLimits(tones, kOutputShadow), (LevelLimits{0, 170}));
    EXPECT_EQ(TypedLimits(tones, kCompressionHighlight), (LevelLimits{50, 255}));
    // Levels up to 235 are inks from 8 percent on; 8 becomes 234.
    EXPECT_EQ(InkLimits({0, 235}), (LevelLimits{8, 100}));
    // Ink runs against level: 255 - 8 * 2.55 = 234.6, cut to 234. Ink 7 would give 237, above the
    // 235 allowed.
    EXPECT_EQ(InkToLevel(8), 234);
    EXPECT_EQ(LevelToInk(234), 8);
}

TEST(ToneRange, CompressionFollowsADraggedOutputAndComesBack) {
    ToneChannelBlock start;
    start.minimumOutput = 40;
    start.compressionShadow = 30;
    ToneChannelBlock tones = start;
    DragToneLevel(tones, start, kOutputShadow, 12);
    EXPECT_EQ(tones.minimumOutput, 12);
    EXPECT_EQ(tones.compressionShadow, 12);
    // The compression returns to 30, its value in start, and not to the 12 that the first drag
    // left in tones.
    DragToneLevel(tones, start, kOutputShadow, 50);
    EXPECT_EQ(tones.compressionShadow, 30);

    DragToneLevel(tones, start, kCompressionHighlight, 200);
    EXPECT_EQ(tones.maximumOutput, 200);
    // The output's shadow is 50 since the drag above, not the 40 of start, hence 50 + 10 = 60.
    DragToneLevel(tones, start, kCompressionHighlight, 20);
    EXPECT_EQ(tones.compressionHighlight, 60) << "10 levels above the output's shadow";

    tones = start;
    tones.compressionShadow = 60;  // typed
    EXPECT_TRUE(NarrowOutput(tones));
    EXPECT_EQ(tones.minimumOutput, 60);
    EXPECT_FALSE(NarrowOutput(tones));
    tones.minimumOutput = 5;
    EXPECT_TRUE(WidenCompression(tones));
    EXPECT_EQ(tones.compressionShadow, 5);
}

TEST(ToneRange, MiddleMarkMovesBetweenTheOthers) {
    EXPECT_EQ(MidValueToLevel(0, 20, 220), 120);
    // The mark stops 10 levels short of its neighbours, so 20 steps cover (200 - 20) / 2 = 90
    // levels on either side of 120, or 4.5 a step.
    EXPECT_EQ(MidValueToLevel(20, 20, 220), 210);
    EXPECT_EQ(MidValueToLevel(-20, 20, 220), 30);
    EXPECT_DOUBLE_EQ(LevelToMidValue(165, 20, 220), 10);
    EXPECT_EQ(LevelToMidValue(40, 30, 50), 0) << "without room";

    ToneChannelBlock start, block;
    start.shadowPoint = 10;
    start.highlightPoint = 240;
    block = start;
    DragChannelMark(block, start, ChannelMark::kShadow, 500);
    EXPECT_EQ(block.shadowPoint, 220);
    DragChannelMark(block, start, ChannelMark::kShadow, 0);
    DragChannelMark(block, start, ChannelMark::kMiddle, 1000);
    EXPECT_EQ(block.middle, 20);
}

TEST(ToneRange, ColourCastIsRemovedByDegrees) {
    FrameSettings measured;
    constexpr int kOwn[3][2] = {{10, 240}, {14, 250}, {20, 246}};
    for (size_t i = 0; i < 3; ++i) {
        measured.toneBlocks[i + 1].shadowPoint = static_cast<int16_t>(kOwn[i][0]);
        measured.toneBlocks[i + 1].highlightPoint = static_cast<int16_t>(kOwn[i][1]);
    }
    const CastRemoval cast(measured);
    FrameSettings frame;
    cast.Apply(50, frame);
    // Half way from the widest range, 10 to 250, to the channel's own: shadow 20 becomes 10 + 10 /
    // 2 = 15, highlight 240 becomes 250 - 10 / 2 = 245.
    constexpr int kHalf[3][2] = {{10, 245}, {12, 250}, {15, 248}};
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(frame.toneBlocks[i + 1].shadowPoint, kHalf[i][0]);
        EXPECT_EQ(frame.toneBlocks[i + 1].highlightPoint, kHalf[i][1]);
    }
    EXPECT_TRUE(cast.IsApplied(50, frame));
    EXPECT_FALSE(cast.IsApplied(100, frame));
}

}  // namespace
}  // namespace qm
