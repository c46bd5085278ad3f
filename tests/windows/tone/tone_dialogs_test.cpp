// The tools for the tones of a frame, driven as a person does it.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/fixed_pipettes.h"
#include "engine/tone/gradation_presets.h"
#include "platform/controls.h"
#include "platform/resources.h"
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
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

// Rises from black to white, one level for each pixel.
test::TestPicture MakeRamp() {
    test::TestPicture picture(256, 64, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y)
        for (int32_t x = 0; x < picture.width; ++x)
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = static_cast<uint16_t>(x);
    return picture;
}

class ToneDialogs : public testing::Test {
 protected:
    ToneDialogs() : m_preview(MakeRamp()) { SelectChannels(14); }

    using Run = void (*)(HWND);
    // `act` works in the dialog and closes it.
    void In(Run run, std::function<void(HWND)> act) const {
        test::WhenModal(std::move(act));
        run(m_preview.Window());
    }
    static void Enter(HWND dialog, int field, const char* text) {
        FocusItemAndSelect(dialog, field);
        test::Type(GetDlgItem(dialog, field), text);
    }
    static void Press(HWND dialog, int button) { test::Click(GetDlgItem(dialog, button)); }
    int RedAt(int level) const { return GetRValue(m_preview.ColorAt({level, 30})); }

    test::PreviewWindow m_preview;
};
void Gradation(HWND owner) { RunGradationDialog(owner); }

TEST_F(ToneDialogs, OpeningAndOkChangeNothing) {
    for (const Run run :
         {Gradation, RunHistogramDialog, RunGlobalColorDialog, RunExpertDialog, RunMidKepDialog}) {
        const auto tones = CurrentFrame().toneBlocks;
        In(run, [](HWND dialog) { Press(dialog, IDOK); });
        EXPECT_EQ(CurrentFrame().toneBlocks, tones);
    }
}

TEST_F(ToneDialogs, CancelAndUndoBringEverythingBack) {
    struct Change {
        Run run;
        int field;
        const char* text;
    };
    constexpr Change kChanges[] = {{Gradation, 1036, "30"},
                                   {Gradation, 1044, "160"},
                                   {RunHistogramDialog, 1118, "40"},
                                   {RunHistogramDialog, 1127, "12"},
                                   {RunExpertDialog, 1051, "80"}};
    for (const auto& [run, field, text] : kChanges) {
        const FrameSettings before = CurrentFrame();
        In(run, [&](HWND dialog) {
            Enter(dialog, field, text);
            const FrameSettings changed = CurrentFrame();
            EXPECT_NE(changed, before) << field;
            for (int i = 0; i < 2; ++i) {
                SendMessage(dialog, WM_COMMAND, kUndoCommand);
                EXPECT_EQ(CurrentFrame(), i == 0 ? before : changed) << field;
            }
            Press(dialog, IDCANCEL);
        });
        EXPECT_EQ(CurrentFrame(), before) << field;
    }
}

TEST_F(ToneDialogs, InputLevelsStretchThePicture) {
    In(RunHistogramDialog, [&](HWND dialog) {
        Enter(dialog, 1118, "20");
        Enter(dialog, 1119, "220");
        Press(dialog, IDOK);
    });
    for (const int level : {10, 20, 70, 120, 170, 220, 240}) {
        const double stretched = std::clamp((level - 20) * 255.0 / 200, 0.0, 255.0);
        EXPECT_NEAR(RedAt(level), stretched, 2) << level;
    }
}

// The two fields stand the other way round with inks.
TEST_F(ToneDialogs, HelpBelongsToTheFieldThatIsShown) {
    constexpr int kHighlightHelp = 29009, kShadowHelp = 29010;
    for (const bool hasInks : {false, true}) {
        WritableGeneralSettings().generalColourModelRGB = !hasInks;
        In(RunHistogramDialog, [&](HWND dialog) {
            EXPECT_EQ(GetTooltipText(232, dialog, 1118).text,
                      LoadString(hasInks ? kHighlightHelp : kShadowHelp));
            Press(dialog, IDCANCEL);
        });
    }
}

