// The rules of Undo, Cancel and Escape, in the real main window.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "dialogs/color_balance.h"
#include "dialogs/gradation.h"
#include "dialogs/picture_standard_plain_page.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/selection_masks.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/preview/preview.h"
#include "engine/selective/selective_color_layers.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/tone/fixed_pipettes.h"
#include "main_session.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test_waiting.h"
#include "windows/frames/mask_tools.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/palette/palette_menu.h"
#include "windows/raw/picture_settings.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

// Virtual key codes for Drag(); 0 stands for no key. A posted key is sent as a message once,
// before the button goes down, while a held one is part of the scripted key states during the
// drag.
struct Keys {
    int posted = 0;  // pressed on the way
    int held = 0;
};

// The helpers are static, so the session callbacks can call them without capturing the test. They
// work on the global state of the running session, such as CurrentFrame() and gFrameList.
class UndoTest : public MainWindowTest {
 protected:
    static void Undo() { RunCommand(kUndoCommand); }
    // Returns a reference, so that a test can also set the value; such a write takes no snapshot
    // and is no step for Undo.
    static int16_t& Contrast(ToneBlockIndex channel = kRedTone) {
        return CurrentFrame().toneBlocks[channel].contrast;
    }
    // A change that can be undone, on all frames' common ground.
    static void Sharpen(int16_t intensity) {
        // The snapshot has to come before the change. Taken afterwards it would already hold the
        // new value, and Undo would bring back nothing.
        SaveFrameSnapshot();
        CurrentFrame().usmIntensity = intensity;
        TheSessionView().FrameChanged();
    }
    // Of the whole preview, 0 to 1.
    static POINT At(double x, double y) {
        RECT area;
        GetClientRect(PreviewItem(), &area);
        return {static_cast<int32_t>(area.right * x), static_cast<int32_t>(area.bottom * y)};
    }
    // Both points are in client coordinates of the window. Equal points make a click.
    static void Drag(HWND window, POINT from, POINT to, Keys keys = {}) {
        POINT start = from, end = to;
        ClientToScreen(window, &start);
        ClientToScreen(window, &end);
        // The script has to be ready before the button goes down, since code that follows the
        // mouse itself may ask for its state during the press. It stays at the start for twelve
        // entries, then at the end for twelve, and then lets the button go.
        std::vector<test::Input> script(12, {start, {VK_LBUTTON, keys.held}});
        script.insert(script.end(), 12, {end, {VK_LBUTTON, keys.held}});
        script.push_back({end, {keys.held}});
        test::MoveCursor(start);
        test::Move(window, from);
        test::Script(script);
        if (keys.posted != 0) test::PostKey(keys.posted);
        test::Press(window, from);
        test::Script({{end}});
        test::Release(window, to);
        test::Pump();
        // An empty script keeps the rest of this drag away from what the test does next.
        test::Script({});
    }
    // Slides from one place to another, 0 to 1, and gives up on the way.
    static void SlideAndGiveUp(HWND slider, double from, double to,
                               const std::function<void()>& on) {
        RECT area;
        GetClientRect(slider, &area);
        const auto at = [&area](double part) {
            return POINT{static_cast<int32_t>(area.right * part), area.bottom / 2};
        };
        test::Press(slider, at(from));
        test::Move(slider, at(to));
        // The check of the caller runs while the slider is still held at the new place. It proves
        // that the slide had an effect which Escape can then take back.
        on();
        test::Key(slider, VK_ESCAPE);
        // The button is still down after Escape. Neither a timer of the slider nor the move and
        // the release that follow may change the value again, which the callers check afterwards.
        test::FireOwnTimers(slider);
        test::Move(slider, at(from));
        test::Release(slider, at(from));
        test::Pump();
    }
    static HWND ExposureSlider() {
        const std::vector<HWND> controls = ChildWindows(PictureSettingsWindow());
        // Compares the control number of each child window. Without such a slider the result is an
        // empty handle.
        const auto slider = std::ranges::find(
            controls, dialogs::picture_standard_plain_page::kExposureSlider, GetDlgCtrlID);
        return slider == controls.end() ? HWND() : *slider;
    }
    static void ClickPreview(double x, double y) { Drag(PreviewItem(), At(x, y), At(x, y)); }

