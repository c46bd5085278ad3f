/*
 * Checks that colours measured under fixed pipettes match the pixels of the finished image, also
 * in a zoomed preview and when read as Lab. The fixture borrows a picture with a dark and a bright
 * half, shows it pixel for pixel and puts one pipette in each half. The tests show the preview,
 * sample the pipettes by number and hold the result against Deliver, which renders the current
 * frame and reads the same places. Frame, settings and pipettes are globals, so a change made by a
 * test reaches both sides of the comparison.
 */
#include "engine/session/measured_colors.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "engine/base/text/text_cut.h"
#include "engine/color/working_space.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_output.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/tone/fixed_pipettes.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Two flat patches side by side.
constexpr int kWidth = 200, kHeight = 80;
constexpr ByteColor kDark{60, 40, 30}, kBright{200, 180, 150};
// The middle of each half, far from the edge at x = 100. The index is also the number of the
// pipette.
constexpr POINT kPlaces[] = {{50, 40}, {150, 40}};

class MeasuredColors : public testing::Test {
 protected:
    MeasuredColors() {
        test::TestPicture picture(kWidth, kHeight, 3, 8);
        for (int32_t y = 0; y < kHeight; ++y)
            for (int32_t x = 0; x < kWidth; ++x)
                for (int c = 0; c < 3; ++c)
                    picture.At(x, y, c) = (x < kWidth / 2 ? kDark : kBright)[c];
        const std::string path = m_home.Folder().File("patches.tif");
        test::WriteTiff(path, picture);
        EXPECT_TRUE(BorrowImage(path));
        // One preview pixel for each picture pixel, so a place in the preview has the same
        // coordinates in the output.
        SetPreviewSize({kWidth, kHeight});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        // The order gives the numbers: 0 is the dark half and 1 the bright one.
        for (const POINT place : kPlaces) AddFixedPipette(gFrameSource.preview, place);
    }
    ~MeasuredColors() override {
        ClearFixedPipettes();
        test::EndSession();
    }

    // What the finished image holds under a pipette.
    static std::array<int, 3> Deliver(int pipette) {
        FrameOutput output(CurrentFrame());
        EXPECT_EQ(output.Start(), "");
        RowBlock rows;
        // Reads the whole height as one block, so a row in it has the same number as in the
        // picture.
        EXPECT_EQ(output.Image().Read(output.Job().outputHeight, rows), "");
        const POINT place = kPlaces[pipette];
        const auto image = rows.As<uint8_t>();
        return {image.At(place.x, place.y, 0), image.At(place.x, place.y, 1),
                image.At(place.x, place.y, 2)};
    }

    test::DataHome m_home;
};

TEST_F(MeasuredColors, AreThoseOfTheFinishedImage) {
    FrameSettings& frame = CurrentFrame();
    // Moves the tones away from neutral, so that unchanged source colours wouldn't pass.
    for (ToneChannelBlock& block : frame.toneBlocks) block.brightness = 12;
    for (const bool optimises : {false, true}) {
        frame.contrastOptimisationOn = optimises;
        frame.contrastStrength = 100;
        frame.contrastShadowWidth = 60;
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        for (const int pipette : {0, 1}) {
            const auto delivered = Deliver(pipette);
            const auto measured = SamplePipettePoint(pipette);
            ASSERT_TRUE(measured);
            // One step of slack leaves room for rounding on the two ways.
            for (size_t c = 0; c < 3; ++c) EXPECT_NEAR(measured->after[c], delivered[c], 1);
        }
    }
}

TEST_F(MeasuredColors, AreThoseOfTheirPlacesInAZoomedPreview) {
    // Still in the dark half, but inside the part that is zoomed to below, unlike pipette 0.
    const int beside = AddFixedPipette(gFrameSource.preview, {90, 40});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    const auto measureAll = [] {
        return std::array{SamplePipettePoint(0), SamplePipettePoint(1), SamplePipettePoint(2)};
    };
    const auto whole = measureAll();
    ASSERT_TRUE(whole[beside]);
    EXPECT_EQ(whole[beside]->before, kDark);
    // The zoom takes inches, given as left, top, width and height. In pixels it shows x from 80 to
    // 180 and y from 20 to 60, which holds the pipettes at 90 and 150 but not the one at 50.
    const double inches = gFrameSource.preview.imageWidth / kWidth;
    // The first one is out of view.
    ASSERT_EQ(
        ZoomPreviewTo({80 * inches, 20 * inches, 100 * inches, 40 * inches}, ZoomMargin::kNone),
        PreviewResult::kDone);
    EXPECT_EQ(measureAll(), whole);
    // The preview isn't shown again after this change, yet sampling has to follow it, also for the
    // pipette out of view.
    for (ToneChannelBlock& block : CurrentFrame().toneBlocks) block.brightness = 12;
    const auto zoomed = measureAll();
    ASSERT_EQ(ZoomPreviewOut(), PreviewResult::kDone);
    EXPECT_EQ(measureAll(), zoomed);
    // Makes sure that the brightness did something; otherwise the equality above would be empty.
    EXPECT_NE(zoomed, whole);
}

TEST_F(MeasuredColors, AreReadInLabAsLabFilesHoldThem) {
    // Its curve is that of L, which no gamma describes.
    const std::string profile = "/usr/share/color/icc/colord/ECI-RGBv2.icc";
    if (!std::filesystem::exists(profile)) GTEST_SKIP() << profile << " is not installed";
    StoreText(WritableGeneralSettings().cmsProfileInternal, profile);
    LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    std::array<ColorReading, 2> readings;
    for (size_t i = 0; i < 2; ++i) {
        // Taken while the output is still RGB. Only then is the output switched to Lab, to compare
        // with what a Lab file holds.
        readings[i] = ReadColor(SamplePipettePoint(static_cast<int>(i))->after, ColorModel::kLab,
                                gGeneralSettings);
    }
    WritableGeneralSettings().cmsInternalToOutput = kLabOutput;
    for (size_t i = 0; i < 2; ++i) {
        const auto lab = Deliver(static_cast<int>(i));
        // In 8 bit Lab, L runs from 0 to 255 for 0 to 100, and a and b are moved up by 128. A
        // stored 51 is L 20, and a stored 128 is a neutral a or b.
        EXPECT_NEAR(readings[i].values[0], lab[0] * 100 / 255.0, 1);
        EXPECT_NEAR(readings[i].values[1], lab[1] - 128, 1);
        EXPECT_NEAR(readings[i].values[2], lab[2] - 128, 1);
    }
    // 128 * 100 / 255 is 50.2, and the reading has to be exactly 50.
    EXPECT_EQ(ReadColor({128, 128, 128}, ColorModel::kLab, gGeneralSettings).values[0], 50);
}

}  // namespace
}  // namespace qm