TEST_F(ToneDialogs, TypingPushesNoOtherChannel) {
    constexpr int16_t kHighlights[] = {240, 250, 230};
    for (size_t i = 0; i < 3; ++i) CurrentFrame().toneBlocks[i + 1].highlightPoint = kHighlights[i];
    In(RunHistogramDialog, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, 1119), "240");
        Enter(dialog, 1119, "241");
        Press(dialog, IDOK);
    });
    for (size_t i = 0; i < 3; ++i)
        EXPECT_EQ(CurrentFrame().toneBlocks[i + 1].highlightPoint, kHighlights[i] + 1);
}

TEST_F(ToneDialogs, ResetKeepsTheCurvesOfChannels) {
    CurrentFrame().toneBlocks[kRedTone].outputs[3] = 150;
    CurrentFrame().toneBlocks[kRedTone].shadowPoint = 30;
    CurrentFrame().toneBlocks[kBlueTone].shadowPoint = 20;
    SelectChannels(2);  // red
    In(RunHistogramDialog, [](HWND dialog) {
        Press(dialog, 3);
        Press(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].shadowPoint, 0);
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].outputs[3], 150);
    EXPECT_EQ(CurrentFrame().toneBlocks[kBlueTone].shadowPoint, 20);
}

TEST_F(ToneDialogs, CompressionFollowsWhatWasTypedWhenThePersonIsDone) {
    CurrentFrame().toneBlocks[kRedTone].minimumOutput = 20;
    SelectChannels(2);
    In(RunHistogramDialog, [](HWND dialog) {
        Enter(dialog, 1122, "40");
        EXPECT_EQ(gMasterToneRecord.minimumOutput, 20);
        test::FireTimer(dialog, kCouplingTimer);
        EXPECT_EQ(GetItemText(dialog, 1120), "40");
        Press(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].minimumOutput, 40);
}

// By an eighth of the height.
void DragMiddlePointUp(HWND dialog, const std::vector<int>& heldKeys) {
    const HWND curves = GetDlgItem(dialog, 1107);
    RECT area;
    GetClientRect(curves, &area);
    POINT middle{area.right / 2, area.bottom / 2};
    ClientToScreen(curves, &middle);
    const POINT up{middle.x, middle.y - area.bottom / 8};
    // Keys are asked for beside the button.
    const test::Input press{middle, heldKeys}, drag{up, heldKeys};
    test::Script({press, press, press, press, drag, drag, drag, drag, {up, {}}});
    test::MoveCursor(middle);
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
        EXPECT_EQ(gTonePointLocks, kAllTonePoints);
        SendMessage(dialog, WM_COMMAND, kUndoCommand);
        EXPECT_EQ(CurrentFrame().toneBlocks, tones);
        EXPECT_EQ(gTonePointLocks, kAllTonePoints) << "all points can still be dragged";
        Press(dialog, IDCANCEL);
    });
}

TEST_F(ToneDialogs, ACurvePointIsDragged) {
    In(Gradation, [&](HWND dialog) {
        DragMiddlePointUp(dialog, {VK_LBUTTON});
        EXPECT_NEAR(CurrentFrame().toneBlocks[kGreenTone].outputs[3], 160, 4);
        EXPECT_NEAR(RedAt(128), 160, 5);
        Press(dialog, IDOK);
    });
}

// Brightness lifts what a point takes down, so the point itself lies below black. The same happens
// to one channel when all are moved together.
TEST_F(ToneDialogs, PointsBelowBlackStayWhenThePictureIsOpenedAgain) {
    constexpr int kBrightness = 1037, kSecondPoint = 1042, kThirdPoint = 1043;
    CurrentFrame().toneBlocks[kRedTone].outputs[2] = 10;
    const auto expectPoints = [](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kSecondPoint), "10");
        EXPECT_EQ(GetItemText(dialog, kThirdPoint), "20");
    };
    In(Gradation, [&](HWND dialog) {
        Enter(dialog, kBrightness, "50");
        Enter(dialog, kSecondPoint, "10");
        Enter(dialog, kThirdPoint, "20");
        expectPoints(dialog);
        Press(dialog, IDOK);
    });
    const auto tones = CurrentFrame().toneBlocks;
    ValidateFrameList(gFrameList, gFrameSource, false);
    EXPECT_EQ(CurrentFrame().toneBlocks, tones);
    EXPECT_LT(RedAt(64), 40);
    In(Gradation, [&](HWND dialog) {
        expectPoints(dialog);
        Press(dialog, IDOK);
    });
}

