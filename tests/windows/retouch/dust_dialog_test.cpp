/*
 * Runs the dust and scratch dialog over a grey picture with a small dark speck and a striped
 * corner, and compares what the preview shows with the levels the picture was made of. The dialog
 * writes its values into the dust sets of the current frame while it is open, so tests check them
 * inside the run, and Cancel has to bring them back. Views and proposals need kReadPicture clicked
 * first. A derived fixture adds an infrared channel for the tests of that mode.
 */
#include "windows/retouch/dust_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "dialogs/dust.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "engine/retouch/dust/dust_sets.h"
#include "platform/controls.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/main_window/command_ids.h"

namespace qm {
using namespace dialogs::dust;
namespace {

// The exact middle of the 300 by 200 picture. Tests with a small preview rely on this, as the
// dialog first shows the middle.
constexpr POINT kSpeck{150, 100};

// Grey, with a dark speck, and rough in its last corner.
test::TestPicture MakePicture() {
    test::TestPicture picture(300, 200, 3, 8);
    std::ranges::fill(picture.samples, uint16_t{160});
    for (int32_t y = 120; y < 200; ++y) {
        for (int32_t x = 200; x < 300; ++x) {
            // Stripes four pixels wide: x from 200 to 203 gives 50 % 2 = 0 and level 130, x from
            // 204 to 207 gives 51 % 2 = 1 and level 190. Their mean is 160 like the rest, but each
            // pixel is 30 away from it, which tells the corner from the plain part.
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = x / 4 % 2 == 0 ? 130 : 190;
        }
    }
    // The speck is 3 by 3 pixels, 149 to 151 across and 99 to 101 down.
    for (int32_t y = kSpeck.y - 1; y <= kSpeck.y + 1; ++y) {
        for (int32_t x = kSpeck.x - 1; x <= kSpeck.x + 1; ++x) {
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = 20;
        }
    }
    return picture;
}

class DustDialogTest : public testing::Test {
 protected:
    // The picture is a parameter so that a derived fixture can bring its own. The mode is set
    // after the preview is built, and a derived constructor can still replace it.
    explicit DustDialogTest(const test::TestPicture& picture = MakePicture()) : preview(picture) {
        SetMainAccelerators(nullptr);
        CurrentFrame().dustMode = kVisibleDust;
    }
    void Run(const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 500, 700);  // beside the preview
            act(dialog);
            // A test may have clicked IDCANCEL itself, in which case the window is gone and there
            // is nothing left to confirm.
            if (IsWindow(dialog)) test::ClickItem(dialog, IDOK);
        });
        RunDustScratchDialog(preview.Window());
    }
    int ShownLevel(POINT point) const { return GetRValue(preview.ColorAt(point)); }
    // Refers to the live set of the frame. Whoever wants to compare with an earlier state has to
    // copy it, as the test of the proposals does.
    static const DustSettings& DustSetAt(size_t index) { return CurrentFrame().dustSets[index]; }

    const test::PreviewWindow preview;
};

TEST_F(DustDialogTest, ShowsWhatItFindsAndWhatItCorrects) {
    Run([&](HWND dialog) {
        // Suggested values and masks both need the picture that kReadPicture reads, so they are
        // disabled until then.
        for (const int control : {kSuggestValues, kMaskTool})
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, control)));
        test::ClickItem(dialog, kReadPicture);
        for (const int control : {kSuggestValues, kMaskTool})
            EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, control)));
        test::TypeInto(dialog, kDefectSize, "6");
        test::TypeInto(dialog, kDetection, "50");
        // The same speck in three views: corrected it takes the 160 around it, uncorrected it
        // keeps its 20, and marked it is covered by a mark brighter than the speck itself.
        test::ClickItem(dialog, kCorrectedView);
        EXPECT_NEAR(ShownLevel(kSpeck), 160, 2);
        test::ClickItem(dialog, kUncorrectedView);
        EXPECT_NEAR(ShownLevel(kSpeck), 20, 2);
        test::ClickItem(dialog, kMarkedView);
        EXPECT_GT(ShownLevel(kSpeck), 90);
        test::ClickItem(dialog, kSuggestValues);
        // The typed 50 has to give way to a proposal drawn from the picture.
        EXPECT_NE(DustSetAt(0).detection, 50);
    });
    // The preview is back.
    EXPECT_NEAR(ShownLevel({20, 20}), 160, 2);
}

