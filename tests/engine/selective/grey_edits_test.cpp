/*
 * Checks the edits that a user makes to grey settings: moving the boundaries between the channel
 * weights, darkening one colour, and applying presets. All of them change the settings passed in,
 * and the first two tests build each step on the result of the one before, so the order of their
 * calls matters.
 */
#include "engine/selective/grey_edits.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

TEST(GreyEdits, EveryChannelKeepsAShare) {
    GreyConversionSettings settings;
    const auto expect = [&settings](double red, double green, double blue) {
        EXPECT_DOUBLE_EQ(settings.weights[0], red);
        EXPECT_NEAR(settings.weights[1], green, 1e-12);
        EXPECT_DOUBLE_EQ(settings.weights[2], blue);
    };
    // The boundary stops at 0.05 and green takes the difference: 0.3 + 0.59 - 0.05 = 0.84.
    MoveGreyBoundary(settings, GreyBoundary::kRedGreen, -0.5);
    expect(0.05, 0.84, 0.11);
    // The position is rounded to 0.33, so blue gets 0.67 and green 0.33 - 0.05 = 0.28.
    MoveGreyBoundary(settings, GreyBoundary::kGreenBlue, 0.333);
    expect(0.05, 0.28, 0.67);
    MoveGreyBoundary(settings, GreyBoundary::kRedGreen, 1);
    expect(0.28, 0.05, 0.67);
    MoveGreyBoundary(settings, GreyBoundary::kGreenBlue, 0);
    expect(0.28, 0.05, 0.67);
}

TEST(GreyEdits, StepsChangeAColourWithoutGivingItAHue) {
    GreyConversionSettings settings;
    StepGreyDarkness(settings, kMagenta, 995);
    StepGreyDarkness(settings, kMagenta, 10);
    EXPECT_EQ(GetGreyDarkness(settings, kMagenta), 999);
    std::array<int16_t, 36> expected{};
    // Equal amounts of a colour and its opposite darken without a hue. The sum 995 + 10 is held at
    // 999.
    expected[kMagenta * 6 + kGreen] = expected[kMagenta * 6 + kMagenta] = 999;
    EXPECT_EQ(settings.sixColorTable, expected);
}

TEST(GreyEdits, PresetsAreRepairedAndKeepTheMode) {
    GreyConversionSettings preset{.mode = 77, .weights = {5, 5, 5}};
    preset.sixColorTable[0] = 3;
    GreyConversionSettings settings{.mode = kWeightedGrey, .weights = {0.2, 0.2, 0.6}};
    EXPECT_FALSE(IsGreyPreset(RecordBytes(preset), settings));
    ASSERT_TRUE(ApplyGreyPreset(RecordBytes(preset), settings));
    EXPECT_EQ(settings.mode, kWeightedGrey);
    EXPECT_EQ(settings.weights, GreyConversionSettings().weights);
    EXPECT_EQ(settings.sixColorTable[0], 3);
    // The raw bytes still differ in mode and weights, so the comparison must repair the preset
    // first and leave the mode out.
    EXPECT_TRUE(IsGreyPreset(RecordBytes(preset), settings));
    EXPECT_FALSE(ApplyGreyPreset(RecordBytes(preset).first(4055), settings));
}

}  // namespace
}  // namespace qm
