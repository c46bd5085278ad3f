/*
 * Checks what the automatic adjustments measure and what they write into the current frame. The
 * fixture writes a picture of known levels, opens it and lays the frame over its left half, so
 * that the expected shadow and highlight points follow from the row numbers. ShowPreview has to
 * come before ComputeAutoLevels, which fails without a preview. Settings, frame list and master
 * tone record are global, so the fixture sets up what the tests need and ends the session after
 * each of them.
 */
#include "engine/session/auto_adjust.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_frame.h"
#include "engine/proof/soft_proof.h"
#include "engine/session/general_preferences.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/source/current_image.h"
#include "engine/tone/tone_context.h"
#include "support/data_home.h"
#include "support/grey_profile.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

class AutoAdjustTest : public testing::Test {
 protected:
    // With an inset of 0 the frame is measured right up to its edges, so the expected levels are
    // those of its first and last rows.
    AutoAdjustTest() {
        OpenPreferenceFile();
        WritableGeneralSettings().autoAutoFrameInset = 0;
        WritableGeneralSettings().autoColourCaseRemove = 100;
        WritableGeneralSettings().autoNoColourCaseRemove = 0;
        Open(8);
    }
    // Levels 60 to 187 in the left half, which is the frame, the whole range in the right one; blue
    // is darker.
    void Open(int bits, std::vector<uint8_t> profile = {}) {
        test::TestPicture picture(256, 128, 3, bits);
        picture.profile = std::move(profile);
        // 257 spreads 8 bits over 16 without a gap at the top: 255 * 257 = 65535.
        const int scale = bits == 16 ? 257 : 1;
        for (int32_t y = 0; y < 128; ++y) {
            for (int32_t x = 0; x < 256; ++x) {
                // Row 0 gives 60 and row 127 gives 187 on the left, 0 and 254 on the right. If
                // pixels outside the frame were counted, the measured points would move towards 0
                // and 254. Blue runs from 45 to 140 in the frame.
                const int level = x < 128 ? 60 + y : 2 * y;
                for (int c = 0; c < 3; ++c) {
                    picture.At(x, y, c) =
                        static_cast<uint16_t>((c == 2 ? level * 3 / 4 : level) * scale);
                }
            }
        }
        // The number makes a new file for each picture, so a test that calls Open again doesn't
        // write over the one that is still open.
        const std::string path = m_home.Folder().File(std::to_string(++m_pictures) + ".tif");
        test::WriteTiff(path, picture, 128);
        SourceOpenImage(path);
        SetPreviewSize({256, 128});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        // Frames are measured in inches. At 128 dpi the picture is 2 by 1, so this square is the
        // left half, 128 by 128 pixels.
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0, 0, 1, 1};
    }
    // The body runs before m_home is destroyed, so the session ends while its folder still exists.
    // The master tone is put back because ComputeAutoLevels writes to the global record.
    ~AutoAdjustTest() override {
        test::EndSession();
        ResetMasterTone();
    }
    test::DataHome m_home;
    int m_pictures = 0;
};

TEST_F(AutoAdjustTest, MeasuresTheFrameAlone) {
    EXPECT_FALSE(ComputeAutoLevels({}));  // no preview yet
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    SelectChannels(1 << kRedTone | 1 << kGreenTone | 1 << kBlueTone);
    ASSERT_TRUE(ComputeAutoLevels({}));
    const auto& blocks = CurrentFrame().toneBlocks;
    EXPECT_NEAR(blocks[kRedTone].shadowPoint, 60, 1);
    EXPECT_NEAR(blocks[kRedTone].highlightPoint, 187, 1);
    EXPECT_NEAR(blocks[kBlueTone].highlightPoint, 187 * 3 / 4, 1);
    // The master point is the mean of the three channels, here 165 / 3 = 55.
    EXPECT_NEAR(gMasterToneRecord.shadowPoint, (60 + 60 + 45) / 3, 1);
}

TEST_F(AutoAdjustTest, AdjustsWholeImagesAsOnThePreview) {
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    WritableGeneralSettings().autoUseACR = 1;
    // The copy is taken before ComputeAutoLevels changes the current frame, so the two ways start
    // from the same settings and neither sees the result of the other.
    FrameSettings unseen = CurrentFrame();
    ASSERT_TRUE(ApplyAutoAdjustToImage(unseen));
    ASSERT_TRUE(ComputeAutoLevels({}));
    for (int channel = kRedTone; channel <= kBlueTone; ++channel) {
        EXPECT_NEAR(unseen.toneBlocks[channel].shadowPoint,
                    CurrentFrame().toneBlocks[channel].shadowPoint, 2);
        EXPECT_NEAR(unseen.toneBlocks[channel].highlightPoint,
                    CurrentFrame().toneBlocks[channel].highlightPoint, 2);
    }
    EXPECT_NE(unseen.globalColorValues, (std::array<int16_t, 6>{}));
}