TEST_F(DustDialogTest, ProposesTheSameValuesWhereverOneLooks) {
    // Smaller than the picture, so that the dialog shows only a part of it and the navigator has
    // something to move.
    MoveWindow(PreviewItem(), 10, 10, 100, 80);
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        test::ClickItem(dialog, kSuggestValues);
        const DustSettings proposed = DustSetAt(0);
        // The view of 100 by 80 begins at (100, 60) around the middle, so this point is pixel
        // (198, 138), just left of the stripes that begin at 200. With the view in the last corner
        // it is pixel (298, 198), where 298 / 4 % 2 = 0 gives 130.
        EXPECT_NEAR(ShownLevel({98, 78}), 160, 2);
        const HWND small = GetDlgItem(dialog, kNavigator);
        RECT area;
        GetClientRect(small, &area);
        // The picture may leave margins in the navigator, so the corner is taken from the fitted
        // rectangle, three pixels inside it.
        const RECT picture = FitPictureInRect({300, 200}, area);
        const POINT corner{picture.right - 3, picture.bottom - 3};
        POINT cursor = corner;
        ClientToScreen(small, &cursor);
        // The script feeds the loop that follows the mouse during the press: the button is down at
        // first, then up, which ends the loop. It takes screen coordinates, whereas Press takes
        // those of the window.
        test::Script({{cursor, {VK_LBUTTON}}, {cursor}});
        test::Press(small, corner);
        EXPECT_GT(std::abs(ShownLevel({98, 78}) - 160), 20) << "the rough corner";
        test::ClickItem(dialog, kSuggestValues);
        // The view now lies on the stripes, yet the proposal has to come from the whole picture
        // and thus stay the same.
        EXPECT_EQ(DustSetAt(0), proposed);
    });
}

TEST_F(DustDialogTest, SaysWhatItsMarksMeanOnDarkDesktopsToo) {
    test::UseDarkDesktop(true);
    Run([&](HWND dialog) {
        const HWND legend = GetDlgItem(dialog, kLegend);
        RECT area;
        GetClientRect(legend, &area);
        int brightest = 0;
        // Looks along one row, a quarter of the way down, for the brightest green value. Dark text
        // on the dark ground would leave it below the limit.
        for (int x = area.bottom / 2; x < area.right; ++x)
            brightest =
                std::max<int>(brightest, GetGValue(test::PixelOf(legend, {x, area.bottom / 4})));
        EXPECT_GT(brightest, 150);
    });
    // The setting outlasts the dialog, so it is taken back for the tests that follow.
    test::UseDarkDesktop(false);
}

// Window managers let people do that while a dialog is open.
TEST_F(DustDialogTest, FollowsTheSizeOfTheMainWindow) {
    MoveWindow(PreviewItem(), 10, 10, 100, 80);
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        EXPECT_NEAR(ShownLevel({50, 40}), 20, 2);  // the middle of the picture
        MoveWindow(PreviewItem(), 10, 10, 300, 200);
        test::ClickItem(dialog, kUncorrectedView);
        // At full size the whole picture fits, so the point that showed the speck is now pixel
        // (50, 40), plain grey, and the speck appears at its own coordinates.
        EXPECT_NEAR(ShownLevel({50, 40}), 160, 2);
        EXPECT_NEAR(ShownLevel(kSpeck), 20, 2);
    });
}

TEST_F(DustDialogTest, PromisesNoCorrectionThatUnprocessedImagesDontGet) {
    CurrentFrame().bitsPerChannel = 16;
    CurrentFrame().hdrOutput = 1;
    // The same values with which the speck is corrected in other pictures, so a speck that stays
    // at 20 is due to the kind of output and not to a detection that missed it.
    CurrentFrame().dustSets[0].defectSize = 6;
    CurrentFrame().dustSets[0].detection = 50;
    // Bends the tone curves so that plain grey would no longer show as 160 if the preview applied
    // them.
    for (ToneChannelBlock& block : CurrentFrame().toneBlocks) block.outputs[3] = 200;
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        test::ClickItem(dialog, kCorrectedView);
        EXPECT_NEAR(ShownLevel(kSpeck), 20, 2);
        EXPECT_NEAR(ShownLevel({20, 20}), 160, 2) << "without its tones";
    });
}