TEST_F(ToneDialogs, CurvesAreSavedAndFoundAgain) {
    constexpr int kPresets = 1030, kContrast = 1036;
    const auto choose = [](HWND dialog, int entry) {
        ComboSelect(dialog, kPresets, entry);
        SendMessage(dialog, WM_COMMAND, kPresets | CBN_SELCHANGE << 16,
                    GetDlgItem(dialog, kPresets).Param());
    };
    In(Gradation, [&](HWND dialog) {
        Enter(dialog, kContrast, "25");
        const int count = ComboGetCount(dialog, kPresets);
        test::WhenModal([](HWND prompt) {
            SetItemText(prompt, 1108, "Strong");
            Press(prompt, IDOK);
        });
        choose(dialog, count);
        EXPECT_EQ(ComboGetCount(dialog, kPresets), count + 1);
        EXPECT_EQ(ComboGetItemText(dialog, kPresets, 1), "Strong");
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), 1);
        Enter(dialog, kContrast, "0");
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), count + 1) << "no preset has these curves";
        choose(dialog, 1);
        EXPECT_EQ(GetItemText(dialog, kContrast), "25");
        Press(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kBlueTone].contrast, 25);
}

TEST_F(ToneDialogs, ColourBalanceIsShownAgainAsItWasSet) {
    constexpr int kRedSlider = 1169;
    const auto slide = [](HWND dialog, int position) {
        SetTrackbarPos(dialog, kRedSlider, position);
        for (const int code : {TB_THUMBPOSITION, TB_ENDTRACK})
            SendMessage(dialog, WM_HSCROLL, static_cast<uintptr_t>(code),
                        GetDlgItem(dialog, kRedSlider).Param());
    };
    In(RunGlobalColorDialog, [&](HWND dialog) {
        slide(dialog, 80);
        EXPECT_NEAR(RedAt(128), 158, 3);
        Press(dialog, IDOK);
    });
    const auto tones = CurrentFrame().toneBlocks;
    EXPECT_EQ(tones[kRedTone].outputs[3], 158);
    In(RunGlobalColorDialog, [&](HWND dialog) {
        EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 80);
        Press(dialog, 3);
        EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone], ToneChannelBlock{});
        Press(dialog, IDCANCEL);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks, tones);
}

TEST_F(ToneDialogs, RangesThatAreAddedToTheColourBalanceJoinIt) {
    constexpr int kRedSlider = 1169, kQuarterTones = 1077, kHalfTones = 1078,
                  kThreeQuarterTones = 1079, kAllRanges = 1087;
    constexpr size_t kQuarterPoint = 4, kHalfPoint = 3, kThreeQuarterPoint = 2;
    const auto outputs = [](size_t point) {
        return CurrentFrame().toneBlocks[kRedTone].outputs[point];
    };
    for (const bool addsAll : {true, false}) {
        SCOPED_TRACE(addsAll);
        In(RunGlobalColorDialog, [&](HWND dialog) {
            Press(dialog, kHalfTones);
            SetTrackbarPos(dialog, kRedSlider, 80);
            for (const int code : {TB_THUMBPOSITION, TB_ENDTRACK})
                SendMessage(dialog, WM_HSCROLL, static_cast<uintptr_t>(code),
                            GetDlgItem(dialog, kRedSlider).Param());
            ASSERT_EQ(outputs(kHalfPoint), 158);
            ASSERT_EQ(outputs(kQuarterPoint), 192);
            if (!addsAll) test::KeysDown({VK_SHIFT});
            Press(dialog, addsAll ? kAllRanges : kQuarterTones);
            test::KeysDown({});
            EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 80);
            EXPECT_EQ(outputs(kHalfPoint), 158);
            EXPECT_EQ(outputs(kQuarterPoint), 222);
            EXPECT_EQ(outputs(kThreeQuarterPoint), addsAll ? 94 : 64);

            // A range by itself shows its own balance.
            Press(dialog, kThreeQuarterTones);
            EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), addsAll ? 80 : 50);
            Press(dialog, IDCANCEL);
        });
    }
}

