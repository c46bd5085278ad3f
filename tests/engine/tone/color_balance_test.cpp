/*
 * Checks that a colour balance is laid over the curve points of the colour channels and can be
 * read back and removed. It is worked on after BeginColorBalance; setting an amount replaces the
 * one set before, and the curve the frame had underneath must survive.
 */
#include "engine/tone/color_balance.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

int OutputOf(const FrameSettings& frame, size_t block, size_t point) {
    return frame.toneBlocks[block].outputs[point];
}

TEST(ColorBalance, MovesTheChosenRangesByTheirStrength) {
    FrameSettings frame;
    BeginColorBalance(frame);
    SetColorBalance(frame, 0, 30, {kQuarterTones});
    // Quarter tones act fully on point 4 and by half on point 5. At quarter strength 30 / 4 is cut
    // to 7.
    EXPECT_EQ(OutputOf(frame, kRedTone, 4), 192 + 30);
    EXPECT_EQ(OutputOf(frame, kRedTone, 5), 224 + 15);
    EXPECT_EQ(OutputOf(frame, kRedTone, 3), 128);
    SetColorBalance(frame, 0, 30, {kQuarterTones, BalanceStrength::kQuarter});
    EXPECT_EQ(OutputOf(frame, kRedTone, 4), 192 + 7);
    EXPECT_EQ(OutputOf(frame, kRedTone, 5), 224 + 3);
    SetColorBalance(frame, 2, -50, {kThreeQuarterTones});
    EXPECT_EQ(OutputOf(frame, kBlueTone, 2), 14);
    EXPECT_EQ(OutputOf(frame, kBlueTone, 1), 7);
}

TEST(ColorBalance, IsFoundAgainAndTakenBack) {
    FrameSettings frame;
    // A curve point away from the usual 128 shows that a reset returns the frame's own curve and
    // not a straight one.
    frame.toneBlocks[kGreenTone].outputs[3] = 140;
    const FrameSettings plain = frame;
    BeginColorBalance(frame);
    EXPECT_EQ(GetBalancedRanges(frame), kAllTones);
    SetColorBalance(frame, 1, 30, {kHalfTones});
    EndColorBalance(frame, kHalfTones);
    const FrameSettings balanced = frame;

    BeginColorBalance(frame);
    EXPECT_EQ(frame.toneBlocks, balanced.toneBlocks) << "opening only shows";
    EXPECT_EQ(GetBalancedRanges(frame), kHalfTones);
    EXPECT_EQ(GetColorBalance(frame, 1, {kHalfTones}), 30);
    // At quarter strength 30 would need an amount of 120, more than the limit of 50.
    EXPECT_EQ(GetColorBalance(frame, 1, {kHalfTones, BalanceStrength::kQuarter}), 50);
    // Another range takes part without losing what the first one has.
    ShareColorBalance(frame, kHalfTones | kThreeQuarterTones);
    EXPECT_EQ(OutputOf(frame, kGreenTone, 3), 170);
    EXPECT_EQ(OutputOf(frame, kGreenTone, 2), 94);
    ResetColorBalance(frame);
    EXPECT_EQ(frame.toneBlocks, plain.toneBlocks);
}

TEST(ColorBalance, CircleLeadsToColoursAndBack) {
    EXPECT_EQ(ColorBalanceFromCircle({0, 0}), (BalanceAmounts{0, 0, 0}));
    EXPECT_EQ(ColorBalanceFromCircle({1, 0}), (BalanceAmounts{50, -50, -50}));
    EXPECT_EQ(ColorBalanceFromCircle({-3, 0}), (BalanceAmounts{-50, 50, 50}));
    const DoublePoint yellow = PlaceOfBalance({50, 50, -50});
    EXPECT_GT(yellow.x, 0);
    EXPECT_GT(yellow.y, 0) << "below on the right";
    // Blue is already at the limit of -50 and stays there while red and green move by 1.
    EXPECT_EQ(NudgeColorBalance({1.2, 0}, {10, 0, -50}), (BalanceAmounts{11, -1, -50}));
    EXPECT_EQ(NudgeColorBalance({-0.6, 1.04}, {0, 0, 0}), (BalanceAmounts{-1, 1, -1}));
}

}  // namespace
}  // namespace qm