    static void In(int command, const std::function<void(HWND)>& act) {
        // The act has to be registered first, because the command returns when its dialog has
        // closed. What a test writes after In() therefore sees the state after OK or Cancel.
        test::WhenModal(act);
        RunCommand(command);
    }
    static void Enter(HWND dialog, int field, const char* text) {
        // The old text is selected so that typing replaces it: "30" after "20" gives 30.
        FocusItemAndSelect(dialog, field);
        test::Type(GetDlgItem(dialog, field), text);
    }
    static void Press(HWND dialog, int item) { test::Click(GetDlgItem(dialog, item)); }

    // Two frames beside each other; the left one is selected.
    static void MakeTwoFrames() {
        // The full size is copied before the frames shrink. The left frame then reaches from 0.1
        // to 0.4 of the width and the right one from 0.6 to 0.9, both from 0.2 to 0.8 of the
        // height. The tests choose their points by these numbers.
        const DoubleRect all = CurrentFrame().frameRect;
        const auto place = [&](FrameSettings& frame, double left) {
            frame.frameRect = {all.width * left, all.height * 0.2, all.width * 0.3,
                               all.height * 0.6};
            frame.unrotatedRect = frame.rotationBaseRect = frame.frameRect;
        };
        // The list must hold a single frame before, so that front() and back() are the old one and
        // its copy.
        gFrameList.push_back(CurrentFrame());
        place(gFrameList.front(), 0.1);
        place(gFrameList.back(), 0.6);
        TheSessionView().FrameListChanged();
        // Making the frames is no step of the test; Undo shall find just what comes after.
        ForgetFrameSnapshots();
    }
};

TEST_F(UndoTest, EachPickWithAPipetteIsAStep) {
    RunSession([](HWND) {
        RunCommand(kPipettesCommand);
        const auto pick = [](double x) {
            Drag(PreviewItem(), At(x, 0.5), At(x, 0.5), {.held = VK_ALT});
            return CurrentFrame().toneBlocks;
        };
        const auto first = pick(0.3), second = pick(0.7);
        // If both picks gave the same tones, the comparison after Undo would prove nothing.
        ASSERT_NE(first, second);
        Undo();
        EXPECT_EQ(CurrentFrame().toneBlocks, first);
    });
}

// It concerns all frames, and has a window of its own.
TEST_F(UndoTest, TheFilmOfAPictureIsAStep) {
    RunSession([](HWND) {
        // This earlier step must survive the first Undo, which concerns the film alone.
        Sharpen(77);
        const auto tones = CurrentFrame().toneBlocks;
        SetNegativeMode(true);
        test::Pump();
        ASSERT_NE(CurrentFrame().toneBlocks, tones);
        // Counted while the window of the film is open, so that Undo has to leave one less.
        const size_t windows = CollectOwnWindows().size();
        Undo();
        EXPECT_EQ(gGeneralSettings.internalNegative, 0);
        EXPECT_EQ(CurrentFrame().toneBlocks, tones);
        EXPECT_EQ(CurrentFrame().usmIntensity, 77);
        EXPECT_EQ(CollectOwnWindows().size(), windows - 1);
        // The second Undo takes back the first one instead of going on to the sharpening: the film
        // is a negative again.
        Undo();
        EXPECT_EQ(gGeneralSettings.internalNegative, 1);
        EXPECT_NE(CurrentFrame().toneBlocks, tones);
    });
}

TEST_F(UndoTest, TurningAPictureIsAStep) {
    RunSession([](HWND window) {
        // The sample is wider than high and the preview takes its shape, so a quarter turn shows
        // in the sides of the preview, while mirroring leaves them as they are.
        const auto isUpright = [] {
            RECT area{};
            GetClientRect(PreviewItem(), &area);
            return area.bottom > area.right;
        };
        Sharpen(77);
        // Copied after the sharpening: Undo has to give back the frame with its 77, and without
        // the turn.
        const FrameSettings before = CurrentFrame();
        for (const int tool : {kRotateCommand, kMirrorCommand}) {
            test::Click(GetDlgItem(window, tool), {5, 3});
            EXPECT_EQ(isUpright(), tool == kRotateCommand);
            EXPECT_NE(CurrentOrientation(), Orientation());
            Undo();
            EXPECT_EQ(CurrentFrame(), before);
            EXPECT_EQ(CurrentOrientation(), Orientation());
            EXPECT_FALSE(isUpright());
        }
    });
}

