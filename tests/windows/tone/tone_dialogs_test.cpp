// The tools for the tones of a frame, driven as a person does it.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "dialogs/color_balance.h"
#include "dialogs/expert.h"
#include "dialogs/gradation.h"
#include "dialogs/histogram.h"
#include "dialogs/midkep.h"
#include "dialogs/name.h"
#include "dialogs/pipette.h"
#include "dialogs/pipettes.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/color_balance.h"
#include "engine/tone/fixed_pipettes.h"
#include "engine/tone/gradation_presets.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/tone/color_balance_dialog.h"
#include "windows/tone/expert_dialog.h"
#include "windows/tone/gradation_dialog.h"
#include "windows/tone/histogram_dialog.h"
#include "windows/tone/midkep_dialog.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

// Rises from black to white, one level for each pixel.
test::TestPicture MakeRamp() {
    // The level equals the column, so the colour shown at column 70 is what the tones make of
    // input level 70. `RedAt` relies on this.
    test::TestPicture picture(256, 64, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y)
        for (int32_t x = 0; x < picture.width; ++x)
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = static_cast<uint16_t>(x);
    return picture;
}

// Each test gets a fresh preview of the ramp. The selection of channels is global and some tests
// narrow it to one, so the constructor sets it back to all colours.
class ToneDialogs : public testing::Test {
 protected:
    ToneDialogs() : m_preview(MakeRamp()) { SelectChannels(kAllColorTones); }

    using Run = void (*)(HWND);
    // `act` works in the dialog and closes it.
    void In(Run run, std::function<void(HWND)> act) const {
        // The callback must be registered first, because `run` returns only once the dialog is
        // closed. Nothing here closes it, so an `act` that forgets to would leave the test
        // waiting.
        test::WhenModal(std::move(act));
        run(m_preview.Window());
    }
    int RedAt(int level) const { return GetRValue(m_preview.ColorAt({level, 30})); }

    test::PreviewWindow m_preview;
};
// Drops any result and passes just the owner, so that the dialog fits the `Run` pointer like the
// others.
void Gradation(HWND owner) { RunGradationDialog(owner); }

// The dialogs turn stored tones into fields and sliders. OK without an edit must not write rounded
// values back over the exact ones.
TEST_F(ToneDialogs, OpeningAndOkChangeNothing) {
    for (const Run run :
         {Gradation, RunHistogramDialog, RunGlobalColorDialog, RunExpertDialog, RunMidKepDialog}) {
        const auto tones = CurrentFrame().toneBlocks;
        In(run, [](HWND dialog) { test::ClickItem(dialog, IDOK); });
        EXPECT_EQ(CurrentFrame().toneBlocks, tones);
    }
}

// Each change is checked against a copy of the whole frame, so a side effect outside the tones
// would show as well.
TEST_F(ToneDialogs, CancelAndUndoBringEverythingBack) {
    struct Change {
        const char* name;
        Run run;
        int field;
        const char* text;
    };
    constexpr Change kChanges[] = {
        {"contrast", Gradation, dialogs::gradation::kContrast, "30"},
        {"curve point", Gradation, dialogs::gradation::kPoint50, "160"},
        {"shadow", RunHistogramDialog, dialogs::histogram::kLeftInput, "40"},
        {"midtones", RunHistogramDialog, dialogs::histogram::kMidtones, "12"},
        {"curve point of green", RunExpertDialog, dialogs::expert::kGreenPoint25, "80"}};
    for (const auto& [name, run, field, text] : kChanges) {
        SCOPED_TRACE(name);
        const FrameSettings before = CurrentFrame();
        In(run, [&](HWND dialog) {
            test::TypeInto(dialog, field, text);
            const FrameSettings changed = CurrentFrame();
            EXPECT_NE(changed, before);
            // Undo works as a switch: the first brings back the old frame and the second the
            // change. Cancel therefore starts from the changed frame and has something to take
            // back.
            for (int i = 0; i < 2; ++i) {
                SendCommand(dialog, kUndoCommand);
                EXPECT_EQ(CurrentFrame(), i == 0 ? before : changed);
            }
            test::ClickItem(dialog, IDCANCEL);
        });
        EXPECT_EQ(CurrentFrame(), before);
    }
}

