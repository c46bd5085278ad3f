/*
 * Packs the USM values of a frame into a preset of 14 bytes and puts them back into other frames.
 * Making, comparing and applying are checked against each other: what MakeUsmPreset writes must be
 * recognised by HasUsmPreset and restored by ApplyUsmPreset. Applying also adapts the sharpening
 * mode of the frame and limits the values it reads.
 */
#include "engine/sharpen/usm_presets.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/frames/frame_settings.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {
namespace {

TEST(UsmPresets, KeepTheValuesOfAFrame) {
    FrameSettings frame;
    frame.sharpenMode = 1;
    frame.usmThreshold = 45;
    frame.usmIntensity = 321;
    frame.usmSharpenUpTo = 80;
    frame.usmShadowsSoft = 1;
    frame.usmMatrix = 2;
    frame.usmLightContour = 60;
    frame.usmDarkContour = 70;
    const std::vector<uint8_t> preset = MakeUsmPreset(frame);
    // The intensity takes two bytes, the lower one first: 65 + 1 * 256 = 321. The contours are
    // written in the same way, 60 and 70 each followed by a zero.
    EXPECT_EQ(preset, (std::vector<uint8_t>{1, 45, 65, 1, 80, 0, 0, 0, 1, 2, 60, 0, 70, 0}));
    EXPECT_TRUE(HasUsmPreset(preset, frame));

    const struct {
        SharpenMode before, after;
    } modes[] = {{SharpenMode::Usm, SharpenMode::Usm},
                 {SharpenMode::Descreen, SharpenMode::UsmDescreen},
                 {SharpenMode::Grain, SharpenMode::GrainUsm}};
    for (const auto& [before, after] : modes) {
        FrameSettings other;
        ChooseSharpenMode(other, before);
        EXPECT_TRUE(ApplyUsmPreset(preset, other));
        EXPECT_EQ(other.usmIntensity, 321);
        EXPECT_EQ(other.sharpenMode, static_cast<uint8_t>(after));
        // Applying adds USM to a mode that does something else, so Descreen becomes UsmDescreen.
        // The comparison includes the mode, therefore such a frame doesn't count as having the
        // preset although its USM values agree.
        EXPECT_EQ(HasUsmPreset(preset, other), after == SharpenMode::Usm);
    }
}

TEST(UsmPresets, RefuseOtherSizesAndLimitValues) {
    FrameSettings frame;
    // The size is checked before anything is written: the bytes of 50 would otherwise leave an
    // intensity other than 0.
    for (const size_t size : {0, 13, 15})
        EXPECT_FALSE(ApplyUsmPreset(std::vector<uint8_t>(size, 50), frame)) << size;
    EXPECT_EQ(frame.usmIntensity, 0);
    // Bytes of 0x7F give 127 in one byte and 32639 in two, beyond the limits of the fields checked
    // below. Applying succeeds and cuts them to the largest permitted value instead of refusing
    // the preset.
    EXPECT_TRUE(ApplyUsmPreset(std::vector<uint8_t>(14, 0x7F), frame));
    EXPECT_EQ(frame.usmThreshold, 100);
    EXPECT_EQ(frame.usmIntensity, 500);
    EXPECT_EQ(frame.usmMatrix, 2);
    EXPECT_EQ(frame.usmDarkContour, 100);
}

}  // namespace
}  // namespace qm
