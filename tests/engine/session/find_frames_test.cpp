/*
 * Checks the search for pictures on scans whose layout is known. ScanScene draws prints, slides or
 * strips of film at given places, Open writes the scan, borrows it and shows its preview, and
 * FindImageFrames then fills the global frame list. LargestError compares that list with the
 * places that were drawn, in millimetres. Other tests cover the placing of a single frame, the
 * automatic steps of a batch, the copying of settings and the list of presets. Settings that
 * affect the preview have to be made before Open, those of the search only before the search.
 */
#include "engine/session/find_frames.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <string>

#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/session_frames.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "support/data_home.h"
#include "support/scan_scene.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::Placed;
using test::ScanScene;
using test::SceneColor;

class FindFramesTest : public testing::Test {
 protected:
    FindFramesTest() { OpenPreferenceFile(); }
    ~FindFramesTest() override {
        // Orientation and frame source are put back by hand after the session has ended, so that
        // the next test starts with an unturned preview.
        test::EndSession();
        SetPreviewOrientation({});
        WritableFrameSource() = {};
    }
    void Open(const RowBlock& scan, int dpi, int32_t previewWidth) {
        Open(test::MakePicture(scan), dpi, previewWidth);
    }
    // Leaves one frame with default settings in the list. The order matters: the preview needs the
    // borrowed image and a size, and the defaults are made from the frame source once the preview
    // is shown.
    void Open(const test::TestPicture& picture, int dpi, int32_t previewWidth) {
        const std::string path = m_home.Folder().File("scan.tif");
        test::WriteTiff(path, picture, dpi);
        ASSERT_TRUE(BorrowImage(path));
        // The height follows from the sides of the picture, so the preview isn't distorted.
        SetPreviewSize({previewWidth, previewWidth * picture.height / picture.width});
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        InitFrameSettings(WritableDefaultFrameSettings(), FrameDefaults::kNeutral, gGeneralSettings,
                          gFrameSource);
        gFrameList = {gDefaultFrameSettings};
    }
    // How far a corner of the frame lies from that of the original, in mm.
    static double ErrorOf(const FrameSettings& frame, const Placed& original) {
        const DoubleRect& rect = frame.unrotatedRect;
        constexpr double kMm = 25.4;
        // Turns the frame into the terms of the scene: inches into millimetres, the corner into
        // the centre, and radians anticlockwise into degrees clockwise. A fine rotation of -0.07
        // becomes 4 degrees.
        const Placed found{(rect.x + rect.width / 2) * kMm, (rect.y + rect.height / 2) * kMm,
                           rect.width * kMm, rect.height * kMm,
                           -frame.fineRotation * 180 / std::numbers::pi};
        double error = 0;
        // The worst of the four corners counts, so a wrong place, size or angle each shows in the
        // one number.
        for (size_t i = 0; i < 4; ++i)
            error = std::max(error, std::hypot(found.Corners()[i][0] - original.Corners()[i][0],
                                               found.Corners()[i][1] - original.Corners()[i][1]));
        return error;
    }
    // Of the original that was found worst.
    static double LargestError(const std::vector<Placed>& originals) {
        // A missing or extra frame gives an error beyond any limit used here, even if the others
        // lie exactly.
        if (gFrameList.size() != originals.size()) return 1e9;
        double error = 0;
        for (const Placed& original : originals) {
            double nearest = 1e9;
            // Takes the nearest frame for each original, so the order of the list doesn't matter.
            for (const FrameSettings& frame : gFrameList)
                nearest = std::min(nearest, ErrorOf(frame, original));
            error = std::max(error, nearest);
        }
        return error;
    }

    test::DataHome m_home;
};