TEST_F(ToneDialogs, InputLevelsStretchThePicture) {
    using namespace dialogs::histogram;
    In(RunHistogramDialog, [&](HWND dialog) {
        test::TypeInto(dialog, kLeftInput, "20");
        test::TypeInto(dialog, kRightInput, "220");
        test::ClickItem(dialog, IDOK);
    });
    // The 200 levels between 20 and 220 are spread over 255. Level 70 becomes 50 * 255 / 200 =
    // 63.75, while 10 falls below zero and 240 above 255, so both are clamped.
    for (const int level : {10, 20, 70, 120, 170, 220, 240}) {
        const double stretched = std::clamp((level - 20) * 255.0 / 200, 0.0, 255.0);
        EXPECT_NEAR(RedAt(level), stretched, 2) << level;
    }
}

// Points are freed in the gradation dialog, for all pictures.
TEST_F(ToneDialogs, InputLevelsLeaveCurvesAloneWhosePointsAreFree) {
    using namespace dialogs::histogram;
    // The locks are global and not part of the frame, so they are set back below, ahead of the
    // checks.
    WritableTonePointLocks()[3] = 0;
    CurrentFrame().toneBlocks[kRedTone].outputs[3] = 158;
    const auto curve = CurrentFrame().toneBlocks[kRedTone].outputs;
    In(RunHistogramDialog, [&](HWND dialog) {
        test::TypeInto(dialog, kLeftInput, "3");
        test::ClickItem(dialog, IDOK);
    });
    WritableTonePointLocks() = kAllTonePoints;
    // The new shadow point is taken over, but the curve with a freed point must not be reshaped by
    // it.
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].outputs, curve);
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].shadowPoint, 3);
}

// The two fields stand the other way round with inks.
TEST_F(ToneDialogs, HelpBelongsToTheFieldThatIsShown) {
    using namespace dialogs::histogram;
    // With inks the left field stands for the highlights, so its help has to change along with the
    // colour model.
    constexpr int kHighlightHelp = 29009, kShadowHelp = 29010;
    for (const bool hasInks : {false, true}) {
        WritableGeneralSettings().generalColourModelRGB = !hasInks;
        In(RunHistogramDialog, [&](HWND dialog) {
            EXPECT_EQ(GetTooltipText(kDialog, dialog, kLeftInput).text,
                      LoadString(hasInks ? kHighlightHelp : kShadowHelp));
            test::ClickItem(dialog, IDCANCEL);
        });
    }
}

// With several channels selected, the field shows the 240 of the first one. Typing 241 must move
// each channel by one, to 241, 251 and 231, and not set all of them to 241.
TEST_F(ToneDialogs, TypingPushesNoOtherChannel) {
    using namespace dialogs::histogram;
    constexpr int16_t kHighlights[] = {240, 250, 230};
    for (size_t i = 0; i < 3; ++i) CurrentFrame().toneBlocks[i + 1].highlightPoint = kHighlights[i];
    In(RunHistogramDialog, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kRightInput), "240");
        test::TypeInto(dialog, kRightInput, "241");
        test::ClickItem(dialog, IDOK);
    });
    for (size_t i = 0; i < 3; ++i)
        EXPECT_EQ(CurrentFrame().toneBlocks[i + 1].highlightPoint, kHighlights[i] + 1);
}

