/*
 * Tests the list from which sets of crop frames are saved, applied, imported and matched. The
 * commands stand below the stored sets, so their entry numbers move down by one with each set that
 * is added. Choose selects an entry and calls the handler, which reads or replaces gFrameList;
 * MatchFrameSet then selects the set that fits the frames, or the save entry if none does. Most of
 * the tests save a set on one picture, alter the global frame source to stand for another, and
 * check what the set brings along.
 */
#include "windows/frames/frame_set_choice.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "dialogs/general_page.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_sets.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/frame_drags.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/session_end.h"
#include "support/temp_folder.h"
#include "windows/kit/controls/combo_boxes.h"

namespace qm {
using namespace dialogs::general_page;
namespace {

// Provides a bare page with the list, open stores in a temporary folder and two frames on a
// picture of 6 by 4 inches.
class FrameSetChoice : public testing::Test {
 protected:
    FrameSetChoice() {
        // Static, so that the template is registered once and shared by the tests.
        static const int kTemplate =
            test::AddTemplate("dialog 90115 \"Page\"\n  combo 1042 w=200\n");
        // EXPECT and not ASSERT, because ASSERT returns from the function in a way that a
        // constructor does not allow.
        EXPECT_TRUE(gPreferenceFile.Open(folder.File("preferences.prf")));
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
        WritableFrameSource().preview = MakePreviewGeometry({0, 0, 600, 400}, {}, 6, 4);
        page = CreateDialogParam(kTemplate, nullptr, nullptr);
        // The frames must be there before the list is filled, which also shows the set that fits
        // them.
        gFrameList = {FrameOn({1, 1, 2, 2}), FrameOn({3, 0, 1, 1})};
        FillFrameSetList(page);
    }
    ~FrameSetChoice() override {
        DestroyWindow(page);
        // Ends the session while the folder with its files still exists, as members are destroyed
        // after this body.
        test::EndSession();
    }

    static FrameSettings FrameOn(const DoubleRect& rect) {
        FrameSettings frame;
        frame.version = kFrameSettingsVersion;
        frame.scaleX = frame.scaleY = 100;
        PlaceFrame(frame, rect);
        return frame;
    }
    // The page has no dialog procedure that could pass on a selection, so the handler is called
    // directly.
    void Choose(int entry) {
        ComboSelect(page, kFrameSetList, entry);
        HandleFrameSetChoice(page);
    }
    std::vector<std::string> Entries() const {
        std::vector<std::string> entries;
        for (int i = 1; i <= ComboGetCount(page, kFrameSetList); ++i) {
            entries.push_back(ComboGetItemText(page, kFrameSetList, i));
        }
        return entries;
    }

    test::TempFolder folder;
    test::AlertList alerts;
    HWND page;
};

TEST_F(FrameSetChoice, SavesAppliesAndDeletesSets) {
    const std::vector<std::string> fixed{"Import", "Delete...", "Save..."};
    EXPECT_EQ(Entries(), fixed);
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    // The new set takes entry 1 and pushes saving from entry 3 to entry 4.
    EXPECT_EQ(Entries(), (std::vector<std::string>{"Frame_128", fixed[0], fixed[1], fixed[2]}));
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1);  // it is the one in use

    // Copied, because the list is replaced before the set is applied again.
    const std::vector<FrameSettings> saved(gFrameList.begin(), gFrameList.end());
    gFrameList = {FrameOn({0, 0, 6, 4})};
    MatchFrameSet(page);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 4);  // they can be saved
    Choose(1);
    ASSERT_EQ(gFrameList.size(), 2);
    EXPECT_EQ(gFrameList.front().frameRect, saved[0].frameRect);
    EXPECT_EQ(gFrameList.back().frameRect, saved[1].frameRect);

    // The same name again: the old set stays unless the person agrees.
    gFrameList = {FrameOn({0, 0, 6, 4})};
    // The second button of the alert declines to replace the set.
    alerts.answer = 2;
    test::WhenModal([](HWND dialog) {
        for (HWND child : ChildWindows(dialog)) {
            if (GetWindowType(child) == WindowType::Edit) SetWindowText(child, "Frame_128");
        }
        test::Click(GetDlgItem(dialog, IDOK));
    });
    Choose(4);
    EXPECT_EQ(alerts.texts.size(), 1);
    const auto id =
        FindResourceByName(gPreferenceFile, GetFrameSetType(gOriginalKind), "Frame_128");
    ASSERT_TRUE(id);
    // The frames at hand number one, so a size of 2 shows that the old set was kept.
    EXPECT_EQ(ReadFrameSet(gPreferenceFile, GetFrameSetType(gOriginalKind), *id)->size(), 2);
}