TEST_F(UndoTest, LeavesAPictureAsItWasTurnedElsewhere) {
    constexpr Orientation kTurned{.mirrorX = true, .swapAxes = true};
    RunSession([&](HWND) {
        Sharpen(77);
        // Leaves a turn waiting for this file, as another place in the program would, and takes it
        // over after the snapshot of Sharpen(). That snapshot still holds the unturned frame, so
        // Undo must bring back the sharpness but keep the turn, in the session and in the frame.
        KeepTurn(gCurrentImage.path, WaitingTurn{kTurned});
        ASSERT_TRUE(TakeOverWaitingTurn());
        Undo();
        EXPECT_NE(CurrentFrame().usmIntensity, 77);
        EXPECT_EQ(CurrentOrientation(), kTurned);
        EXPECT_EQ(GetFrameOrientation(CurrentFrame()), kTurned);
    });
}

TEST_F(UndoTest, EscapeClosesNoWindowBesideTheMainOne) {
    RunSession([](HWND) {
        SetNegativeMode(true);
        AddFixedPipette(GetPreviewGeometry(), At(0.5, 0.5));
        OpenFixedPipetteDialog();
        const std::vector<HWND> windows = CollectOwnWindows();
        // The main window, the one of the film and the one of the pipettes; with fewer the loop
        // would test too little.
        EXPECT_GE(std::ranges::count_if(windows, HasMainKeys), 3);
        for (const HWND window : windows) {
            if (HasMainKeys(window)) test::Key(window, VK_ESCAPE);
        }
        test::Pump();
        // The same windows in the same order. The two checks below make sure that Escape hasn't
        // switched off the film or the pipette either.
        EXPECT_EQ(CollectOwnWindows(), windows);
        EXPECT_TRUE(gGeneralSettings.internalNegative);
        EXPECT_TRUE(gFixedPipettes[0].isActive);
        // The pipettes and the film are global state, so they are put back before the session
        // ends.
        ClearFixedPipettes();
        OpenFixedPipetteDialog();
        SetNegativeMode(false);
    });
}

TEST_F(UndoTest, AClickTakesNothingAway) {
    RunSession([](HWND) {
        MakeTwoFrames();
        const DoubleRect left = CurrentFrame().frameRect;
        Sharpen(77);
        // None of these clicks may leave a step, or the first Undo would bring back a click
        // instead of the sharpness. The frames make the points: 0.25 is inside the left one, 0.1
        // is its left edge and 0.75 is inside the right one.
        ClickPreview(0.25, 0.5);  // into the frame
        ClickPreview(0.1, 0.5);   // on its edge
        ClickPreview(0.75, 0.5);  // on the other one, which is selected now
        ASSERT_NE(CurrentFrame().frameRect, left);
        Undo();
        EXPECT_EQ(CurrentFrame().frameRect, left) << "it shows what it has changed";
        EXPECT_NE(CurrentFrame().usmIntensity, 77);
        // Another Undo brings the sharpening back, read here from the last frame of the list.
        Undo();
        EXPECT_EQ(gFrameList.back().usmIntensity, 77);

        RunCommand(kDeleteFrameCommand);
        ASSERT_EQ(gFrameList.size(), 1);
        // A click after the deletion must not push the deleted frame out of the reach of Undo.
        ClickPreview(0.25, 0.5);
        Undo();
        EXPECT_EQ(gFrameList.size(), 2);
    });
}

// Undo brings only the last one back.
TEST_F(UndoTest, ADoubleClickDeletesOneFrame) {
    RunSession([](HWND window) {
        MakeTwoFrames();
        // With a third frame the counts tell the clicks apart: the first two together leave two
        // frames, and the third leaves one.
        gFrameList.push_back(gFrameList.back());
        const HWND tool = GetDlgItem(window, kDeleteFrameCommand);
        test::Click(tool);
        test::Click(tool);
        EXPECT_EQ(gFrameList.size(), 2);
        test::Click(tool);
        EXPECT_EQ(gFrameList.size(), 1) << "whoever clicks on means more than one";
    });
}