// Reset reaches the input levels of the selected channel alone. Red loses its shadow point of 30
// but keeps its bent curve, and blue, which isn't selected, keeps its 20.
TEST_F(ToneDialogs, ResetKeepsTheCurvesOfChannels) {
    using namespace dialogs::histogram;
    CurrentFrame().toneBlocks[kRedTone].outputs[3] = 150;
    CurrentFrame().toneBlocks[kRedTone].shadowPoint = 30;
    CurrentFrame().toneBlocks[kBlueTone].shadowPoint = 20;
    // The selection is a mask with one bit for each channel.
    SelectChannels(1 << kRedTone);
    In(RunHistogramDialog, [](HWND dialog) {
        test::ClickItem(dialog, kReset);
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].shadowPoint, 0);
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].outputs[3], 150);
    EXPECT_EQ(CurrentFrame().toneBlocks[kBlueTone].shadowPoint, 20);
}

// Typing alone must not move the output level yet, or half-typed numbers would be applied. The
// coupling happens when the timer fires, which the test triggers directly instead of waiting.
TEST_F(ToneDialogs, CompressionFollowsWhatWasTypedWhenThePersonIsDone) {
    using namespace dialogs::histogram;
    CurrentFrame().toneBlocks[kRedTone].minimumOutput = 20;
    SelectChannels(1 << kRedTone);
    In(RunHistogramDialog, [](HWND dialog) {
        test::TypeInto(dialog, kLeftCompression, "40");
        EXPECT_EQ(gMasterToneRecord.minimumOutput, 20);
        test::FireTimer(dialog, kCouplingTimer);
        EXPECT_EQ(GetItemText(dialog, kLeftOutput), "40");
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].minimumOutput, 40);
}

// By an eighth of the height.
void DragMiddlePointUp(HWND dialog, const std::vector<int>& heldKeys) {
    const HWND curves = GetDlgItem(dialog, dialogs::gradation::kCurves);
    RECT area;
    GetClientRect(curves, &area);
    POINT middle{area.right / 2, area.bottom / 2};
    ClientToScreen(curves, &middle);
    // Screen rows count downwards, so moving up means subtracting.
    const POINT up{middle.x, middle.y - area.bottom / 8};
    // Keys are asked for beside the button.
    const test::Input press{middle, heldKeys}, drag{up, heldKeys};
    // The scripted input holds the cursor at the start, moves it to the end and then lets go of
    // the keys there, so that the drag comes to an end.
    test::Script({press, press, press, press, drag, drag, drag, drag, {up, {}}});
    test::MoveCursor(middle);
    // The script and the cursor use screen coordinates, but the mouse messages need those of the
    // dialog's client area.
    POINT client = middle;
    ScreenToClient(dialog, &client);
    test::Press(dialog, client);
    test::Release(dialog, client);
}

TEST_F(ToneDialogs, UndoBringsBackTheCurveThatCtrlHasBent) {
    In(Gradation, [&](HWND dialog) {
        const auto tones = CurrentFrame().toneBlocks;
        DragMiddlePointUp(dialog, {VK_LBUTTON, VK_CONTROL});
        EXPECT_NE(CurrentFrame().toneBlocks, tones);
        // Bending the curve with Ctrl must leave the locks of the points as they were, both after
        // the drag and after the undo.
        EXPECT_EQ(gTonePointLocks, kAllTonePoints);
        SendCommand(dialog, kUndoCommand);
        EXPECT_EQ(CurrentFrame().toneBlocks, tones);
        EXPECT_EQ(gTonePointLocks, kAllTonePoints) << "all points can still be dragged";
        test::ClickItem(dialog, IDCANCEL);
    });
}

TEST_F(ToneDialogs, ACurvePointIsDragged) {
    In(Gradation, [&](HWND dialog) {
        DragMiddlePointUp(dialog, {VK_LBUTTON});
        // Green is checked in the frame and red on the preview, which shows that the drag moves
        // the channels together and reaches the picture.
        EXPECT_NEAR(CurrentFrame().toneBlocks[kGreenTone].outputs[3], 160, 4);
        EXPECT_NEAR(RedAt(128), 160, 5);
        test::ClickItem(dialog, IDOK);
    });
}

