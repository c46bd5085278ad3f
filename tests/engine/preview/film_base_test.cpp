/*
 * Checks how the film base of a negative, the dark and light end of each channel, is measured,
 * kept and carried between preview, frame settings and written output. The fixture writes small
 * synthetic negatives, opens them through the global session state and reads pixels back from the
 * preview. For 16-bit pictures the tests look for the result in the filmMask of the frame, for
 * 8-bit ones in the global filmBasePairs. Show has to run before a test uses the preview, the
 * current frame or the measured values.
 */
#include "engine/preview/film_base.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/settings_sets.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_output.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "support/data_home.h"
#include "support/no_open_files.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// An orange negative of 1 x 1 inch: grey rises from top to bottom, more on its right half. Its
// edges, where nothing is measured, are as light and as dark as the rest.
class FilmBaseTest : public testing::Test {
 protected:
    // m_home is built before this body runs and destroyed after the body of the destructor, so the
    // data home exists from the opening of the preference file to the end of the session.
    FilmBaseTest() { OpenPreferenceFile(); }
    ~FilmBaseTest() override {
        CloseCurrentImage();
        CloseFilmStores();
        test::EndSession();
        // The edited film is global, and a test that stops early would pass it on to the next one.
        SetEditedFilm(nullptr);
    }
    // A light below 1 dims the whole picture; holder is the width in pixels of a black border.
    std::string Write(const char* name, int bits, double light = 1, int holder = 0) const {
        constexpr std::array<double, 3> kBase{0.8, 0.5, 0.3};
        test::TestPicture picture(100, 100, 3, bits);
        for (int32_t y = 0; y < 100; ++y) {
            for (int32_t x = 0; x < 100; ++x) {
                // Rows 0 to 6 are clear film and rows 93 to 99 have the full density, with a ramp
                // between: at row 50 the right half has 0.8 * 44 / 87 = 0.40.
                const double density = (x < 50 ? 0.5 : 0.8) * std::clamp(y - 6, 0, 87) / 87;
                if (std::min({x, y, 99 - x, 99 - y}) < holder) continue;  // black
                for (int c = 0; c < 3; ++c) {
                    const double level = light * kBase[c] * std::pow(10, -density);
                    picture.At(x, y, c) = static_cast<uint16_t>(std::pow(level, 1 / 2.2) *
                                                                (bits == 16 ? 65535 : 255));
                }
            }
        }
        const std::string path = m_home.Folder().File(name);
        // 100 pixels an inch make the picture one inch wide, so a frame width of 0.5 covers 50
        // pixels.
        test::WriteTiff(path, picture, 100);
        return path;
    }
    // ASSERT_ needs a void function and leaves just this one, so the calling test goes on after a
    // failure in here.
    void Show(int bits) {
        const std::string path = Write("negative.tif", bits);
        WritableGeneralSettings().internalNegative = 1;
        WritableGeneralSettings().generalGammaR = 2.2F;
        WritableGeneralSettings().generalGamma48Bit = 2.2F;
        WritableGeneralSettings().autoAutoFrameInset = 0;
        // Some tests call Show more than once, so the base left by the call before gives way to
        // the default.
        std::ranges::copy(kDefaultFilmBase, WritableGeneralSettings().filmBasePairs);
        ASSERT_TRUE(SourceOpenImage(path));
        SetPreviewSize({100, 100});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        ASSERT_EQ(RebuildPreview(), PreviewResult::kDone);
    }
    static std::array<int, 3> Shown(int x, int y) {
        const Rows<const uint8_t> rows = GetDibRows(const_cast<PackedDib&>(PreviewDisplay()));
        return {rows.At(x, y, 0), rows.At(x, y, 1), rows.At(x, y, 2)};
    }
    static void ExpectGrey(int x, int y, int tolerance) {
        const auto [red, green, blue] = Shown(x, y);
        EXPECT_NEAR(red, green, tolerance) << x << ", " << y;
        EXPECT_NEAR(blue, green, tolerance) << x << ", " << y;
    }

    test::DataHome m_home;
};

