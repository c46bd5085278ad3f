/*
 * Runs work on other pictures through a LentSession and checks that the global session state is
 * the same afterwards. The fixture opens own.tif as the picture of the person at the program, with
 * a preview, a saved snapshot and one edit made after it. Each test then opens other.tif through a
 * loan in an inner scope or for the rest of its body. The image, session file, frame list, preview
 * and settings are globals, and the end of the loan's scope gives them back, so checks of the
 * return have to stand behind that scope.
 */
#include "engine/session/lent_session.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/base/files/atomic_file.h"
#include "engine/base/scoped_value.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/image/image_error.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_output.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/general_preferences.h"
#include "engine/session/session_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/tone/fixed_pipettes.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Every kind of notice adds to the same counter, so a test can demand that none arrived without
// asking which one did.
struct CountingView : SessionView {
    void FrameChanged() override { ++changes; }
    void FrameListChanged() override { ++changes; }
    void ImageChanged() override { ++changes; }
    void SettingsChanged() override { ++changes; }
    void PreviewChanged(const RECT&) override { ++changes; }
    int changes = 0;
};

class LentSessionTest : public testing::Test {
 protected:
    LentSessionTest() {
        // The two pictures differ in size and level, so a result taken from the wrong one shows up
        // in its numbers.
        Write("own.tif", 300, 200, 90);
        Write("other.tif", 120, 60, 200);
        OpenPreferenceFile();
        Open("own.tif");
        SetPreviewSize({150, 100});
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0.1, 0.1, 0.5, 0.25};
        ShowPreview();
        // The snapshot comes before the edit on purpose: it holds saturation 0 while the frame
        // goes on with 33, so a test can tell the two apart.
        SaveFrameSnapshot();
        CurrentFrame().saturation[0] = 33;
        // Installed last, so that what the set-up itself changes isn't counted.
        InstallSessionView(&m_view);
    }
    ~LentSessionTest() override {
        // The global must let go of the view first, as the view is a member and dies with the
        // fixture.
        InstallSessionView(nullptr);
        test::EndSession();
    }
    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    void Write(const std::string& name, int width, int height, uint16_t level) {
        test::TestPicture picture(width, height, 3, 8);
        std::ranges::fill(picture.samples, level);
        test::WriteTiff(File(name), picture);
    }
    void Open(const std::string& name) {
        ASSERT_TRUE(SourceOpenImage(File(name)));
        // The session file is opened under the device name as it stands after the picture was
        // opened, so these steps can't change places.
        ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
        InitSessionSettings({});
    }

    test::DataHome m_home;
    CountingView m_view;
};

TEST_F(LentSessionTest, GivesEverythingBackAfterWorkWithOtherPictures) {
    // Addresses are noted as well as values. Frame and preview pixels must be the same objects
    // after the loan, not equal copies, so that a pointer taken before it still holds.
    const FrameSettings* const frame = &CurrentFrame();
    const FrameList frames = gFrameList;
    const std::string device = GetCurrentDeviceName();
    const std::string store = gSessionFile.Path();
    const uint8_t* const display = PreviewDisplay().Block();
    // The bytes on disk are compared too, so a loan that stored anything in the person's file
    // would be noticed.
    const auto stored = ReadWholeFile(store);
    AddFixedPipette(gFrameSource.preview, {20, 30});
    const auto pipettes = gFixedPipettes;
    SetScannerFamily("Cool");
    {
        LentSession loan;
        EXPECT_TRUE(IsSessionLent());
        ASSERT_EQ(loan.Open(File("other.tif")), kNoImageError);
        EXPECT_FALSE(gFixedPipettes[0].isActive) << "it would measure in the other picture";
        AddFixedPipette(gFrameSource.preview, {5, 5});
        SetScannerFamily("Warm");
        FrameOutput output(CurrentFrame());
        EXPECT_EQ(output.Start(), "");
        // 120 by 60 is the size of other.tif; own.tif would give 300 by 200.
        EXPECT_EQ(output.Image().Format().width, 120);
        EXPECT_EQ(output.Image().Format().height, 60);
        // What one picture gets must not reach another one.
        WritableGeneralSettings().saveFileBatch ^= 1;
        SetPreviewOrientation({true, false, 1});
        SaveFrameSnapshot();
        SetPreviewSize({60, 60});
        ShowPreview();
        const uint8_t note[] = {1};
        // Goes into the session file of other.tif. It must not be found once own.tif is lent, nor
        // in the person's own file.
        EXPECT_TRUE(AddResource(gSessionFile, MakeFourCharCode("Note"), 1, note, ""));
        // A picture that can't be opened leaves the one lent before it in place.
        EXPECT_NE(loan.Open(File("missing.tif")), kNoImageError);
        EXPECT_EQ(gCurrentImage.path, File("other.tif"));
        // The person's own picture can be lent as well.
        ASSERT_EQ(loan.Open(File("own.tif")), kNoImageError);
        EXPECT_EQ(CountResources(gSessionFile, MakeFourCharCode("Note")), 0);
    }
    EXPECT_FALSE(IsSessionLent());
    EXPECT_EQ(gCurrentImage.path, File("own.tif"));
    EXPECT_EQ(GetCurrentDeviceName(), device);
    EXPECT_EQ(gSessionFile.Path(), store);
    EXPECT_TRUE(gSessionFile.IsStored());
    EXPECT_EQ(ReadWholeFile(store), stored);
    EXPECT_EQ(gFrameList, frames);
    EXPECT_EQ(&CurrentFrame(), frame);
    EXPECT_EQ(PreviewDisplay().Block(), display);
    EXPECT_EQ(gFrameSource.preview.area.right, 150);
    EXPECT_EQ(GetPreviewOrientation().rotation, 0);
    EXPECT_EQ(gGeneralSettings.saveFileBatch, 0);
    EXPECT_EQ(gFixedPipettes, pipettes);
    EXPECT_EQ(gScannerFamily, "Cool");
    ClearFixedPipettes();
    SetScannerFamily({});
    // Brings back the snapshot from the fixture, which was saved before saturation became 33, so 0
    // is due here.
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().saturation[0], 0);
    // Counts from the end of the fixture's constructor, so it covers the loan as well as the
    // return.
    EXPECT_EQ(m_view.changes, 0);
}