// Brightness lifts what a point takes down, so the point itself lies below black. The same happens
// to one channel when all are moved together.
TEST_F(ToneDialogs, PointsBelowBlackStayWhenThePictureIsOpenedAgain) {
    using namespace dialogs::gradation;
    // Red starts with this point at 10 instead of 64, so moving all channels together takes it
    // further down than the others.
    CurrentFrame().toneBlocks[kRedTone].outputs[2] = 10;
    // The same texts are expected right after typing and again in a second dialog, which has to
    // work them out from the stored tones.
    const auto expectPoints = [](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kPoint12), "10");
        EXPECT_EQ(GetItemText(dialog, kPoint25), "20");
    };
    In(Gradation, [&](HWND dialog) {
        // The order matters: with the brightness raised first, the points have to be stored lower
        // than the 10 and 20 that are typed and shown.
        test::TypeInto(dialog, kBrightness, "50");
        test::TypeInto(dialog, kPoint12, "10");
        test::TypeInto(dialog, kPoint25, "20");
        expectPoints(dialog);
        test::ClickItem(dialog, IDOK);
    });
    const auto tones = CurrentFrame().toneBlocks;
    // Validation must accept these low points and not pull them up to black, or the curve would
    // change when the picture is opened again.
    ValidateFrameList(gFrameList, gFrameSource, false);
    EXPECT_EQ(CurrentFrame().toneBlocks, tones);
    EXPECT_LT(RedAt(64), 40);
    In(Gradation, [&](HWND dialog) {
        expectPoints(dialog);
        test::ClickItem(dialog, IDOK);
    });
}

TEST_F(ToneDialogs, CurvesAreSavedAndFoundAgain) {
    using namespace dialogs::gradation;
    In(Gradation, [&](HWND dialog) {
        test::TypeInto(dialog, kContrast, "25");
        const int count = ComboGetCount(dialog, kPresets);
        // Choosing the entry at `count` brings up a second modal dialog that asks for the name, so
        // its callback has to be waiting before the choice is made.
        test::WhenModal([](HWND prompt) {
            SetItemText(prompt, dialogs::name::kName, "Strong");
            test::ClickItem(prompt, IDOK);
        });
        test::ChooseEntry(dialog, kPresets, count);
        // The new preset is listed at place 1 and the list is one longer. That is why curves that
        // match no preset are found at `count + 1` from here on.
        EXPECT_EQ(ComboGetCount(dialog, kPresets), count + 1);
        EXPECT_EQ(ComboGetItemText(dialog, kPresets, 1), "Strong");
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), 1);
        // Moves away from the preset first, so that getting 25 back proves the choice has loaded
        // it.
        test::TypeInto(dialog, kContrast, "0");
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), count + 1) << "no preset has these curves";
        test::ChooseEntry(dialog, kPresets, 1);
        EXPECT_EQ(GetItemText(dialog, kContrast), "25");
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kBlueTone].contrast, 25);
}

TEST_F(ToneDialogs, ColourBalanceIsShownAgainAsItWasSet) {
    using namespace dialogs::color_balance;
    In(RunGlobalColorDialog, [&](HWND dialog) {
        test::SlideTo(dialog, kRedSlider, 80);
        // The slider rests at 50, so 80 is 30 steps up and lifts the middle of red from 128 to
        // 158.
        EXPECT_NEAR(RedAt(128), 158, 3);
        test::ClickItem(dialog, IDOK);
    });
    const auto tones = CurrentFrame().toneBlocks;
    EXPECT_EQ(tones[kRedTone].outputs[3], 158);
    In(RunGlobalColorDialog, [&](HWND dialog) {
        EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 80);
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone], ToneChannelBlock{});
        // Reset has already cleared red in the frame, so Cancel must bring back the balance that
        // the first dialog stored.
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks, tones);
}