TEST_F(DustDialogTest, KeepsTheValuesOfEachSet) {
    Run([&](HWND dialog) {
        test::TypeInto(dialog, kDetection, "11");
        for (const char* value : {"22", "33", "44"}) {
            test::ClickItem(dialog, kAddSet);
            test::TypeInto(dialog, kDetection, value);
        }
        // Four sets are the most there can be.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kAddSet)));
        // The buttons move the current set, not the selection. From 11, 22, 33, 44 this makes 11,
        // 22, 44, 33; deleting leaves 11, 22, 33 with 33 current. Two more moves give 33, 11, 22,
        // and the reset turns 33 into the default of 25.
        test::ClickItem(dialog, kMoveLeft);
        test::ClickItem(dialog, kDeleteSet);  // the one with 44
        EXPECT_EQ(GetItemText(dialog, kDetection), "33");
        test::ClickItem(dialog, kMoveLeft);
        test::ClickItem(dialog, kMoveLeft);
        test::ClickItem(dialog, kResetSet);
    });
    ASSERT_EQ(CurrentFrame().dustSetCount, 3);
    EXPECT_EQ(DustSetAt(0).detection, 25);
    EXPECT_EQ(DustSetAt(1).detection, 11);
    EXPECT_EQ(DustSetAt(2).detection, 22);
}

// At least one way of removal that is on display has to stay on. Switching off the last one
// switches on the other, and without the expert values general removal is the only choice, so a
// click can't switch it off.
TEST_F(DustDialogTest, AlwaysRemovesInOneWay) {
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kGeneralRemoval);
        EXPECT_TRUE(DustSetAt(0).generalRemoval);
        test::ClickItem(dialog, kExpert);
        test::ClickItem(dialog, kGeneralRemoval);
        EXPECT_FALSE(DustSetAt(0).generalRemoval);
        EXPECT_TRUE(DustSetAt(0).scratchRemoval);
        test::ClickItem(dialog, kExpert);  // hides the scratches
        EXPECT_TRUE(DustSetAt(0).generalRemoval);
        test::ClickItem(dialog, kExpert);
        test::ClickItem(dialog, kGeneralRemoval);
        // A length of 0 is out of range and becomes 5, the value the set gets instead.
        test::TypeInto(dialog, kScratchLength, "0");
        EXPECT_EQ(DustSetAt(0).scratchLength, 5);
        test::ClickItem(dialog, kScratchRemoval);
        EXPECT_TRUE(DustSetAt(0).generalRemoval);
        // Both ways are on when the scratches are hidden next. General removal must then refuse to
        // go off, although scratch removal was on as well.
        test::ClickItem(dialog, kScratchRemoval);  // both
        test::ClickItem(dialog, kExpert);
        test::ClickItem(dialog, kGeneralRemoval);
        EXPECT_TRUE(DustSetAt(0).generalRemoval) << "hidden scratches aren't removed";
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(dialog, kInfraredRemoval)));
    });
}

// A press on the preview draws on the mask of the level, and Undo brings its shape back.
TEST_F(DustDialogTest, DrawsOnTheMaskOfASet) {
    const SelectionMask mask{Region(RECT{10, 10, 60, 60}), {0, 0, 300, 200}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 128, "Sky", mask));
    // A set knows its mask by name alone, so the name must match that of the record.
    StoreText(CurrentFrame().dustSets[0].maskName, "Sky");
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        std::vector<test::Input> script;
        // The button is held at four corners in turn, and the entry without a button after the
        // loop ends the drawing. The outline encloses 100 to 160 across and 100 to 150 down.
        for (POINT point : {POINT{100, 100}, {160, 100}, {160, 150}, {100, 150}}) {
            ClientToScreen(PreviewItem(), &point);
            for (int i = 0; i < 8; ++i) script.push_back({point, {VK_LBUTTON}});
        }
        script.push_back({script.back().cursor});
        test::Script(script);
        test::Press(PreviewItem(), {100, 100});
        const Region drawn = ReadMaskRegion(kMaskType, "Sky")->region;
        // The first point lies in the old square, the second in the new outline: drawing adds to
        // the mask instead of replacing it.
        EXPECT_TRUE(drawn.Contains(20, 20));
        EXPECT_TRUE(drawn.Contains(130, 120));
        SendCommand(dialog, kUndoCommand);
        EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky"), mask);
        // A second Undo takes back the first, so the drawn shape returns.
        SendCommand(dialog, kUndoCommand);
        EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky")->region, drawn);
    });
}

TEST_F(DustDialogTest, KeepsAMaskThatIsGone) {
    // No record of this name is written here. The dialog still has to list the name and leave it
    // in the frame instead of dropping it on OK.
    StoreText(CurrentFrame().dustSets[0].maskName, "Sky");
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        EXPECT_EQ(GetItemText(dialog, kMasks), "Sky");
        EXPECT_EQ(ComboGetCount(dialog, kMasks), 7);  // it stands there once
    });
    EXPECT_EQ(LoadText(DustSetAt(0).maskName), "Sky");
}