TEST_F(FilmBaseTest, IsMeasuredForEachFrameOfADeepPicture) {
    Show(16);
    ExpectGrey(80, 50, 2);
    // The negative is reversed: clear film at the top becomes black, the densest film at the
    // bottom white.
    EXPECT_LT(Shown(80, 0)[1], 3);
    EXPECT_GT(Shown(80, 99)[1], 252);
    const std::array<float, 8> whole = CurrentFrame().filmMask;

    // The frame moves to where the film is thinner: its lightest place becomes white again.
    CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0, 0, 0.5, 1};
    RefreshPreviewFromStore();
    // Entry 2 is the dark end of red. The left half ends at density 0.5 instead of 0.8, so this
    // rises from about 0.39 to 0.54.
    EXPECT_GT(CurrentFrame().filmMask[2], whole[2]);
    EXPECT_GT(Shown(20, 99)[1], 252);

    // By hand it stays.
    CurrentFrame().filmMaskByHand = 1;
    CurrentFrame().filmMask = whole;
    RefreshPreviewFromStore();
    EXPECT_EQ(CurrentFrame().filmMask, whole);
    EXPECT_LT(Shown(20, 99)[1], 200);
}

TEST_F(FilmBaseTest, OfPicturesOf8BitsIsMeasuredUntilThePersonSetsIt) {
    Show(8);
    ExpectGrey(80, 50, 8);
    EXPECT_LT(Shown(80, 2)[1], 80);
    EXPECT_GT(Shown(80, 97)[1], 180);
    // Entry 3 is the light end of red, here about 230.
    EXPECT_NEAR(gGeneralSettings.filmBasePairs[3], 255 * std::pow(0.8, 1 / 2.2), 2);
    // A frame that moves to where the film is thinner is measured anew, as long as nobody has
    // chosen.
    const uint8_t densest = gGeneralSettings.filmBasePairs[2];
    CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0, 0, 0.5, 1};
    UpdatePreview(CurrentFrame());
    // The dark end of red goes from about 100 to 137, well past the margin of 20.
    EXPECT_GT(gGeneralSettings.filmBasePairs[2], densest + 20);
    const auto chosen = std::to_array<uint8_t>({1, 250, 1, 250, 1, 250, 1, 250});
    ChooseFilmBase(chosen);
    CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0, 0, 1, 1};
    ASSERT_EQ(RebuildPreview(), PreviewResult::kDone);
    EXPECT_TRUE(std::ranges::equal(gGeneralSettings.filmBasePairs, chosen));
}

// It lies at the edge of nearly every scan of a film.
TEST_F(FilmBaseTest, HolderOfTheFilmDoesntCount) {
    for (const int bits : {8, 16}) {
        Show(bits);
        // Show sets the inset to 0, so this has to follow it in both turns.
        WritableGeneralSettings().autoAutoFrameInset = 10;
        const auto show = [&](const char* name, int holder) {
            FreePreviewBuffers();
            EXPECT_TRUE(SourceOpenImage(Write(name, bits, 1, holder)));
            EXPECT_EQ(RebuildPreview(), PreviewResult::kDone);
            return Shown(80, 60);
        };
        EXPECT_EQ(show("held.tif", 4), show("clean.tif", 0)) << bits << " bits";
    }
}

// As jobs do, which write one picture after the other.
TEST_F(FilmBaseTest, OfPicturesOf8BitsIsThatOfEachPicture) {
    Show(8);
    const uint8_t lightest = gGeneralSettings.filmBasePairs[3];
    FreePreviewBuffers();
    ASSERT_TRUE(SourceOpenImage(Write("darker.tif", 8, 0.5)));
    MeasureNewFilmBase(CurrentFrame());
    // Half the light scales an encoded value by 0.5^(1 / 2.2) = 0.73, so 230 becomes about 168.
    EXPECT_NEAR(gGeneralSettings.filmBasePairs[3], lightest * std::pow(0.5, 1 / 2.2), 2);
}

// With the film base of nobody it would come out much too dark.
TEST_F(FilmBaseTest, OfAPictureThatCannotBeReadForAMomentIsNone) {
    if (!test::NoOpenFiles::kIsPossible) GTEST_SKIP() << "the sanitizer needs files";
    for (const int bits : {8, 16}) {
        Show(bits);
        FrameSettings frame = CurrentFrame();
        frame.filmMask = kUnmeasuredFilmMask;
        FreePreviewBuffers();
        ASSERT_TRUE(SourceOpenImage(Write("unseen.tif", bits)));
        // The output is built while no file can be opened but started after that, so Start has to
        // report a failure from the construction. The optional lets it outlast the inner block.
        std::optional<FrameOutput> output;
        {
            const test::NoOpenFiles silence;
            output.emplace(frame);
        }
        EXPECT_NE(output->Start(), "") << bits;
        EXPECT_EQ(output.emplace(frame).Start(), "") << bits;
    }
}