TEST_F(ToneDialogs, ArrowsOfTheColourBalanceStepWhileTheyArePressed) {
    using namespace dialogs::color_balance;
    In(RunGlobalColorDialog, [](HWND dialog) {
        const HWND arrow = GetDlgItem(dialog, kMoreRed);
        constexpr POINT kInside{5, 5};
        // Two answers with the button held and then one without: long enough for a held arrow to
        // be noticed, but too short for it to repeat.
        test::Script({{{}, {VK_LBUTTON}}, {{}, {VK_LBUTTON}}, {}});
        test::Press(arrow, kInside);
        EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 51);
        test::Release(arrow, kInside);
        // Clears the script so that the key press below isn't answered with leftover input. The
        // space bar must then step once more, from 51 to 52.
        test::Script({});
        EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 51) << "a quick click is one step";
        test::Key(arrow, VK_SPACE);
        EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 52);
        test::ClickItem(dialog, IDCANCEL);
    });
}

// The range is narrowed to the half tones before the reset, so finding all tones in the frame
// shows that reset widens the range too and that OK stores it.
TEST_F(ToneDialogs, ResetOfTheColourBalanceIsKeptWithTheFrame) {
    using namespace dialogs::color_balance;
    In(RunGlobalColorDialog, [](HWND dialog) {
        test::ClickItem(dialog, kHalfTonesButton);
        test::SlideTo(dialog, kRedSlider, 80);
        test::ClickItem(dialog, kReset);
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(GetBalancedRanges(CurrentFrame()), kAllTones);
}

// A balance set for one range must carry over when further ranges are added. At rest the three
// points are 192, 128 and 64, and a slider at 80 adds 30 to each point that takes part.
TEST_F(ToneDialogs, RangesThatAreAddedToTheColourBalanceJoinIt) {
    using namespace dialogs::color_balance;
    constexpr size_t kQuarterPoint = 4, kHalfPoint = 3, kThreeQuarterPoint = 2;
    const auto outputs = [](size_t point) {
        return CurrentFrame().toneBlocks[kRedTone].outputs[point];
    };
    for (const bool addsAll : {true, false}) {
        SCOPED_TRACE(addsAll);
        In(RunGlobalColorDialog, [&](HWND dialog) {
            test::ClickItem(dialog, kHalfTonesButton);
            test::SlideTo(dialog, kRedSlider, 80);
            ASSERT_EQ(outputs(kHalfPoint), 158);
            // So far only the half tones are balanced, so the quarter point is still at rest.
            ASSERT_EQ(outputs(kQuarterPoint), 192);
            // Shift adds a range to those already chosen. It is released right after the click,
            // because the later click on the three-quarter tones has to choose that range alone.
            if (!addsAll) test::KeysDown({VK_SHIFT});
            test::ClickItem(dialog, addsAll ? kAllTonesButton : kQuarterTonesButton);
            test::KeysDown({});
            EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 80);
            EXPECT_EQ(outputs(kHalfPoint), 158);
            EXPECT_EQ(outputs(kQuarterPoint), 222);
            // 64 + 30 = 94 when all tones were added. With Shift only the quarter tones joined, so
            // this point stays at 64.
            EXPECT_EQ(outputs(kThreeQuarterPoint), addsAll ? 94 : 64);

            // A range by itself shows its own balance.
            test::ClickItem(dialog, kThreeQuarterTonesButton);
            EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), addsAll ? 80 : 50);
            test::ClickItem(dialog, IDCANCEL);
        });
    }
}

// Values without a place on the picture don't outlast the session.
TEST_F(ToneDialogs, MidKepTakesOnlyWhatThePictureKeeps) {
    using namespace dialogs::midkep;
    const auto type = [&](HWND dialog) {
        // Types only into fields that are open for input, so the same steps serve with and without
        // a measuring point.
        for (const auto& [field, text] : {std::pair(kRedSource1, "200"), {kRedDestination1, "120"}})
            if (IsWindowEnabled(GetDlgItem(dialog, field))) test::TypeInto(dialog, field, text);
        test::ClickItem(dialog, IDOK);
    };
    // The repair must find nothing to correct. If it changed the frame, the dialog would have
    // accepted a value that gets lost later.
    const auto expectKept = [] {
        const FrameSettings before = CurrentFrame();
        RepairFrameValues(CurrentFrame());
        EXPECT_EQ(CurrentFrame(), before);
    };
    In(RunMidKepDialog, type);
    expectKept();
    // With a measuring point in the middle of the picture the pair has a place, so 200 and 120
    // must now be kept.
    CurrentFrame().measuringPoints[0] = {0.5, 0.5};
    In(RunMidKepDialog, type);
    expectKept();
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].greyBalance[0], (GreyBalancePair{200, 120}));
}

