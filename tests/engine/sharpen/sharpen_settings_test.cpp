/*
 * Checks the conversions between a frame's stored sharpening fields and their meaning for the
 * user. A screen ruling is read out of a preset's name, a chosen mode is spread over the descreen
 * switches of a frame, and a reset brings back default values for the active mode. The cases share
 * no state, since each builds its own FrameSettings and hands it to the function under test.
 */
#include "engine/sharpen/sharpen_settings.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

// The ruling counts only in the last pair of brackets and with a unit, which is why "A (1) (133
// dpi)" gives 133 and "Odd (85)" gives 0. Lines per centimetre become lines per inch: 60 x 2.54 =
// 152.4, cut to 152. Larger numbers stop at 32767, the top of a signed 16-bit field.
TEST(ParseScreenFrequency, ReadsTheRulingAtTheEnd) {
    const struct {
        const char* name;
        int expected;
    } cases[] = {{"Newspaper (85 lpi)", 85},
                 {"<Custom>", 0},
                 {"Fine (60 lpcm)", 152},
                 {"A (1) (133 dpi)", 133},
                 {"Open (85 lpi", 0},
                 {"Empty ()", 0},
                 {"Odd (85)", 0},
                 {")(", 0},
                 {"Huge (999999 lpi)", 32767}};
    for (const auto& c : cases) EXPECT_EQ(ParseScreenFrequency(c.name), c.expected) << c.name;
}

TEST(ChooseSharpenMode, SetsTheDescreenSwitches) {
    const struct {
        SharpenMode mode;
        int afterScan, sharpenAfter, automatic, smallWindow, retainEdges;
    } cases[] = {{SharpenMode::Usm, 0, 0, 0, 1, 1},
                 {SharpenMode::Descreen, 1, 0, 0, 1, 1},
                 {SharpenMode::UsmDescreen, 1, 1, 0, 1, 1},
                 {SharpenMode::AutoDescreenIntense, 1, 0, 1, 0, 0},
                 {SharpenMode::AutoDescreen, 1, 0, 1, 1, 0},
                 {SharpenMode::AutoDescreenRetainText, 1, 0, 1, 1, 1}};
    for (const auto& c : cases) {
        FrameSettings frame;
        // These switches start at 1 so that a mode which has to clear them can't pass by leaving
        // them alone. AutoDescreenIntense, for instance, must turn both the small window and the
        // edges to 0.
        frame.descreenSmallWindow = frame.retainEdges = 1;
        frame.sharpenAfterDescreen = 1;
        ChooseSharpenMode(frame, c.mode);
        EXPECT_EQ(frame.descreenAfterScan, c.afterScan) << int(c.mode);
        EXPECT_EQ(frame.sharpenAfterDescreen, c.sharpenAfter) << int(c.mode);
        EXPECT_EQ(frame.descreenAutomatic, c.automatic) << int(c.mode);
        EXPECT_EQ(frame.descreenSmallWindow, c.smallWindow) << int(c.mode);
        EXPECT_EQ(frame.retainEdges, c.retainEdges) << int(c.mode);
    }
}

TEST(ResetSharpenSettings, TakesWhatTheModeUsesAndTheCommonRuling) {
    FrameSettings defaults;
    defaults.usmIntensity = 15;
    defaults.grainThreshold = 15;
    defaults.screenFrequency = 300;
    for (const SharpenMode mode : {SharpenMode::Usm, SharpenMode::Descreen, SharpenMode::Grain,
                                   SharpenMode::GrainUsm, SharpenMode::AutoSharpen}) {
        FrameSettings frame;
        frame.sharpenMode = uint8_t(mode);
        frame.usmIntensity = 70;
        frame.grainThreshold = 70;
        const bool usesUsm = mode == SharpenMode::Usm || mode == SharpenMode::GrainUsm;
        const bool usesGrain = mode == SharpenMode::Grain || mode == SharpenMode::GrainUsm;
        // Must be asked before the reset, which removes the difference. AutoSharpen uses neither
        // the USM nor the grain values, so 70 against 15 is no change there.
        EXPECT_EQ(HasChangedSharpenSettings(frame, defaults), mode != SharpenMode::AutoSharpen);
        ResetSharpenSettings(frame, defaults);
        EXPECT_EQ(frame.usmIntensity, usesUsm ? 15 : 70);
        EXPECT_EQ(frame.grainThreshold, usesGrain ? 15 : 70);
        // The ruling comes out as 133 although the defaults say 300: this field isn't copied from
        // them. It is set in modes without descreening too.
        EXPECT_EQ(frame.screenFrequency, 133);
        EXPECT_EQ(frame.descreenSensitivity, 50);
    }
}

}  // namespace
}  // namespace qm