TEST_F(DustDialogTest, CancelBringsFrameAndMasksBack) {
    const SelectionMask mask{Region(RECT{10, 10, 60, 60}), {0, 0, 300, 200}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 128, "Sky", mask));
    StoreText(CurrentFrame().dustSets[0].maskName, "Sky");
    const FrameSettings before = CurrentFrame();
    // Kept outside the frame, so comparing frames alone wouldn't reveal a Cancel that forgets it.
    WritableGeneralSettings().internalDSCExpertModeOn = 1;
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        test::ClickItem(dialog, kAddSet);
        test::TypeInto(dialog, kDetection, "90");
        // Changes the stored record directly. Cancel has to restore three things in all: the frame
        // with its sets, this mask and the expert setting.
        InvertNamedMask(kMaskType, "Sky");
        test::ClickItem(dialog, kExpert);
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(CurrentFrame(), before);
    EXPECT_TRUE(gGeneralSettings.internalDSCExpertModeOn) << "scratches would stay in all pictures";
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky"), mask);
}

TEST_F(DustDialogTest, HidingTheExpertValuesIsAStepOfUndo) {
    WritableGeneralSettings().internalDSCExpertModeOn = 1;
    Run([&](HWND dialog) {
        const auto isShown = [&] { return IsWindowVisible(GetDlgItem(dialog, kScratchRemoval)); };
        test::TypeInto(dialog, kDetection, "90");
        test::ClickItem(dialog, kExpert);
        EXPECT_FALSE(isShown());
        SendCommand(dialog, kUndoCommand);
        EXPECT_TRUE(isShown());
        // One Undo takes back just the last step, the hiding; the value typed before it stays.
        EXPECT_EQ(DustSetAt(0).detection, 90);
    });
}

// A scan whose infrared channel is dark at the speck only.
test::TestPicture MakeScan() {
    test::TestPicture scan = MakePicture();
    // The factor of type size_t makes the whole product a size_t, so it can't overflow a 32-bit
    // integer.
    scan.infrared.assign(size_t{1} * scan.width * scan.height, 60000);
    for (int32_t y = kSpeck.y - 1; y <= kSpeck.y + 1; ++y) {
        for (int32_t x = kSpeck.x - 1; x <= kSpeck.x + 1; ++x) {
            // Samples lie row by row: the middle of the speck is at 100 * 300 + 150 = 30150.
            scan.infrared[size_t{1} * y * scan.width + x] = 900;
        }
    }
    return scan;
}

class ScanDustDialogTest : public DustDialogTest {
 protected:
    // Runs after the base constructor, which has set kVisibleDust, so the infrared mode is the one
    // that holds.
    ScanDustDialogTest() : DustDialogTest(MakeScan()) { CurrentFrame().dustMode = kInfraredDust; }
};

TEST_F(ScanDustDialogTest, ShowsTheInfraredChannelWhileShiftAndCtrlAreDown) {
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kReadPicture);
        test::ClickItem(dialog, kUncorrectedView);
        // The dialog looks at keys and cursor when kCursorTimer fires. Both are therefore set
        // first, and the timer message is then sent by hand.
        const auto hold = [&](const std::vector<int>& keys, POINT place) {
            ClientToScreen(PreviewItem(), &place);
            test::MoveCursor(place);
            test::KeysDown(keys);
            SendMessage(dialog, WM_TIMER, kCursorTimer);
        };
        hold({VK_SHIFT, VK_CONTROL}, {20, 20});
        EXPECT_GT(ShownLevel({20, 20}), 200);
        EXPECT_LT(ShownLevel(kSpeck), 100);
        // Choosing a view while the keys are down must not replace the infrared picture; the
        // choice shows once they are up.
        test::ClickItem(dialog, kUncorrectedView);
        EXPECT_GT(ShownLevel({20, 20}), 200) << "until the keys are up";
        hold({}, {20, 20});
        EXPECT_NEAR(ShownLevel({20, 20}), 160, 2);
        // This place is left of the preview, where the keys have no effect.
        hold({VK_SHIFT, VK_CONTROL}, {-50, 20});
        EXPECT_NEAR(ShownLevel({20, 20}), 160, 2) << "the mouse is elsewhere";
        // Lets go of the keys and gives the dialog one more tick before Run clicks OK.
        hold({}, {20, 20});
    });
}

}  // namespace
}  // namespace qm