TEST_F(UndoTest, CancelLeavesTheStepFromBefore) {
    RunSession([](HWND) {
        Sharpen(77);
        In(kGradationCommand, [](HWND dialog) {
            Enter(dialog, dialogs::gradation::kContrast, "20");
            // Two entries in one visit, so Cancel has to go back beyond both, to the 0 from before
            // the dialog.
            Enter(dialog, dialogs::gradation::kContrast, "30");
            ASSERT_EQ(Contrast(), 30);
            Press(dialog, IDCANCEL);
        });
        EXPECT_EQ(Contrast(), 0);
        // Neither does a tool in which nothing was done.
        In(kHistogramCommand, [](HWND dialog) {
            // Nothing was done in this tool, so Ctrl+Z has nothing to take back here and must
            // leave the 77 alone.
            test::Key(dialog, 'Z', MK_CONTROL);
            EXPECT_EQ(CurrentFrame().usmIntensity, 77) << "Undo reaches beyond the tool";
            Press(dialog, IDOK);
        });
        // Neither the cancelled dialog nor the unused one may have replaced the snapshot of
        // Sharpen(), which is what Undo has to find now.
        Undo();
        EXPECT_EQ(Contrast(), 0);
        EXPECT_NE(CurrentFrame().usmIntensity, 77);
    });
}

TEST_F(UndoTest, OpeningAToolThatCorrectsCanBeUndone) {
    RunSession([](HWND) {
        // Nothing is entered here: opening the tool already switches the optimisation on, and that
        // must count as a step.
        In(kContrastCommand, [](HWND dialog) { Press(dialog, IDOK); });
        EXPECT_TRUE(CurrentFrame().contrastOptimisationOn);
        Undo();
        EXPECT_FALSE(CurrentFrame().contrastOptimisationOn);
    });
}

TEST_F(UndoTest, EscapeGivesUpADragAndNothingElse) {
    RunSession([](HWND) {
        MakeTwoFrames();
        const FrameSettings before = CurrentFrame();
        Sharpen(77);
        // Copied after the sharpening, so the comparison also notices if Escape took that back.
        const FrameList frames = gFrameList;
        // The point at 0.4 and 0.8 is the lower right corner of the left frame, where its size
        // would change; the other one touches neither frame.
        for (const POINT from : {At(0.4, 0.8), At(0.5, 0.1)}) {  // a corner; beside the frames
            Drag(PreviewItem(), from, At(0.55, 0.4), {VK_ESCAPE});
            EXPECT_EQ(gFrameList, frames) << from.x;
        }
        // The drags that were given up may have left no step, so Undo goes straight to the
        // sharpness.
        Undo();
        EXPECT_EQ(CurrentFrame().usmIntensity, before.usmIntensity);

        In(kGradationCommand, [](HWND dialog) {
            Enter(dialog, dialogs::gradation::kContrast, "20");
            // The handle, and the bar beside it.
            for (const double from : {0.68, 0.95}) {
                // Escape must bring back the 20 that was typed, and not the 0 from before the
                // dialog: it ends the slide alone.
                SlideAndGiveUp(GetDlgItem(dialog, dialogs::gradation::kContrastSlider), from, 0.98,
                               [] { EXPECT_GT(Contrast(), 20); });
                EXPECT_EQ(Contrast(), 20) << from;
            }
            // Escape went to the slider and must not have closed the dialog as well.
            ASSERT_TRUE(IsWindow(dialog));
            EXPECT_EQ(Contrast(), 20);
            Press(dialog, IDOK);
        });
        EXPECT_EQ(Contrast(), 20);
    });
}

TEST_F(UndoTest, EscapeGivesUpASliderOfThePictureSettings) {
    RunSession([](HWND) {
        Sharpen(77);
        CurrentFrame().pictureExposure = 13;
        // The exposure was written straight into the frame, so the views have to be told before
        // the slider is used. It has to return to this 13.
        TheSessionView().FrameListChanged();
        const FrameSettings before = CurrentFrame();
        SlideAndGiveUp(ExposureSlider(), 0.95, 0.98, [&] { EXPECT_NE(CurrentFrame(), before); });
        EXPECT_EQ(CurrentFrame(), before);
    });
}