TEST_F(AutoAdjustTest, FillsTheRangeOfNegativesAndInvertedFrames) {
    ChooseFilmBase(ToneContext().filmBase);
    // Negative and inverted each turn the picture round, and both together cancel out, hence the
    // unequal test for isTurned. The frame isn't set up again between the rounds, so from the
    // second one on it still has the levels of the round before when it is measured.
    for (const bool isNegative : {false, true}) {
        for (const bool isInverted : {false, true}) {
            WritableGeneralSettings().internalNegative = isNegative;
            CurrentFrame().invert = isInverted;
            ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
            ASSERT_TRUE(ComputeAutoLevels({}));
            // Column 60 is in the left half and so inside the frame. The display is read without
            // another ShowPreview, so it has to follow the new levels by itself.
            const auto shown = [](int x, int y) { return GetDibRows(PreviewDisplay()).At(x, y); };
            const bool isTurned = isNegative != isInverted;
            const ToneChannelBlock& block = CurrentFrame().toneBlocks[kRedTone];
            // The frame is darkest at its top, in the file.
            EXPECT_NEAR(shown(60, isTurned ? 127 : 0), block.minimumOutput, 3);
            EXPECT_NEAR(shown(60, isTurned ? 0 : 127), block.maximumOutput, 3);
        }
    }
}

TEST_F(AutoAdjustTest, MeasuresGreyAsTheFilterShowsIt) {
    const struct {
        const char* name;
        bool followsColors = false;
        bool isNegative = false;
        bool hasProfile = false;  // which a single colour doesn't pass
    } cases[] = {{"plain"},
                 {"following colours", true},
                 {"negative", false, true},
                 {"with a profile", false, false, true}};
    // Loading the preferences replaces the settings made by the fixture, which is why the inset is
    // set to 0 once more below.
    LoadGeneralPreferences({});
    ChooseFilmBase(ToneContext().filmBase);
    WritableGeneralSettings().autoAutoFrameInset = 0;
    WritableGeneralSettings().specialColourFilter = 3;
    for (const auto& c : cases) {
        WritableGeneralSettings().internalNegative = c.isNegative;
        // Open sets up the frame anew, so the image kind can be set only after it. The picture
        // with the profile stays open from here on, and the case therefore has to be the last.
        if (c.hasProfile) Open(16, BuildRgbProfile("Linear", {.gamma = 1}).Serialize());
        CurrentFrame().imageKind = 0;
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        ASSERT_TRUE(ComputeAutoLevels({.followsColors = c.followsColors}));
        const PackedDib image = RenderPreviewPicture(CurrentPreviewPicture(), CurrentFrame());
        const auto shown = [&](int y) {
            return GetDibRows(image).At(60, c.isNegative ? 127 - y : y);
        };
        // The ends of the frame reach the outputs, and no more than the ends.
        const ToneChannelBlock& block = CurrentFrame().toneBlocks[kMasterTone];
        EXPECT_NEAR(shown(0), block.minimumOutput, 3) << c.name;
        EXPECT_NEAR(shown(127), block.maximumOutput, 3) << c.name;
        // Rows 8 and 119 have the levels 68 and 179 before the blue filter takes three quarters of
        // them. They must stay off the outputs, otherwise the range was cut too narrowly and the
        // rows near the ends have run together.
        EXPECT_GT(shown(8), block.minimumOutput) << c.name;
        EXPECT_LT(shown(119), block.maximumOutput) << c.name;
    }
}

// Pictures of 8 bits pass their profiles behind the gradation.
TEST_F(AutoAdjustTest, MeasuresFilteredGreyBeforeItIsMatchedToItsProfile) {
    LoadGeneralPreferences({});
    const std::string grey = m_home.Folder().File("grey.icc");
    ASSERT_TRUE(SaveFileAtomically(grey, test::MakeGreyProfile(1)));
    StoreText(WritableGeneralSettings().cmsProfileGrey, grey);
    WritableGeneralSettings().autoAutoFrameInset = 0;
    WritableGeneralSettings().specialColourFilter = 3;
    // The filter leaves blue, so the points have to be 45 and 140, three quarters of 60 and 187. A
    // profile with a gamma of 3 is far from linear, so levels measured after the match to the grey
    // profile would not come out at these numbers.
    Open(8, BuildRgbProfile("Dark", {.gamma = 3}).Serialize());
    CurrentFrame().imageKind = 0;
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    ASSERT_TRUE(ComputeAutoLevels({}));
    EXPECT_NEAR(CurrentFrame().toneBlocks[kMasterTone].shadowPoint, 60 * 3 / 4, 1);
    EXPECT_NEAR(CurrentFrame().toneBlocks[kMasterTone].highlightPoint, 187 * 3 / 4, 1);
}

// Line art is inverted when it is finished, so its gradation gets the picture as it is.
TEST_F(AutoAdjustTest, MeasuresInvertedLineArtUninverted) {
    FrameSettings& frame = CurrentFrame();
    frame.imageKind = 0;
    frame.bitsPerChannel = frame.invert = 1;
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    ASSERT_TRUE(ComputeAutoLevels({}));
    // Had the inverted picture been measured, the points would be 255 - 187 = 68 and 255 - 60 =
    // 195.
    EXPECT_NEAR(frame.toneBlocks[kMasterTone].shadowPoint, 60, 1);
    EXPECT_NEAR(frame.toneBlocks[kMasterTone].highlightPoint, 187, 1);
}