// With inks the fields show whole percents, which are coarser than the stored levels. Green's 37
// is about 85 percent of ink, and reading that back would give 38, so fields that weren't edited
// must not be written back.
TEST_F(ToneDialogs, NumbersOfOtherFieldsStayExactWithInks) {
    using namespace dialogs::expert;
    WritableGeneralSettings().generalColourModelRGB = 0;
    CurrentFrame().toneBlocks[kGreenTone].shadowPoint = 37;
    const ToneChannelBlock green = CurrentFrame().toneBlocks[kGreenTone];
    In(RunExpertDialog, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kRedName), "C:");
        EXPECT_EQ(GetItemText(dialog, kRedPoint0), "0") << "the lightest point";
        test::TypeInto(dialog, kRedPoint50, "40");
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kGreenTone], green);
    // 40 percent of ink leaves 60 percent of light: 255 * 60 / 100 = 153.
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].outputs[3], 153);
}

TEST_F(ToneDialogs, AltAndADigitFillARow) {
    using namespace dialogs::expert;
    constexpr int kRow[] = {kRedPoint50, kGreenPoint50, kBluePoint50, kGreyPoint50};
    In(RunExpertDialog, [&](HWND dialog) {
        // The command has no field of its own and works from the one with the focus, whose whole
        // row is then filled.
        FocusItemAndSelect(dialog, kRedPoint50);
        SendCommand(dialog, kFirstDigitCommand + 5);
        for (const int field : kRow) EXPECT_EQ(GetItemText(dialog, field), "5") << field;
        // One undo has to clear all four fields, so the row counts as a single change.
        SendCommand(dialog, kUndoCommand);
        for (const int field : kRow)
            EXPECT_EQ(GetItemText(dialog, field), "128") << "at once: " << field;
        test::ClickItem(dialog, IDCANCEL);
    });
}

TEST_F(ToneDialogs, FixedPipettesHaveAWindow) {
    using namespace dialogs::pipette;
    // Searches afresh on each call and gives null if no such window is open, so it can check
    // opening and closing alike.
    const auto window = [] {
        for (const HWND top : TopLevelWindows())
            if (GetDialogId(top) == dialogs::pipettes::kDialog) return top;
        return HWND();
    };
    OpenFixedPipetteDialog();
    // Without a pipette there is nothing to show, and the call must not leave an empty window.
    EXPECT_FALSE(window());
    // Column 100 of the ramp has level 100, which is what both fields show while the tones are
    // unchanged.
    AddFixedPipette(gFrameSource.preview, {100, 20});
    OpenFixedPipetteDialog();
    ASSERT_TRUE(window());
    // The fields are looked up through the parent of one of the inner windows. This handle is used
    // again below, so bringing the window up to date must keep the page and not build a new one.
    const HWND page = GetParent(ChildWindows(window())[1]);
    EXPECT_EQ(GetItemText(page, kBefore1), "100");
    EXPECT_EQ(GetItemText(page, kAfter1), "100");
    In(Gradation, [&](HWND dialog) {
        test::TypeInto(dialog, dialogs::gradation::kBrightness, "20");
        OpenFixedPipetteDialog();  // brings it up to date
        EXPECT_EQ(GetItemText(page, kReference1), "100") << "as it was when the tool was opened";
        EXPECT_EQ(GetItemText(page, kAfter1), "120");
        test::ClickItem(dialog, IDOK);
    });
    ClearFixedPipettes();
    // With the pipettes gone, the same call must close the window that is still open.
    OpenFixedPipetteDialog();
    EXPECT_FALSE(window());
}

}  // namespace
}  // namespace qm