TEST_F(UndoTest, ASliderThatIsHeldTakesOneStep) {
    constexpr int kRepeats = 3;
    RunSession([](HWND) {
        const HWND slider = ExposureSlider();
        const FrameSettings before = CurrentFrame();
        test::HoldKey(slider, VK_RIGHT);
        // The key goes down once and then repeats three times without being released, and a single
        // Undo must take back all four.
        for (int i = 0; i < kRepeats; ++i) test::HoldKey(slider, VK_RIGHT, true);
        test::ReleaseKey(VK_RIGHT);
        EXPECT_NE(CurrentFrame(), before);
        Undo();
        EXPECT_EQ(CurrentFrame(), before);

        RECT area;
        GetClientRect(slider, &area);
        std::vector<FrameSettings> steps;
        for (const int x : {area.right - 3, 3}) {  // beside the handle, each time a step of its own
            // Each entry is the state before a press. After the loop the last one is the state
            // between the two presses, and that is where one Undo has to lead.
            steps.push_back(CurrentFrame());
            test::Press(slider, {x, area.bottom / 2});
            // The timers stand for the repeats while the button is held; they must join the step
            // of the press.
            for (int i = 0; i < kRepeats; ++i) test::FireOwnTimers(slider);
            test::Release(slider, {x, area.bottom / 2});
            EXPECT_NE(CurrentFrame(), steps.back());
        }
        Undo();
        EXPECT_EQ(CurrentFrame(), steps.back());
    });
}

TEST_F(UndoTest, ASliderThatIsMovedAgainAfterAClickElsewhereTakesAnotherStep) {
    RunSession([](HWND window) {
        test::Key(ExposureSlider(), VK_RIGHT);
        // The click parts the two key presses. If they were taken together as one step, Undo would
        // go back beyond the mirroring.
        test::Click(GetDlgItem(window, kMirrorCommand), {5, 3});
        const FrameSettings mirrored = CurrentFrame();
        test::Key(ExposureSlider(), VK_RIGHT);
        ASSERT_NE(CurrentFrame(), mirrored);
        Undo();
        EXPECT_EQ(CurrentFrame(), mirrored);
    });
}

// What the person gives up while drawing must neither change the mask nor close the dialog.
TEST_F(UndoTest, EscapeWhileAMaskIsDrawnChangesNone) {
    RunSession([](HWND) {
        // The mask is a small corner of 10 by 10 in an area of 100 by 100, so a stroke through the
        // middle of the preview changes it.
        const SelectionMask sky{Region(RECT{0, 0, 10, 10}), {0, 0, 100, 100}};
        ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Sky", sky));
        SelectiveColorLayerList layers(CurrentFrame());
        StoreText(CurrentFrame().maskName, "Sky");
        layers.SaveLayers();
        WritableGeneralSettings().internalMaskMode = static_cast<uint8_t>(MaskTool::kBrush);
        In(kSelectiveColorsCommand, [&](HWND dialog) {
            SetWindowPos(dialog, nullptr, 5000, 0, 0, 0, SWP_NOSIZE);  // off the preview
            // Escape must leave the mask as it was, and Enter must change it. The second case
            // proves that the stroke really draws; without it the first would also pass if nothing
            // happened. The dialog stays open both times.
            for (const int key : {VK_ESCAPE, VK_RETURN}) {
                Drag(PreviewItem(), At(0.3, 0.3), At(0.6, 0.7), {.posted = key, .held = VK_SHIFT});
                ASSERT_TRUE(IsWindowVisible(dialog));
                EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky") == sky, key == VK_ESCAPE);
            }
            Press(dialog, IDCANCEL);
        });
        // Cancel takes back the stroke that Enter had put into the stored mask.
        EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky"), sky);
    });
}

TEST_F(UndoTest, AHeldBackDialogTakesNeitherOkNorCancel) {
    RunSession([](HWND) {
        In(kGradationCommand, [](HWND dialog) {
            Enter(dialog, dialogs::gradation::kContrast, "20");
            EnableWindow(dialog, false);
            for (const int end : {IDOK, IDCANCEL}) {
                // A disabled window gets no mouse or keyboard input, but a sent message still
                // reaches it. So the dialog itself has to refuse both commands.
                SendMessage(dialog, WM_COMMAND, static_cast<uintptr_t>(end));
                EXPECT_EQ(Contrast(), 20);
            }
            EnableWindow(dialog, true);
            // Gives a closing that was merely put off the chance to happen before the next check
            // looks for the dialog.
            test::Pump();
            ASSERT_TRUE(IsWindow(dialog));
            Press(dialog, IDCANCEL);
        });
        EXPECT_EQ(Contrast(), 0);
    });
}