// Some programs keep the time of a file when they turn its picture.
// Entries of a job may have got the film base of another picture.
TEST_F(FilmBaseTest, StaysWithTheEntryThatHasIt) {
    Show(16);
    const std::array<float, 8> own = CurrentFrame().filmMask,
                               copied{0.1F, 0.9F, 0.1F, 0.9F, 0.1F, 0.9F, 0.1F, 0.9F};
    for (const std::array<float, 8>& wanted : {copied, own}) {
        // A copied base is in the frame already and has to stay. For the picture's own the mask is
        // emptied, so it has to be measured again to match.
        CurrentFrame().filmMask = wanted == own ? kUnmeasuredFilmMask : copied;
        UseFilmBase({}, CurrentFrame());
        RefreshPreviewFromStore();
        EXPECT_EQ(CurrentFrame().filmMask, wanted) << "it is shown as the job writes it";
    }

    Show(8);
    const auto pairs = std::to_array(gGeneralSettings.filmBasePairs);
    // Pairs given to UseFilmBase win over a measurement; with none given, the next measurement
    // finds the picture's own pairs again.
    UseFilmBase({{5, 250, 5, 250, 5, 250, 5, 250}}, CurrentFrame());
    MeasureNewFilmBase(CurrentFrame());
    EXPECT_EQ(gGeneralSettings.filmBasePairs[0], 5);
    UseFilmBase({}, CurrentFrame());  // another entry of this picture
    MeasureNewFilmBase(CurrentFrame());
    EXPECT_EQ(std::to_array(gGeneralSettings.filmBasePairs), pairs);
}

TEST_F(FilmBaseTest, OfAChangedFileIsMeasuredAnewWhateverItsTime) {
    Show(8);
    const std::string path = gCurrentImage.path;
    const auto time = std::filesystem::last_write_time(path);
    const uint8_t before = gGeneralSettings.filmBasePairs[3];
    Write("negative.tif", 8, 0.5);
    // The file gets longer but keeps its old time, so a check of the time alone would take it for
    // unchanged.
    std::ofstream(path, std::ios::app) << "longer";
    std::filesystem::last_write_time(path, time);
    ASSERT_EQ(RebuildPreview(), PreviewResult::kDone);
    EXPECT_LT(gGeneralSettings.filmBasePairs[3], before - 20);
}

TEST_F(FilmBaseTest, FilesOfAllFramesAreTheSameWhicheverIsSelected) {
    Show(8);
    FrameSettings thin = CurrentFrame();
    thin.frameRect = thin.unrotatedRect = {0, 0, 0.4, 1};
    FrameSettings dense = thin;
    dense.frameRect = dense.unrotatedRect = {0.6, 0, 0.4, 1};
    const auto finish = [](const FrameSettings& frame) {
        FrameOutput output(frame);
        EXPECT_EQ(output.Start(), "");
        std::vector<uint8_t> samples;
        // The loop ends on an error text as well as after the last row, so a failed read shows up
        // as missing samples.
        for (RowBlock rows; output.Image().Read(100, rows).empty() && rows.Count() > 0;)
            samples.insert(samples.end(), rows.Data(),
                           rows.Data() + rows.Count() * rows.RowBytes());
        return samples;
    };
    // The global pairs follow the frame that is listed first, while an output has to use the base
    // of its own frame and leave the global pairs as they were.
    gFrameList = {thin, dense};
    RefreshPreviewFromStore();
    const auto shown = std::to_array(gGeneralSettings.filmBasePairs);
    const auto first = finish(thin), second = finish(dense);
    EXPECT_EQ(std::to_array(gGeneralSettings.filmBasePairs), shown) << "the preview would change";
    EXPECT_EQ(std::ranges::max(first), std::ranges::max(second)) << "both reach white";
    gFrameList = {dense, thin};
    RefreshPreviewFromStore();
    EXPECT_NE(std::to_array(gGeneralSettings.filmBasePairs), shown);
    EXPECT_TRUE(finish(dense) == second);
    EXPECT_TRUE(finish(thin) == first);
}