TEST_F(FrameSetChoice, LeavesTheMeasuredFilmToItsPicture) {
    FrameSettings& frame = gFrameList.front();
    frame.filmMask = {0.1F, 0.9F, 0.1F, 0.8F, 0.1F, 0.7F, 0.1F, 0.6F};
    frame.filmChannelFactors = {0.8F, 1, 1.2F};
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    // The set counts as the one in use although it leaves out the measured values: matching has to
    // ignore them as well.
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1);
    Choose(1);
    // Applying resets the measurements, so that they are made again on the picture at hand.
    EXPECT_EQ(gFrameList.front().filmMask, kUnmeasuredFilmMask);
    EXPECT_EQ(gFrameList.front().filmChannelFactors, kUnmeasuredFilmFactors);
}

// A scan's results must not be taken for those of the scan that the set was made on.
TEST_F(FrameSetChoice, LeavesNamesToTheScanThatTheyWereGiven) {
    WritableFrameSource().displayName = "box1.tif";
    for (FrameSettings& frame : gFrameList) {
        frame.hasOwnName = 1;
        // Comparing addresses tells the first frame from the second.
        StoreText(frame.outputName, &frame == &gFrameList.front() ? "12-0457" : "12-0458");
    }
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1);
    WritableFrameSource().displayName = "box2.tif";
    Choose(1);
    // The first frame is named after the new file without its extension, and the second loses its
    // own name.
    EXPECT_EQ(LoadText(gFrameList.front().outputName), "box2");
    EXPECT_FALSE(gFrameList.back().hasOwnName);
    EXPECT_EQ(LoadText(gFrameList.back().outputName), "");
}

// One crop for all portraits of a class: the file of each child must have its own name.
TEST_F(FrameSetChoice, LeavesPortraitsTheirNames) {
    const auto type = [](const std::string& name) {
        gFrameList.front().hasOwnName = 1;
        StoreText(gFrameList.front().outputName, name);
    };
    // One frame is left, as for a single portrait.
    gFrameList.pop_back();
    type("Anna");
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1);

    WritableFrameSource().displayName = "DSC_2.JPG";
    gFrameList = {FrameOn({0, 0, 6, 4})};
    Choose(1);
    EXPECT_EQ(LoadText(gFrameList.front().outputName), "DSC_2");
    type("Ben");
    // Applying the set again on the same picture keeps the name that was typed here; only names
    // from the set's own picture are left behind.
    Choose(1);
    EXPECT_EQ(LoadText(gFrameList.front().outputName), "Ben");
}

// A set made on an upright photograph must not turn the images of others.
TEST_F(FrameSetChoice, StandsAsThePictureAtHand) {
    WritableFrameSource().orientation = {.rotation = 1};
    // Frames and picture are turned alike, so the frames stand upright in relation to the picture.
    // On an unturned picture that relation gives a rotation of 0.
    for (FrameSettings& frame : gFrameList) SetFrameOrientation(frame, {.rotation = 1});
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1);
    WritableFrameSource().orientation = {};
    Choose(1);
    for (const FrameSettings& frame : gFrameList) EXPECT_EQ(frame.rotation, 0);
    MatchFrameSet(page);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1);
}

TEST_F(FrameSetChoice, ShowsTheSetThatWasChosenOnAnyPicture) {
    for (FrameSettings& frame : gFrameList) {
        // With locked pixel dimensions, the input resolution of a frame follows the picture. It
        // must not keep the set from being recognized at 150 or 600.
        frame.lockPixelDimension = 1;
        frame.inputResolution = 300;
    }
    WritableFrameSource().xResolution = 300;
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    for (const int resolution : {150, 300, 600}) {
        WritableFrameSource().xResolution = resolution;
        Choose(1);
        MatchFrameSet(page);
        EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1) << resolution;
    }
    WritableFrameSource().isDeveloped = true;  // whose exposure no set holds
    MatchFrameSet(page);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 4) << "they can be saved";
}