TEST_F(UndoTest, AColourCastCanBeTakenBackAfterUndo) {
    using namespace dialogs::color_balance;
    const auto slide = [](HWND dialog, int slider, int position) {
        SetTrackbarPos(dialog, slider, position);
        // The new position is reported by the messages that a slide by hand would send: the code
        // in the low word, the position in the high word, and the slider as the other parameter.
        for (const int code : {TB_THUMBTRACK, TB_ENDTRACK}) {
            SendMessage(dialog, WM_HSCROLL, static_cast<uintptr_t>(MAKELONG(code, position)),
                        GetDlgItem(dialog, slider).Param());
        }
    };
    RunSession([&](HWND) {
        const auto before = CurrentFrame().toneBlocks;
        In(kGlobalColorsCommand, [&](HWND dialog) {
            slide(dialog, kRedSlider, 80);
            slide(dialog, kGreenSlider, 90);
            Press(dialog, IDOK);
        });
        Undo();
        // Undo takes back the last slide, the green one, so the tones still differ from the start
        // by the red one.
        EXPECT_NE(CurrentFrame().toneBlocks, before);
        In(kGlobalColorsCommand, [&](HWND dialog) {
            EXPECT_EQ(GetTrackbarPos(dialog, kRedSlider), 80);
            // With this button and OK the tones must be those from before the first slide,
            // although an Undo lies in between.
            Press(dialog, 3);
            Press(dialog, IDOK);
        });
        EXPECT_EQ(CurrentFrame().toneBlocks, before);
    });
}

TEST_F(UndoTest, CommonTonesBelongToTheSelectedChannelAfterCancel) {
    RunSession([](HWND) {
        Contrast(kRedTone) = 30;
        // The contrast was set directly, so the session has to hear of it before the dialog opens.
        TheSessionView().FrameListChanged();
        In(kGradationCommand, [](HWND dialog) {
            Press(dialog, dialogs::gradation::kRedChannel);
            EXPECT_EQ(gChannelSelection, 2);
            EXPECT_EQ(gMasterToneRecord.contrast, 30);
            Press(dialog, IDCANCEL);
        });
        // Cancel gives back the frame but not the choice of channel. The common record must then
        // hold the 30 of the red channel, as it did while the dialog was open.
        EXPECT_EQ(gChannelSelection, 2);
        EXPECT_EQ(gMasterToneRecord.contrast, 30);
    });
}

// Who logs out isn't asked, and finds the work again, also that of the tool that was open.
TEST_F(UndoTest, LoggingOutKeepsTheWorkOfAnOpenTool) {
    const std::string picture = CopySample("picture.jpg");
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(picture), SwitchResult::kSwitched);
        In(kGradationCommand, [](HWND dialog) {
            Enter(dialog, dialogs::gradation::kContrast, "20");
            // Should a question come after all, it is answered with No. The work must be found
            // again in the second session even so.
            test::AnswerAlert(IDNO);
            // Called from within the open dialog, so the program has to close the tool itself
            // before it can end.
            EXPECT_TRUE(TheSessionView().EndProgram());
        });
        EXPECT_TRUE(IsQuitting());
        EXPECT_EQ(TopLevelWindows().size(), CollectOwnWindows().size()) << "the tool is closed";
    });
    // The wish to quit outlasts the first session and has to be taken away before the next one
    // starts.
    TakeQuit();
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(picture), SwitchResult::kSwitched);
        // This session starts anew, so the 20 must come from what was stored for the picture.
        EXPECT_EQ(Contrast(), 20);
    });
}

TEST_F(UndoTest, ChoosingTheOpenPictureKeepsUndo) {
    RunSession([](HWND) {
        Sharpen(77);
        constexpr int kFirstSource = 10000;
        // The place of the open picture in the list gives its number in the menu: the first entry
        // is 10000, the third 10002.
        const auto open = gSourceList.Current() - gSourceList.entries.data();
        // The answer is prepared first, because the call that shows the menu waits for a choice.
        test::AnswerMenu(kFirstSource + static_cast<int>(open));
        ShowPalettePopupMenu(GetMainWindow());
        // If the picture had been opened anew, the snapshot of Sharpen() would be lost and the 77
        // would stay.
        Undo();
        EXPECT_NE(CurrentFrame().usmIntensity, 77);
    });
}

}  // namespace
}  // namespace qm