TEST_F(AutoAdjustTest, MeasuresAllColoursWhateverIsLookedAt) {
    WritableGeneralSettings().internalAutoSatStrength = 50;
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    ComputeAutoSaturation(CurrentFrame(), true);
    const std::array<int16_t, 6> expected = CurrentFrame().globalColorValues;
    EXPECT_NE(expected, (std::array<int16_t, 6>{}));
    // Just one plate is shown now, yet the result has to be the same as with all of them. The
    // second run also starts from a frame that holds the values of the first, so it must not add
    // to them.
    SetPreviewColors({.plates = {.rgb = 1}});
    ComputeAutoSaturation(CurrentFrame(), true);
    SetPreviewColors({});
    EXPECT_EQ(CurrentFrame().globalColorValues, expected);
}

TEST_F(AutoAdjustTest, CountsThePictureWhileAProofShows) {
    const std::string inks = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
    if (!std::filesystem::exists(inks)) GTEST_SKIP() << "no CMYK profile is installed";
    std::filesystem::copy_file(inks, *CreateProoftorchFolder() + "ISO.icc");
    StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
    SetupColorTransforms();
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    // With the darkest colours, which no ink prints.
    CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0, 0, 2, 1};
    // Shows the preview afresh before counting, so that the choices made for the proof have taken
    // effect in what is displayed.
    const auto count = [] {
        EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
        return ComputePreviewHistograms(CurrentFrame(), MeasuredPicture::kCorrected).value();
    };
    const LevelHistograms expected = count();
    // This place is in the right half near the top, where the levels are about 2 * 4 = 8, so the
    // proof has to lighten it visibly.
    const COLORREF plain = AverageDibColor(PreviewDisplay(), 200, 4, 2);
    SoftProofRecord choices{.isActive = 1};
    StoreText(choices.referenceProfile, "ISO.icc");
    TheSoftProof().SetChoices(choices);
    const LevelHistograms proofed = count();
    // Equal counts would prove nothing if the proof hadn't changed the display, so that is checked
    // first.
    EXPECT_NE(AverageDibColor(PreviewDisplay(), 200, 4, 2), plain) << "no proof is shown";
    TheSoftProof().SetChoices({});
    EXPECT_EQ(proofed.counts, expected.counts);
}

TEST_F(AutoAdjustTest, GoesBack) {
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    WritableGeneralSettings().autoContrast = 1;
    const FrameSettings before = CurrentFrame();
    ASSERT_TRUE(ComputeAutoLevels({}));
    EXPECT_NE(CurrentFrame().toneBlocks, before.toneBlocks);
    ResetAutoValues();
    EXPECT_EQ(CurrentFrame().toneBlocks, before.toneBlocks);

    // A second frame in the list tells the resets apart: kCorrections keeps both frames, while
    // kAll leaves a single one that covers the whole picture of 2 by 1 inches.
    gFrameList.push_back(before);
    CurrentFrame().pictureSaturation = 20;
    CurrentFrame().toneBlocks[kRedTone].contrast = 9;
    // From here on red alone is selected. The reset goes by this selection, so the contrast of
    // blue, set below, outlasts it.
    SelectChannels(1 << kRedTone);
    CurrentFrame().toneBlocks[kBlueTone].contrast = 9;
    ChooseSharpenMode(CurrentFrame(), SharpenMode::Descreen);
    StoreText(CurrentFrame().maskName, "Mask.1");
    ResetFrameCorrections(Reset::kCorrections);
    EXPECT_EQ(LoadText(CurrentFrame().maskName), "") << "an outline of nothing";
    EXPECT_TRUE(DescreensScan(CurrentFrame()));  // the filter stays, and with it what it does
    EXPECT_EQ(CurrentFrame().pictureSaturation, 0);
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 0);
    EXPECT_EQ(CurrentFrame().toneBlocks[kBlueTone].contrast, 9);  // wasn't selected
    EXPECT_EQ(CurrentFrame().frameRect, before.frameRect);
    EXPECT_EQ(gFrameList.size(), 2U);
    CurrentFrame().inputResolution = 150;
    ResetFrameCorrections(Reset::kCorrectionsAndScale);
    // The scale in percent makes up for the resolution: 128 * 100 / 150 is about 85.33.
    EXPECT_NEAR(CurrentFrame().scaleX, 128 * 100 / 150.0, 0.01);  // the picture has 128 dpi
    ResetFrameCorrections(Reset::kAll);
    EXPECT_EQ(gFrameList.size(), 1U);
    EXPECT_EQ(CurrentFrame().frameRect, (DoubleRect{0, 0, 2, 1}));
}

}  // namespace
}  // namespace qm