TEST_F(FindFramesTest, MakesAFrameOfEachPrint) {
    ScanScene scene(210, 297, 100, {245, 245, 245});
    const std::vector<Placed> prints{
        {58, 80, 80, 120}, {157, 60, 80, 60, 4}, {157, 150, 70, 90}, {66, 228, 90, 75, -3}};
    for (const Placed& print : prints) scene.DrawPicture(print, {20, 20, 20}, {200, 200, 200}, 4);
    Open(scene.Scan(), 100, 600);
    CurrentFrame().saturation[0] = 7;
    const FrameList before = gFrameList;
    ASSERT_TRUE(FindImageFrames(AnyPictures()));
    EXPECT_LT(LargestError(prints), 2.5);
    const FrameList found = gFrameList;
    // One swap has to bring back the whole list from before the search, with the changed
    // saturation.
    SwapFrameSnapshot();
    EXPECT_EQ(gFrameList, before);

    // Whoever looks for a missing one keeps the work on the others.
    gFrameList = found;
    // Takes one found frame away and marks the next, so that the second search has to add one and
    // leave the marked one alone.
    gFrameList.pop_front();
    CurrentFrame().saturation[0] = 7;
    const DoubleRect worked = CurrentFrame().unrotatedRect;
    ASSERT_TRUE(FindImageFrames(AnyPictures()));
    ASSERT_EQ(gFrameList.size(), found.size());
    for (const FrameSettings& frame : gFrameList) {
        // Compares two conditions: the marked frame, and no other, may have the saturation of 7.
        EXPECT_EQ(frame.saturation[0] == 7, frame.unrotatedRect == worked);
    }

    // However the preview is turned, frames lie on the image in the same way.
    for (int turned = 1; turned < 16; ++turned) {
        // Bits 0 and 1 choose the mirrorings and the rest the quarter turns: 6 is the second
        // mirroring with one turn. With 0 left out, these are the 15 other orientations.
        SetPreviewOrientation({(turned & 1) != 0, (turned & 2) != 0, turned / 4});
        UpdateFrameSource();
        ASSERT_TRUE(FindImageFrames(AnyPictures()));
        ASSERT_EQ(gFrameList.size(), found.size());
        // Steps through the first result along with the new list, so the order of the frames has
        // to be the same too. The check of the sizes keeps it from running past the end.
        auto before = found.begin();
        for (const FrameSettings& frame : gFrameList) {
            EXPECT_EQ(frame.unrotatedRect, before->unrotatedRect) << turned;
            EXPECT_EQ(frame.fineRotation, before->fineRotation) << turned;
            ++before;
        }
    }

    WritableGeneralSettings().internalFindFrameInset = 10;
    ASSERT_TRUE(FindImageFrames(AnyPictures()));
    // An inset of 10 takes 10 percent off each side, which leaves 0.8 of the width.
    EXPECT_NEAR(CurrentFrame().unrotatedRect.width, found.front().unrotatedRect.width * 0.8, 0.01);
}

TEST_F(FindFramesTest, KeepsTheFramesWhenThereIsNothing) {
    for (const double size : {0.3, 100.0}) {  // one pixel, and an empty glass
        Open(ScanScene(size, size, 100, {245, 245, 245}).Scan(), 100, size < 1 ? 1 : 300);
        const FrameList before = gFrameList;
        for (const FramePreset& preset : ListFramePresets()) {
            // Skips the separating line, which has no text, and the entries that copy settings
            // instead of searching.
            if (preset.text == 0 || preset.CopiesSettings()) continue;
            EXPECT_FALSE(FindImageFrames(preset)) << preset.text;
        }
        // A search without a result must not touch the list, not even to replace a frame by an
        // equal default.
        EXPECT_EQ(gFrameList, before);
    }
}