// Values without a place on the picture don't outlast the session.
TEST_F(ToneDialogs, MidKepTakesOnlyWhatThePictureKeeps) {
    constexpr int kRedSource = 1102, kRedDestination = 1106;
    const auto type = [&](HWND dialog) {
        for (const auto& [field, text] : {std::pair(kRedSource, "200"), {kRedDestination, "120"}})
            if (IsWindowEnabled(GetDlgItem(dialog, field))) Enter(dialog, field, text);
        Press(dialog, IDOK);
    };
    const auto expectKept = [] {
        const FrameSettings before = CurrentFrame();
        RepairFrameValues(CurrentFrame());
        EXPECT_EQ(CurrentFrame(), before);
    };
    In(RunMidKepDialog, type);
    expectKept();
    CurrentFrame().measuringPoints[0] = {0.5, 0.5};
    In(RunMidKepDialog, type);
    expectKept();
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].greyBalance[0], (GreyBalancePair{200, 120}));
}

TEST_F(ToneDialogs, NumbersOfOtherFieldsStayExactWithInks) {
    WritableGeneralSettings().generalColourModelRGB = 0;
    CurrentFrame().toneBlocks[kGreenTone].shadowPoint = 37;
    const ToneChannelBlock green = CurrentFrame().toneBlocks[kGreenTone];
    In(RunExpertDialog, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, 1094), "C:");
        EXPECT_EQ(GetItemText(dialog, 1056), "0") << "the lightest point";
        Enter(dialog, 1059, "40");
        Press(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kGreenTone], green);
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].outputs[3], 153);
}

TEST_F(ToneDialogs, AltAndADigitFillARow) {
    In(RunExpertDialog, [&](HWND dialog) {
        FocusItemAndSelect(dialog, 1059);
        SendMessage(dialog, WM_COMMAND, kFirstDigitCommand + 5);
        for (const int field : {1059, 1052, 1045, 1038})
            EXPECT_EQ(GetItemText(dialog, field), "5") << field;
        SendMessage(dialog, WM_COMMAND, kUndoCommand);
        for (const int field : {1059, 1052, 1045, 1038})
            EXPECT_EQ(GetItemText(dialog, field), "128") << "at once: " << field;
        Press(dialog, IDCANCEL);
    });
}

TEST_F(ToneDialogs, FixedPipettesHaveAWindow) {
    const auto window = [] {
        for (const HWND top : TopLevelWindows())
            if (GetDialogId(top) == 1556) return top;
        return HWND();
    };
    OpenFixedPipetteDialog();
    EXPECT_FALSE(window());
    AddFixedPipette(gFrameSource.preview, {100, 20});
    OpenFixedPipetteDialog();
    ASSERT_TRUE(window());
    const HWND page = GetParent(ChildWindows(window())[1]);
    EXPECT_EQ(GetItemText(page, 1444), "100");
    EXPECT_EQ(GetItemText(page, 1452), "100");
    In(Gradation, [&](HWND dialog) {
        Enter(dialog, 1037, "20");  // brightness
        OpenFixedPipetteDialog();   // brings it up to date
        EXPECT_EQ(GetItemText(page, 1448), "100") << "as it was when the tool was opened";
        EXPECT_EQ(GetItemText(page, 1452), "120");
        Press(dialog, IDOK);
    });
    ClearFixedPipettes();
    OpenFixedPipetteDialog();
    EXPECT_FALSE(window());
}

}  // namespace
}  // namespace qm