// A hot folder for slides uses the input profile of film.
TEST_F(LentSessionTest, PicturesThatNobodyHasOpenedAreOfTheKindInUse) {
    const ScopedValue film(WritableOriginalKind(), OriginalKind{.transparent = true});
    LentSession loan;
    ASSERT_EQ(loan.Open(File("other.tif")), kNoImageError);
    EXPECT_TRUE(gOriginalKind.transparent);
}

// A hot folder can't ask whether a scan was edited or is the next one of its name.
TEST_F(LentSessionTest, TakesAChangedScanForAnotherOneWhereNobodyCanBeAsked) {
    // Gives other.tif a stored session with a film flag and two frames, then goes back to own.tif
    // so that the loans below start from there.
    Open("other.tif");
    SaveTransparencyFlag(gSessionFile, true);
    SaveFrameList({CurrentFrame(), CurrentFrame()}, gSessionFile, GetFrameListType({}));
    Open("own.tif");
    const auto isFilm = [&](bool isUnattended) {
        LentSession loan;
        EXPECT_EQ(loan.Open(File("other.tif"), isUnattended), kNoImageError);
        // Read before the loan's destructor runs, so this is the kind of the lent picture and not
        // the one given back.
        return gOriginalKind.transparent;
    };
    EXPECT_TRUE(isFilm(true));
    // Same name and size, but level 90 instead of 200. An unattended loan no longer applies the
    // stored film flag, while an attended one still does.
    Write("other.tif", 120, 60, 90);
    EXPECT_FALSE(isFilm(true));
    EXPECT_TRUE(isFilm(false));
}

// On a zoomed preview it would be measured on other pixels, and the picture would change its tones.
TEST_F(LentSessionTest, LeavesTheFilmBaseThatThePersonSees) {
    test::TestPicture grain(300, 200, 3, 8);
    // i / 3 is the number of the pixel, so pixels alternate between 180 and 60 in all three
    // channels. With 300 pixels in a row this makes vertical stripes one pixel wide.
    for (size_t i = 0; i < grain.samples.size(); ++i) grain.samples[i] = i / 3 % 2 ? 60 : 180;
    test::WriteTiff(File("grain.tif"), grain);
    Open("grain.tif");
    WritableGeneralSettings().internalNegative = 1;
    SetPreviewSize({150, 100});
    ShowPreview();
    const auto seen = std::to_array(gGeneralSettings.filmBasePairs);
    // Without a measured film base the comparison at the end would prove nothing.
    EXPECT_NE(seen, kDefaultFilmBase);
    ZoomPreviewTo({0.1, 0.1, 0.2, 0.1}, ZoomMargin::kNone);
    {
        LentSession loan;
        ASSERT_EQ(loan.Open(File("other.tif")), kNoImageError);
        FrameOutput output(CurrentFrame());
    }
    // The preview is still zoomed here, so a fresh measurement would see other pixels than the
    // first one did.
    UpdatePreview(CurrentFrame());
    EXPECT_EQ(std::to_array(gGeneralSettings.filmBasePairs), seen);
}

}  // namespace
}  // namespace qm