// An entry of a job has one, and saving it would drop the others.
TEST_F(FindFramesTest, GivesTheOnlyFrameItsPlaceAndKeepsTheRest) {
    const std::vector<Placed> prints{{50, 60, 80, 60, 3}, {150, 60, 80, 60}};
    for (const size_t count : {size_t{2}, size_t{1}}) {
        ScanScene scene(210, 120, 100, {245, 245, 245});
        for (size_t i = 0; i < count; ++i)
            scene.DrawPicture(prints[i], {20, 20, 20}, {200, 200, 200}, 4);
        Open(scene.Scan(), 100, 600);
        CurrentFrame().saturation[0] = 7;
        CurrentFrame().hasOwnName = 1;
        const FrameSettings before = CurrentFrame();
        // The return value is the number of pictures found. The frame is moved only if that is
        // one; with two it stays exactly as it was.
        EXPECT_EQ(PlaceOnlyFrame(AnyPictures()), count);
        ASSERT_EQ(gFrameList.size(), 1);
        EXPECT_EQ(CurrentFrame() == before, count > 1);
        EXPECT_EQ(ErrorOf(CurrentFrame(), prints[0]) < 2.5, count == 1);
        FrameSettings back = CurrentFrame();
        // Moves the frame back to its old place, to show that saturation and name of its own are
        // untouched by the moves.
        PlaceFrame(back, before.unrotatedRect, 0);
        EXPECT_EQ(back.saturation, before.saturation);
        EXPECT_EQ(back.hasOwnName, 1);
    }
}

TEST_F(FindFramesTest, FramesStayInsideThePicture) {
    ScanScene scene(150, 120, 100, {245, 245, 245});
    scene.DrawPicture({40, 38, 80, 70, 5}, {20, 20, 20}, {200, 200, 200}, 4);
    Open(scene.Scan(), 100, 400);
    // A negative inset enlarges the frame. 20 percent more on each side makes 112 mm of the 80,
    // and around a centre at 40 mm that would begin at -16 mm, outside the picture.
    WritableGeneralSettings().internalFindFrameInset = -20;
    ASSERT_TRUE(FindImageFrames(AnyPictures()));
    for (const FrameSettings& frame : gFrameList) {
        constexpr double kRounding = 1e-6;
        EXPECT_GE(frame.frameRect.x, -kRounding);
        EXPECT_GE(frame.frameRect.y, -kRounding);
        EXPECT_LE(frame.frameRect.x + frame.frameRect.width, gCurrentImage.width + kRounding);
        EXPECT_LE(frame.frameRect.y + frame.frameRect.height, gCurrentImage.height + kRounding);
    }
}

// Its neighbour, which reaches higher, is cut off by the edge of the preview.
TEST_F(FindFramesTest, AddsThePictureThatAZoomedPreviewShows) {
    ScanScene scene(210, 150, 100, {245, 245, 245});
    const std::vector<Placed> prints{{35, 60, 60, 80}, {125, 75, 80, 60}};
    for (const Placed& print : prints) scene.DrawPicture(print, {20, 20, 20}, {200, 200, 200}, 4);
    Open(scene.Scan(), 100, 600);
    constexpr double kMm = 25.4;
    // Shows 40 to 180 mm across. The first print reaches from 5 to 65 mm and is cut off, while the
    // second, from 85 to 165 mm, is seen whole.
    const DoubleRect seen{40 / kMm, 8 / kMm, 140 / kMm, 100 / kMm};
    ASSERT_EQ(ZoomPreviewTo(seen, ZoomMargin::kNone), PreviewResult::kDone);
    ASSERT_TRUE(IsPreviewZoomed());
    ASSERT_TRUE(FindImageFrames(AnyPictures()));
    // The frame that Open left in the list stays, and the new one is added and becomes the current
    // one.
    EXPECT_EQ(gFrameList.size(), 2u);
    EXPECT_LT(ErrorOf(CurrentFrame(), prints[1]), 2.5);
}

// The preview is too small to see the edges of film: the file has more.
TEST_F(FindFramesTest, FindsFilmInMoreDetailThanThePreviewHas) {
    ScanScene scene(260, 60, 300, {254, 254, 254});
    const auto frames =
        scene.DrawStrip({130, 30, 230, 35, 1}, 6, {225, 150, 105}, {60, 30, 20}, {200, 130, 90});
    // 500 pixels for 260 mm are about 2 per millimetre, while the file has nearly 12.
    Open(scene.Scan(), 300, 500);
    WritableOriginalKind().transparent = true;
    // The same scan has to give the same frames whether the film is taken for a positive or a
    // negative.
    for (const bool isNegative : {false, true}) {
        WritableGeneralSettings().internalNegative = isNegative;
        ASSERT_TRUE(FindImageFrames(AnyPictures()));
        EXPECT_LT(LargestError(frames), 1);
        // In the order in which they lie on the film.
        EXPECT_LT(gFrameList.front().frameRect.x, gFrameList.back().frameRect.x);
    }
}