// A camera may note 72 pixels an inch, another one 300: inches lie elsewhere in their pictures.
TEST_F(FrameSetChoice, CoversTheSamePixelsInThePicturesOfAnotherCamera) {
    // Stands for opening a picture in the ratio 3:2. The preview stays at 600 by 400 pixels, while
    // its size in inches follows from the resolution.
    const auto open = [](int32_t width, int32_t resolution) {
        const FramedPicture picture{width, width * 2 / 3, resolution, resolution};
        const DoubleRect whole = WholeOf(picture);
        WritableFrameSource().picture = picture;
        WritableFrameSource().preview =
            MakePreviewGeometry({0, 0, 600, 400}, {}, whole.width, whole.height);
    };
    open(6000, 300);
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    Choose(3);
    struct Case {
        int32_t width;
        int32_t resolution;
        DoubleRect place;
        float scale;
    };
    // The set is made at 300 pixels an inch, where 2 inches cover 600 pixels. At 75 the same
    // pixels take 8 inches and the scale falls to 100 * 75 / 300 = 25. In the last case the pixel
    // count differs, so the inches are kept.
    const Case cases[] = {
        {6000, 75, {4, 4, 8, 8}, 25},
        {6000, 300, {1, 1, 2, 2}, 100},
        {12000, 300, {1, 1, 2, 2}, 100},  // inches of scans are real
    };
    for (const Case& picture : cases) {
        open(picture.width, picture.resolution);
        Choose(1);
        EXPECT_EQ(gFrameList.front().frameRect, picture.place) << picture.resolution;
        EXPECT_EQ(gFrameList.front().scaleX, picture.scale) << picture.resolution;
        MatchFrameSet(page);
        EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 1) << picture.resolution;
    }
}

TEST_F(FrameSetChoice, AsksBeforeClonedPixelsAreLost) {
    ASSERT_TRUE(SaveFrameSet(gPreferenceFile, GetFrameSetType(gOriginalKind), "Print",
                             {FrameOn({0, 0, 3, 2})}));
    // The set was written straight to the store, so the list has to be filled again to show it.
    FillFrameSetList(page);
    // Strokes on a frame that the set would replace are what calls for the question.
    ASSERT_TRUE(StoreCloning(gFrameList.back(), {.frameRect = {3, 0, 1, 1}, .strokes = {{}}}));
    const FrameList frames = gFrameList;
    alerts.answer = 2;
    Choose(1);
    EXPECT_EQ(alerts.texts.size(), 1);
    // Declining leaves the frames as they were, and the list goes back from the chosen set to the
    // save entry.
    EXPECT_EQ(gFrameList, frames);
    EXPECT_EQ(ComboGetSelection(page, kFrameSetList), 4) << "they can be saved";
    alerts.answer = 1;
    Choose(1);
    EXPECT_EQ(gFrameList.size(), 1);
}

TEST_F(FrameSetChoice, DoesntImportItsOwnSets) {
    ASSERT_TRUE(SaveFrameSet(gPreferenceFile, GetFrameSetType(gOriginalKind), "Mine", gFrameList));
    FillFrameSetList(page);
    // The link reaches the open preference file by another path, so comparing path texts would not
    // be enough to recognize it.
    std::filesystem::create_symlink(gPreferenceFile.Path(), folder.File("link.prf"));
    for (const char* const own : {"preferences.prf", "link.prf"}) {
        test::AnswerFile({folder.File(own)});
        Choose(2);
        // Four entries are the one set and the three commands; an import would have added a fifth.
        EXPECT_EQ(Entries().size(), 4) << own;
    }
}

TEST_F(FrameSetChoice, DamagedSetsLeaveTheFramesAlone) {
    // Two bytes for the count, then room for a single frame. It is written as a raw resource,
    // since SaveFrameSet would make count and data agree.
    std::vector<uint8_t> data(2 + sizeof(FrameSettings));
    data[0] = 2;  // two frames, but one record
    ASSERT_TRUE(AddResource(gPreferenceFile, GetFrameSetType(gOriginalKind), 128, data, "broken"));
    FillFrameSetList(page);
    Choose(1);
    EXPECT_EQ(gFrameList.size(), 2);
}

TEST_F(FrameSetChoice, FramesOfLargerImagesAreMovedInside) {
    // Reaches from 7 to 9 inches on a picture 6 inches wide. To fit, it is moved to 6 - 2 = 4 with
    // its size and height on the picture unchanged.
    FrameSettings frame = FrameOn({7, 1, 2, 2});
    // A scale of 0 makes the older field count, so 70 must come out.
    frame.scaleX = 0;
    frame.legacyScaleX = 70;
    ASSERT_TRUE(SaveFrameSet(gPreferenceFile, GetFrameSetType(gOriginalKind), "far", {frame}));
    FillFrameSetList(page);
    Choose(1);
    EXPECT_EQ(gFrameList.front().frameRect, (DoubleRect{4, 1, 2, 2}));
    EXPECT_EQ(gFrameList.front().unrotatedRect, gFrameList.front().frameRect);
    EXPECT_EQ(gFrameList.front().scaleX, 70);
}

}  // namespace
}  // namespace qm