TEST_F(FilmBaseTest, ASpeckOfDustChangesNothing) {
    Show(8);
    const auto clean = std::to_array(gGeneralSettings.filmBasePairs);
    LevelHistograms levels = CountFilmLevels(CurrentFrame()).value();
    // Nine pixels of level 0, in a picture of 10000, have to fall within the tolerance.
    for (auto& counts : levels.counts) counts[0] += 9;
    const auto dusty = FindFilmBasePairs(levels, kLargestFilmTolerance);
    for (size_t i = 0; i < clean.size(); ++i) EXPECT_NEAR(dusty[i], clean[i], 1) << i;
}

// A set of settings brings the film base that was set by hand, to pictures that nobody looks at.
TEST_F(FilmBaseTest, FactorsAreThoseOfEachPicture) {
    Show(16);
    CurrentFrame().filmMaskByHand = 1;
    CurrentFrame().filmMask = {0.1F, 1, 0.1F, 0.9F, 0.1F, 0.8F, 0.05F, 0.7F};
    RefreshPreviewFromStore();
    const std::array<float, 3> seen = CurrentFrame().filmChannelFactors;
    EXPECT_NE(seen, kUnmeasuredFilmFactors);
    const auto set = SaveSettingsSet(gPreferenceFile, "by hand", CurrentFrame());
    ASSERT_TRUE(set);

    FrameSettings unseen = CurrentFrame();
    // The set brings the base that was set by hand but not the factors, which stay unmeasured
    // until MeasureNewFilmBase works them out for the picture.
    ASSERT_TRUE(LoadSettingsSet(gPreferenceFile, *set, unseen, GeometryFrom::kFrame, gFrameSource));
    EXPECT_EQ(unseen.filmMask, CurrentFrame().filmMask);
    EXPECT_EQ(unseen.filmChannelFactors, kUnmeasuredFilmFactors);
    MeasureNewFilmBase(unseen);
    for (size_t c = 0; c < 3; ++c) EXPECT_NEAR(unseen.filmChannelFactors[c], seen[c], 0.01);
}

TEST_F(FilmBaseTest, FactorsDontDependOnTheZoom) {
    Show(16);
    // The preview now shows a corner of 0.3 inch, yet its factors have to match those that
    // MeasureNewFilmBase finds for a frame without any.
    ASSERT_EQ(ZoomPreviewTo({0, 0, 0.3, 0.3}, ZoomMargin::kNone), PreviewResult::kDone);
    CurrentFrame().filmMaskByHand = 1;
    CurrentFrame().filmMask = {0.1F, 1, 0.1F, 0.9F, 0.1F, 0.8F, 0.05F, 0.7F};
    RefreshPreviewFromStore();
    FrameSettings unseen = CurrentFrame();
    unseen.filmChannelFactors = kUnmeasuredFilmFactors;
    MeasureNewFilmBase(unseen);
    for (size_t c = 0; c < 3; ++c)
        EXPECT_NEAR(CurrentFrame().filmChannelFactors[c], unseen.filmChannelFactors[c], 0.01);
}

// The profile that is being edited shows in the current frame, and in no other.
TEST_F(FilmBaseTest, EditedFilmIsThatOfTheCurrentFrame) {
    Show(16);
    FrameSettings left = CurrentFrame();
    left.frameRect = left.unrotatedRect = {0, 0, 0.4, 1};
    FrameSettings right = left;
    right.frameRect = right.unrotatedRect = {0.6, 0, 0.4, 1};
    gFrameList = {left, right};
    RefreshPreviewFromStore();
    const std::array<std::array<int, 3>, 2> before{Shown(20, 60), Shown(80, 60)};
    SetEditedFilm(LoadFilmProfile(2, "CvFz"));
    RefreshPreviewFromStore();
    // The left frame is the current one, so x = 20 changes while x = 80 keeps the film of its own
    // frame.
    EXPECT_GT(std::abs(Shown(20, 60)[1] - before[0][1]), 10);
    EXPECT_EQ(Shown(80, 60), before[1]);
    // The edited profile affects what is shown and isn't written into the settings of the frame.
    EXPECT_EQ(CurrentFrame().filmProfileId, 0);
    SetEditedFilm(nullptr);
    UpdatePreview(CurrentFrame());
    EXPECT_EQ(Shown(20, 60), before[0]);
}

}  // namespace
}  // namespace qm