TEST_F(FindFramesTest, FramesOfAStripLieAsTheStripDoes) {
    for (const double tilt : {0.0, 0.3}) {
        ScanScene scene(45, 240, 300, {0, 0, 2});
        const auto frames = scene.DrawStrip({22, 122, 35, 230, tilt}, 6, {14, 13, 15}, {25, 25, 25},
                                            {235, 230, 225});
        Open(scene.Scan(), 300, 150);
        WritableOriginalKind().transparent = true;
        ASSERT_TRUE(FindImageFrames({0, {35, 24}, false, true}));
        EXPECT_LT(LargestError(frames), 1);
        // The limit of 0.15 degrees is half the larger tilt, so frames that were simply left
        // upright would fail.
        for (const FrameSettings& frame : gFrameList)
            EXPECT_NEAR(-frame.fineRotation * 180 / std::numbers::pi, tilt, 0.15);
    }
}

// Single pixels, which are all that linear scaling takes, look like pictures on bare film.
TEST_F(FindFramesTest, FindsTheFramesOfAStripWithStrongGrain) {
    ScanScene scene(45, 240, 600, {32, 32, 34});
    const auto frames =
        scene.DrawStrip({22, 122, 35, 230, 0.3}, 6, {170, 100, 60}, {25, 12, 8}, {150, 85, 50});
    // Has to be set before Open, because the preview is made there.
    WritableGeneralSettings().generalInterpolation = 0;
    Open(scene.Scan(40), 600, 150);
    WritableOriginalKind().transparent = true;
    WritableGeneralSettings().internalNegative = 1;
    ASSERT_TRUE(FindImageFrames({0, {35, 24}, false, true}));
    EXPECT_LT(LargestError(frames), 1);
}

// Its grain hardly shows, unlike that of bare film, which lets much light through.
TEST_F(FindFramesTest, ADenseSkyOnANegativeIsNoBareFilm) {
    ScanScene scene(45, 240, 300, {2, 2, 3});
    const auto frames =
        scene.DrawStrip({22, 122, 35, 230}, 6, {170, 100, 60}, {45, 20, 12}, {150, 85, 50});
    // Darker than all the colours given to the strip, so that this area could be mistaken for
    // something other than a picture.
    scene.Fill(frames[0].Inside(0, 8, 24, 16), {30, 14, 8});
    test::TestPicture picture = test::MakePicture(scene.Scan(0));
    std::minstd_rand random(7);
    // Multiplies each sample by 0.85 to 1.15, so the grain grows with the light: bare film at 170
    // varies by about 25, the sky at 30 by less than 5.
    for (uint16_t& sample : picture.samples)
        sample = static_cast<uint16_t>(sample * (0.85 + random() % 1000 * 0.0003));
    Open(picture, 300, 150);
    WritableOriginalKind().transparent = true;
    WritableGeneralSettings().internalNegative = 1;
    ASSERT_TRUE(FindImageFrames({0, {35, 24}, false, true}));
    EXPECT_LT(LargestError(frames), 1);
}

TEST_F(FindFramesTest, LooksIntoTheWindowsOfAHolder) {
    ScanScene scene(210, 260, 150, {10, 10, 10});
    std::vector<Placed> slides;
    for (const double x : {12, 81, 150})
        for (const double y : {7, 75, 143, 211}) {
            // The loops give the corners of windows 42 mm wide, so 21 leads to the middle, where
            // the slide lies.
            slides.push_back({x + 21, y + 21, 35, 24});
            scene.DrawPicture(slides.back(), {60, 60, 60}, {230, 230, 230},
                              static_cast<int>(x + y));
        }
    Open(scene.Scan(), 150, 500);
    // The presets depend on the device stored with the scan, so it has to be known before they are
    // listed.
    WritableCurrentImage().storedScan.deviceFamily = 2;
    WritableCurrentImage().storedScan.deviceModel = 8700;
    for (const FramePreset& preset : ListFramePresets())
        if (!preset.windows.empty() && preset.isSlide) {
            // The first preset with windows for slides decides the test. If the list has none, the
            // loop runs out and the test fails below.
            ASSERT_TRUE(FindImageFrames(preset));
            EXPECT_LT(LargestError(slides), 1);
            return;
        }
    FAIL() << "no holder for slides";
}

TEST_F(FindFramesTest, FindsTheSlideOfABatch) {
    ScanScene scene(45, 40, 300, {12, 12, 12});
    const Placed slide{22, 20, 35, 23, 1};
    scene.DrawPicture(slide, {60, 60, 60}, {230, 230, 230}, 3);
    Open(scene.Scan(), 300, 200);
    const auto placed = PlaceFrameOnSlide(CurrentFrame());
    ASSERT_TRUE(placed);
    EXPECT_LT(ErrorOf(*placed, slide), 0.5);
    // Batches ask for it, unless the person has placed several frames.
    WritableGeneralSettings().autoFrameWithADF = WritableGeneralSettings().saveFileBatch = 1;
    // Works on a copy, so that the current frame stays as it was for the comparisons that follow.
    FrameSettings ofBatch = CurrentFrame();
    EXPECT_TRUE(RunAutoAdjust(ofBatch));
    EXPECT_EQ(ofBatch, *placed);
    // A second frame in the list counts as the person's own choice. The adjustment still returns
    // true, so only the comparison shows that the frame wasn't moved.
    gFrameList.push_back(CurrentFrame());
    ofBatch = CurrentFrame();
    EXPECT_TRUE(RunAutoAdjust(ofBatch));
    EXPECT_EQ(ofBatch, CurrentFrame());
    // Line art is never turned.
    FrameSettings lineArt = CurrentFrame();
    lineArt.bitsPerChannel = 1;
    // The slide is tilted by 1 degree, but a frame with 1 bit per channel still gets its place
    // without a rotation.
    EXPECT_EQ(PlaceFrameOnSlide(lineArt).value().fineRotation, 0);
}

TEST_F(FindFramesTest, LosesNoneOfTheSlidesOfABatchThatLieOnOneScan) {
    ScanScene scene(90, 40, 300, {12, 12, 12});
    scene.DrawPicture({22, 20, 35, 23}, {60, 60, 60}, {230, 230, 230}, 3);
    scene.DrawPicture({67, 20, 35, 23}, {60, 60, 60}, {230, 230, 230}, 4);
    Open(scene.Scan(), 300, 200);
    // One frame could hold only one of the two slides, so no place is given at all.
    EXPECT_FALSE(PlaceFrameOnSlide(CurrentFrame()));
}

TEST_F(FindFramesTest, MeasuresTheFilmOfABatchWithoutItsMount) {
    ScanScene scene(45, 40, 300, {12, 12, 12});
    scene.DrawPicture({22, 20, 35, 23}, {60, 60, 60}, {230, 230, 230}, 3);
    test::TestPicture scan = test::MakePicture(scene.Scan());
    test::TestPicture deep(scan.width, scan.height, 3, 16);
    for (int32_t y = 0; y < scan.height; ++y)
        for (int32_t x = 0; x < scan.width; ++x)
            for (int c = 0; c < 3; ++c)
                deep.At(x, y, c) = static_cast<uint16_t>(scan.At(x, y, c) * 257);
    WritableGeneralSettings().internalNegative = 1;
    WritableGeneralSettings().generalGamma48Bit = 2.2F;
    Open(deep, 300, 200);
    FrameSettings frame = CurrentFrame();
    // Covers the whole scan, mount included, so that the first measurement takes in what the
    // second must leave out.
    PlaceFrame(frame, {0, 0, gCurrentImage.width, gCurrentImage.height});
    MeasureNewFilmBase(frame);
    EXPECT_LT(frame.filmMask[2], 0.1) << "the mount is the darkest";
    WritableGeneralSettings().autoFrameWithADF = WritableGeneralSettings().saveFileBatch = 1;
    // Draws the frame in a little from the edges that were found, away from the mount.
    WritableGeneralSettings().internalFindFrameInset = 3;
    ASSERT_TRUE(RunAutoAdjust(frame));
    // The darkest parts of the film are now the 60 of the slide, 0.24 of 255, instead of the 12 of
    // the mount, 0.05.
    EXPECT_GT(frame.filmMask[2], 0.2);
}

TEST_F(FindFramesTest, CopiesSettingsButNotWhatBelongsToAFrame) {
    Open(ScanScene(50, 50, 100, {245, 245, 245}).Scan(), 100, 200);
    gFrameList.resize(3, gDefaultFrameSettings);
    FrameSettings& other = gFrameList.back();
    // From here on the frame gets what belongs to it alone: place, rotation, orientation, names
    // and the record of its cloning.
    PlaceFrame(other, {0.5, 0.5, 1, 0.6}, 0.1);
    SetFrameOrientation(other, {true, false, 1});
    other.hasOwnName = 1;
    other.outputName[0] = 'A';
    other.redEyeName[0] = 'R';
    other.cloningRecordId = 130;
    // A real copy, whereas other refers to the frame in the list and changes with it.
    const FrameSettings before = other;
    CurrentFrame().saturation[0] = 9;
    CopySettingsToAllFrames();
    FrameSettings expected = before;
    expected.saturation[0] = 9;
    // Compares the whole frame, so it fails if a field of its own is overwritten as well as if the
    // saturation isn't copied.
    EXPECT_EQ(other, expected);
}

// The size of an original in inches and the texts of the entries expected for it, in order. The 0
// is the separating line.
struct EntriesCase {
    double width;
    double height;
    std::vector<int> texts;
};
TEST(FramePresets, OfferWhatFitsOnTheOriginal) {
    for (const EntriesCase& c :
         {EntriesCase{1.5, 1, {43311, 0, 43321}}, EntriesCase{1, 0.5, {0, 43321}},
          EntriesCase{9, 12, {43310, 43311, 43312, 43313, 43314, 43315, 0, 43321}},
          EntriesCase{6, 1.4, {43311, 43312, 43313, 43315, 0, 43321}}}) {
        std::vector<int> texts;
        for (const FramePreset& preset : ListFramePresets(c.width, c.height, 0, 0))
            texts.push_back(preset.text);
        EXPECT_EQ(texts, c.texts) << c.width;
    }
    const auto count = [](int family, int model) {
        // The 1 by 0.5 original has just the line and the last entry without a holder, as in the
        // second case above. Taking off 2 leaves what the device adds.
        return ListFramePresets(1, 0.5, family, model).size() - 2;
    };
    EXPECT_EQ(count(2, 8700), 4u);  // with the line above them
    EXPECT_EQ(count(85, 8700), 4u);
    EXPECT_EQ(count(73, 5007), 2u);
    EXPECT_EQ(count(2, 8701), 0u);
    // Entry 0 is the line, so the first holder is at 1.
    const FramePreset slides = ListFramePresets(1, 0.5, 2, 8700)[1];
    EXPECT_EQ(slides.frame, (FilmFormat{35, 24}));
    ASSERT_EQ(slides.windows.size(), 12u);
    // The windows are counted row by row, three to a row: number 4 is the second in the second
    // row, at 81 and 75 mm.
    EXPECT_EQ(slides.windows[4], (DoubleRect{81, 75, 42, 42}));
}

}  // namespace
}  // namespace qm
