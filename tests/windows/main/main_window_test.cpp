/*
 * Drives sessions of the real main window with commands, clicks, keys and window messages, and
 * checks the frames, settings, files, alerts and pixels that result. A MainWindowTest case hands
 * RunSession a function that runs while the main dialog is open, so questions about the window are
 * asked inside it. Answers to alerts, file choosers and modal dialogs are prepared before the
 * command that brings them up, because the command waits for them. Frames, settings and the
 * current picture are globals, and several cases run a second session to see what carries over.
 * The last two cases check calculations without a session.
 */
#include "windows/kit/main_window/main_window.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "dialogs/assign_profile.h"
#include "dialogs/expansion_page.h"
#include "dialogs/frame_page.h"
#include "dialogs/main_window.h"
#include "dialogs/negative.h"
#include "dialogs/picture_settings.h"
#include "dialogs/warning.h"
#include "engine/base/bytes/four_char_code.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/output_names.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/jpeg_transform.h"
#include "engine/formats/simple_tiff.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/view_records.h"
#include "engine/host/entry_point.h"
#include "engine/image/progress.h"
#include "engine/preview/preview.h"
#include "engine/proof/soft_proof.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/session_settings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_view.h"
#include "engine/source/source_session.h"
#include "engine/tone/fixed_pipettes.h"
#include "main_session.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/small_files.h"
#include "support/tiff_fixture.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/commands.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_dialog.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/zoom_menu.h"
#include "windows/main/session_windows.h"

namespace qm {
namespace {

// Height divided by width. A client area begins at 0, 0, so bottom and right are its size; the
// cast keeps the division from being one of integers.
double PreviewProportions() {
    RECT area{};
    GetClientRect(PreviewItem(), &area);
    return double(area.bottom) / area.right;
}

// The session's end tells all windows that are there.
TEST_F(MainWindowTest, LeavesNothingBehindWhenItFails) {
    // The exception leaves the function before RunSession reaches its own CloseMainDialog, so the
    // session has to close the windows, raise the alert and report kHostStopped by itself.
    EXPECT_EQ(RunSession([](HWND) { throw std::bad_alloc(); }), kHostStopped);
    EXPECT_FALSE(IsMainDialogOpen());
    EXPECT_EQ(TopLevelWindows().size(), 0);
    EXPECT_EQ(test::LastAlert(), "Not enough memory");
    bool isOpen = false;
    // A second session in the same process shows that the failed one left nothing that prevents a
    // start. Visibility is noted inside, as the window is gone when RunSession returns.
    RunSession([&](HWND window) { isOpen = IsWindowVisible(window); });
    EXPECT_TRUE(isOpen);
}

TEST_F(MainWindowTest, ShowsThePictureAndEndsWithoutDelivery) {
    // The function closes nothing, so RunSession closes the dialog without asking for a delivery,
    // which the host sees as kHostStopped.
    EXPECT_EQ(RunSession([](HWND window) {
                  EXPECT_TRUE(IsWindowVisible(window));
                  EXPECT_TRUE(HasPreview());
                  EXPECT_NEAR(PreviewProportions(), gCurrentImage.height / gCurrentImage.width,
                              0.01);
              }),
              kHostStopped);
    EXPECT_FALSE(GetMainWindow());
}

TEST_F(MainWindowTest, DeliversToAHostWhenFramesAreProcessed) {
    // RunSession closes the dialog a second time afterwards. The first close decides, so the
    // result remains kHostDone.
    EXPECT_EQ(RunSession([](HWND) { CloseMainDialog(AfterMainDialog::kDelivery); }), kHostDone);
}

// Its own windows go first. Messages still come meanwhile.
TEST_F(MainWindowTest, StaysUntilItsWindowsAreClosed) {
    RunSession([](HWND window) {
        RunCommand(kJobsCommand);
        CloseMainDialog();
        // The job window holds up the closing, and messages arrive in the meantime. Handling one
        // must not depend on parts that are already taken down.
        SendMessage(window, WM_ACTIVATE, WA_INACTIVE);
        EXPECT_TRUE(IsWindow(window));
        EXPECT_TRUE(IsWindow(GetControlPalette()));
        // A command is refused once the dialog is ending, although the window is still there.
        EXPECT_FALSE(RunCommand(kRotateCommand));
    });
}

// Room on the disk can only be made while the work is still there.
TEST_F(MainWindowTest, StaysOpenWhenThePersonsWorkCannotBeSaved) {
    // The result tells whether the quit went through. After No the dialog is still open, so the
    // later close with kDelivery counts and gives kHostDone. After Yes it has already ended
    // without delivery, and that close comes too late: kHostStopped.
    const auto quit = [](int answer) {
        const test::SmallFiles full(100);
        test::AnswerAlert(answer);
        RunCommand(kQuitCommand);
        EXPECT_NE(test::LastAlert().find("can't be saved"), std::string::npos);
        CloseMainDialog(AfterMainDialog::kDelivery);  // delivers, unless it is closed already
    };
    EXPECT_EQ(RunSession([&](HWND) { quit(IDNO); }), kHostDone);
    EXPECT_EQ(RunSession([&](HWND) { quit(IDYES); }), kHostStopped);
}

// The frames of a batch come from the store, so it could deliver nothing.
TEST_F(MainWindowTest, StaysOpenWhenABatchForAHostCannotBeSaved) {
    const auto process = [](HWND) {
        // Two frames make it a batch, and with saveFileToFile at 0 the pictures go to the host
        // rather than into files.
        gFrameList.push_back(CurrentFrame());
        WritableGeneralSettings().saveFileToFile = 0;
        WritableGeneralSettings().saveFileBatch = 1;
        const test::SmallFiles full(100);
        test::AnswerAlert(IDYES);
        RunCommand(kProcessCommand);
        EXPECT_EQ(test::LastAlert(), LoadString(60303));
        WritableGeneralSettings().saveFileBatch = 0;
    };
    // The dialog has to stay open after the alert, so it is RunSession that closes it, without
    // delivery. Closing in order to deliver would have given kHostDone.
    EXPECT_EQ(RunSession(process), kHostStopped) << "it has closed to deliver";
}

TEST_F(MainWindowTest, AFrameKeepsItsNameWhenThePersonDoesNotWantToReplaceTheChosenFile) {
    const std::string other = m_home.Folder().File("Harbour.tif");
    ASSERT_TRUE(SaveFileAtomically(other, "another picture"));
    RunSession([&](HWND) {
        WritableGeneralSettings().saveFileToFile = 1;
        // The list collects the alerts and answers them while it lives, so the question about
        // replacing is declined without a prepared answer.
        test::AlertList alerts;  // "Cancel" is the first answer
        const auto chooseOther = [&] {
            test::AnswerFile({other});
            RunCommand(kProcessCommand);
        };
        const std::string name = LoadText(CurrentFrame().outputName);
        ASSERT_TRUE(CurrentFrame().hasOwnName);
        chooseOther();
        EXPECT_EQ(LoadText(CurrentFrame().outputName), name);
        // The second round is for a frame without a name of its own, whose name is worked out from
        // the frame and the settings. A chosen file that was half taken over would show as a
        // different proposal.
        CurrentFrame().hasOwnName = 0;
        const std::string proposed = GetDefaultOutputName(CurrentFrame(), gGeneralSettings);
        chooseOther();
        EXPECT_EQ(GetDefaultOutputName(CurrentFrame(), gGeneralSettings), proposed);
        ASSERT_EQ(alerts.texts.size(), 2u);
        EXPECT_NE(alerts.texts[1].find("Harbour.tif"), std::string::npos);
    });
    // "another picture" has 15 bytes; the same size afterwards shows that the declined file was
    // not written over.
    EXPECT_EQ(ReadWholeFile(other)->size(), 15u);
}

TEST_F(MainWindowTest, TurnsThePreviewWithItsWindow) {
    RunSession([](HWND window) {
        const double proportions = PreviewProportions();
        test::Click(GetDlgItem(window, kRotateCommand));
        EXPECT_NEAR(PreviewProportions(), 1 / proportions, 0.01);
        EXPECT_EQ(CurrentFrame().rotation, 1);
        // Shift turns the other way: the rotation goes from 1 back to 0, where a plain click would
        // have made it 2. The key has to be let go again, or it would change the meaning of later
        // clicks.
        test::KeysDown({VK_SHIFT});
        test::Click(GetDlgItem(window, kRotateCommand));
        test::KeysDown({});
        EXPECT_EQ(CurrentFrame().rotation, 0);
        EXPECT_NEAR(PreviewProportions(), proportions, 0.01);
    });
}

// What the preview shows is what the files contain, for every frame.
TEST_F(MainWindowTest, FramesTurnWithThePreview) {
    RunSession([](HWND window) {
        // Three frames with rotations 0, 0 and 2. One turn of the preview makes them 1, 1 and 2:
        // the frames that stood as the preview did go along, and the one turned by itself keeps
        // its rotation.
        gFrameList.push_back(CurrentFrame());
        gFrameList.push_back(CurrentFrame());
        gFrameList.back().rotation = 2;  // turned by itself
        test::Click(GetDlgItem(window, kRotateCommand));
        std::vector<int> rotations;
        for (const FrameSettings& frame : gFrameList) rotations.push_back(frame.rotation);
        EXPECT_EQ(rotations, (std::vector{1, 1, 2}));
    });
}

// Two mirrors are one half turn, so that frames have one way to say it.
TEST_F(MainWindowTest, KeepsTwoMirrorsAsAHalfTurn) {
    RunSession([](HWND window) {
        // The button has an upper and a lower half, one for each mirror. Pointer and click are
        // given the same place, so that it makes no difference which of them the button asks.
        const HWND mirror = GetDlgItem(window, kMirrorCommand);
        RECT rect{};
        GetWindowRect(mirror, &rect);
        test::MoveCursor({rect.left + 5, rect.top + 3});
        test::Click(mirror, {5, 3});
        EXPECT_TRUE(CurrentFrame().mirrorH);
        test::MoveCursor({rect.left + 5, rect.bottom - 3});
        test::Click(mirror, {5, rect.bottom - rect.top - 3});
        // Mirroring both ways moves a point x, y to -x, -y, which is what a half turn does. It is
        // kept as rotation 2 with both mirror flags cleared.
        EXPECT_FALSE(CurrentFrame().mirrorH || CurrentFrame().mirrorV);
        EXPECT_EQ(CurrentFrame().rotation, 2);
    });
}

TEST_F(MainWindowTest, NothingTypedEndsTheSession) {
    RunSession([](HWND window) {
        // Escape and Enter are the keys that a dialog commonly turns into Cancel and OK, which
        // would close the main window. Delete must leave the one frame in the list.
        for (const int key : {VK_ESCAPE, VK_RETURN, VK_SPACE, VK_TAB, VK_DELETE, VK_F5})
            test::Key(window, key);
        test::Pump();
        EXPECT_TRUE(IsWindowVisible(window));
        EXPECT_EQ(gFrameList.size(), 1U);
    });
}

// The question before the last frame goes takes the release of the key.
TEST_F(MainWindowTest, HearsDeleteAgainWhenTheKeyWasReleasedElsewhere) {
    RunSession([](HWND window) {
        for (const HWND typedInto : {window, GetControlPalette()}) {
            for (int press = 0; press < 2; ++press) {
                gFrameList.push_back(CurrentFrame());
                // The key goes down again without a release in between. Code that waited for the
                // release before it took another press would leave two frames in the list on the
                // second round.
                test::HoldKey(typedInto, VK_DELETE);
                EXPECT_EQ(gFrameList.size(), 1U);
            }
        }
        test::ReleaseKey(VK_DELETE);
    });
}

TEST_F(MainWindowTest, EscapePutsThePipetteDown) {
    RunSession([](HWND window) {
        // The keyboard may be in the main window or in the palette; Escape has to reach the tool
        // from both. The command takes up the pipette afresh for the second round.
        for (const HWND typedInto : {window, GetControlPalette()}) {
            RunCommand(kPipettesCommand);
            EXPECT_EQ(ActivePreviewTool(), PreviewTool::kFixedPipette);
            test::Key(typedInto, VK_ESCAPE);
            EXPECT_EQ(ActivePreviewTool(), PreviewTool::kFrames);
        }
    });
}

// Sum of the three channels, from 0 for black to 765 for white, of one pixel in the coordinates of
// the preview.
int Brightness(POINT onPreview) {
    const COLORREF color = test::PixelOf(PreviewItem(), onPreview);
    return GetRValue(color) + GetGValue(color) + GetBValue(color);
}

TEST_F(MainWindowTest, ShowsTheSelectionMaskWhileF7IsHeld) {
    RunSession([](HWND window) {
        RECT area{};
        GetClientRect(PreviewItem(), &area);
        // The points lie at a quarter and three quarters of the width, in the middle of the two
        // halves and well away from the edge of the mask.
        const POINT left{area.right / 4, area.bottom / 2}, right{area.right * 3 / 4, left.y};
        // The region covers 50 of 100 columns, so the left half is selected. The record's
        // proportions are stretched over the picture, whatever the preview's size is.
        ASSERT_TRUE(WriteMaskRecord(kMaskType, 128, "Left half",
                                    {Region(RECT{0, 0, 50, 100}), RECT{0, 0, 100, 100}}));
        // The frame refers to its mask by name, so this text must be the same as the one in the
        // record.
        StoreText(CurrentFrame().maskName, "Left half");
        const int plainLeft = Brightness(left), plainRight = Brightness(right);
        test::HoldKey(window, VK_F7);
        EXPECT_EQ(Brightness(left), plainLeft);
        // What is not selected gets darker, by more than 50 of at most 765. The left point keeps
        // its exact value, and releasing the key brings the right one back to its own.
        EXPECT_LT(Brightness(right), plainRight - 50);
        test::ReleaseKey(VK_F7);
        EXPECT_EQ(Brightness(right), plainRight);
    });
}

TEST_F(MainWindowTest, HeldKeysShowOtherResolutionsOfTheFrame) {
    RunSession([](HWND window) {
        SelectPaletteTab(PalettePage::kFrame);
        // The palette has several children; the page wanted is the one that contains the
        // resolution field.
        HWND page;
        for (const HWND child : ChildWindows(GetControlPalette()))
            if (GetDlgItem(child, dialogs::frame_page::kResolution)) page = child;
        FrameSettings& frame = CurrentFrame();
        frame.lockPixelDimension = 0;
        frame.inputResolution = 300;
        frame.scaleX = frame.scaleY = 50;
        // The frame was written to directly, so the session view has to be told before the palette
        // shows the new numbers.
        TheSessionView().FrameChanged();
        const FrameSettings before = frame;
        EXPECT_EQ(GetDlgItemText(page, dialogs::frame_page::kResolution), "300");
        test::HoldKey(window, VK_F6);
        // F6 shows the resolution after scaling: 300 at 50 percent is 150.
        EXPECT_EQ(GetDlgItemText(page, dialogs::frame_page::kResolution), "150");
        test::ReleaseKey(VK_F6);
        EXPECT_EQ(GetDlgItemText(page, dialogs::frame_page::kResolution), "300");
        test::HoldKey(window, VK_F5);
        EXPECT_EQ(GetDlgItemText(page, dialogs::frame_page::kResolution),
                  std::to_string(SourceScanResolutionForFrame(frame)));
        test::ReleaseKey(VK_F5);
        EXPECT_EQ(GetDlgItemText(page, dialogs::frame_page::kResolution), "300");
        // The keys change what is displayed and not the frame. A shown value that found its way
        // into the settings would make the two differ.
        EXPECT_EQ(frame, before);
    });
}

TEST_F(MainWindowTest, WarnsOfCleaningBlackAndWhiteFilmByInfrared) {
    test::TestPicture scan(60, 40, 3, 8);
    // With a profile in the file no question about one comes up on opening, which would otherwise
    // be the first modal dialog here.
    scan.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    scan.infrared.assign(size_t{60} * 40, 60000);
    const std::string path = m_home.Folder().File("scan.tif");
    test::WriteTiff(path, scan);
    const auto switchThroughModes = [] {
        for (int mode = 0; mode < 3; ++mode) RunCommand(kDustModeCommand);
    };
    RunSession([&](HWND) {
        switchThroughModes();  // of a photograph; a warning would wait for ever
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        bool isWarned = false;
        // The handler is set before the modes are run through, because the warning stops the
        // command until it is closed. Its box against further warnings is ticked on the way.
        test::WhenModal([&](HWND warning) {
            isWarned = true;
            test::ClickItem(warning, dialogs::warning::kDontShowAgain);
            test::ClickItem(warning, IDOK);
        });
        switchThroughModes();
        EXPECT_TRUE(isWarned);
        // No handler waits this time. The run ends because the ticked box keeps the warning away.
        switchThroughModes();
    });
}

TEST_F(MainWindowTest, KeysWorkInTheSmallWindowsToo) {
    RunSession([](HWND) {
        const std::vector<HWND> windows = CollectOwnWindows();
        const auto panel =
            std::ranges::find(windows, dialogs::picture_settings::kDialog, GetDialogId);
        ASSERT_NE(panel, windows.end());
        // The snapshot is what undo goes back to. It is taken before the contrast is set to 7, so
        // Ctrl+Z has to remove exactly that change.
        SaveFrameSnapshot();
        const FrameSettings before = CurrentFrame();
        CurrentFrame().toneBlocks[kRedTone].contrast = 7;
        test::Key(*panel, 'Z', MK_CONTROL);
        EXPECT_EQ(CurrentFrame().toneBlocks, before.toneBlocks);

        // Also where nothing was typed into the field that has the keyboard.
        SelectPaletteTab(PalettePage::kFrame);
        for (const HWND page : ChildWindows(GetControlPalette())) {
            const HWND field = GetDlgItem(page, dialogs::frame_page::kResolution);
            if (!field) continue;
            SaveFrameSnapshot();
            CurrentFrame().toneBlocks[kRedTone].contrast = 9;
            // A text field has an undo of its own. With nothing typed there is nothing for it to
            // take back, and the key has to undo the change to the frame instead.
            SetFocus(field);
            test::Key(field, 'Z', MK_CONTROL);
            EXPECT_EQ(CurrentFrame().toneBlocks, before.toneBlocks);
        }
    });
}

// In this order they come back from the light table. Some desktops forget that a window lies above
// its owner when it was shown first.
TEST_F(MainWindowTest, WindowsAreShownAfterTheirOwners) {
    RunSession([](HWND) {
        const std::vector<HWND> windows = CollectOwnWindows();
        // For a window with an owner GetParent gives the owner. The search runs from the window
        // itself to the end of the list, so finding the owner there means that it would be shown
        // too late.
        for (auto window = windows.begin(); window != windows.end(); ++window)
            EXPECT_EQ(std::find(window, windows.end(), GetParent(*window)), windows.end())
                << GetWindowText(*window);
    });
}

TEST_F(MainWindowTest, KeysReachTheTools) {
    RunSession([](HWND window) {
        std::vector<int> reached;
        const HWND zoom = GetDlgItem(window, kZoomMenuCommand);
        // The walk starts at the zoom button and follows the Tab order until it comes round to it
        // again. The limit of 50 ends it if the order never leads back.
        for (HWND at = GetNextDlgTabItem(window, zoom, false); at != zoom && reached.size() < 50;
             at = GetNextDlgTabItem(window, at, false)) {
            reached.push_back(GetDlgCtrlID(at));
        }
        for (const int tool :
             {kRotateCommand, kMirrorCommand, kDeleteFrameCommand, kContrastCommand}) {
            // A count of 0 would mean that Tab passes the tool by, and a larger one that the walk
            // went in a smaller circle without the zoom button.
            EXPECT_EQ(std::count(reached.begin(), reached.end(), tool), 1) << tool;
        }
    });
}

// Their rows, buttons and hints stand in three files.
TEST_F(MainWindowTest, EveryToolHasAPictureAndAHint) {
    RunSession([](HWND window) {
        for (const Command& command : GetCommands()) {
            if (!(command.traits & kIsTool)) continue;
            const HWND tool = GetDlgItem(window, command.id);
            ShowWindow(tool, SW_SHOWNOACTIVATE);  // some are offered at times only
            // The image and the hint are asked from the button itself, so a command marked as a
            // tool fails here if either was forgotten, with its id in the message.
            const auto picture = HBITMAP::FromParam(SendMessage(tool, BM_GETIMAGE));
            EXPECT_GT(GetBitmapSize(picture).cx, 0) << command.id;
            EXPECT_NE(test::TipAt(tool, {3, 3}), "") << command.id;
        }
    });
}

TEST_F(MainWindowTest, ToolIconsShowWhatAFrameHas) {
    RunSession([](HWND window) {
        const HWND tool = GetDlgItem(window, kContrastCommand);
        const auto picture = [tool] { return SendMessage(tool, BM_GETIMAGE, IMAGE_BITMAP); };
        const auto without = picture();
        // Clicking the tool opens its dialog and waits for it, so the handler that presses OK has
        // to be there first. Accepting the dialog is enough to give the frame something to show.
        test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
        test::Click(tool);
        EXPECT_NE(picture(), without);
    });
}

TEST_F(MainWindowTest, TheLastFrameBeginsAnewUnderTheNameOfThePicture) {
    RunSession([](HWND) {
        // A copy, taken before the changes, since CurrentFrame refers to the frame that is being
        // altered.
        const FrameSettings first = CurrentFrame();
        CurrentFrame().toneBlocks[1].shadowPoint = 40;
        CurrentFrame().frameRect.width /= 2;
        // The only frame is not removed without a question. After No the shadow point is still 40;
        // after Yes tones and rectangle are as at the start, and the list keeps a frame with the
        // same output name.
        test::AnswerAlert(IDNO);
        RunCommand(kDeleteFrameCommand);
        EXPECT_EQ(CurrentFrame().toneBlocks[1].shadowPoint, 40);
        test::AnswerAlert(IDYES);
        RunCommand(kDeleteFrameCommand);
        EXPECT_EQ(CurrentFrame().toneBlocks[1].shadowPoint, first.toneBlocks[1].shadowPoint);
        EXPECT_EQ(CurrentFrame().frameRect, first.frameRect);
        EXPECT_EQ(LoadText(CurrentFrame().outputName), LoadText(first.outputName));
        EXPECT_TRUE(HasPreview());
        // Undo must bring back the adjusted frame as a whole: the shadow point of 40 and the
        // halved width.
        RunCommand(kUndoCommand);
        EXPECT_EQ(CurrentFrame().toneBlocks[1].shadowPoint, 40);
        EXPECT_EQ(CurrentFrame().frameRect.width, first.frameRect.width / 2);
    });
}

TEST_F(MainWindowTest, MarksFramesWhoseColoursWereAdjusted) {
    RunSession([](HWND window) {
        const HWND mark = GetDlgItem(window, dialogs::main_window::kAdjustedMark);
        // From 0 to 5 the mark must appear, and from 5 back to 0 it must go again. A mark that was
        // merely switched on would pass the first two values and fail the third.
        for (const int16_t value : {0, 5, 0}) {
            CurrentFrame().globalColorValues[2] = value;
            TheSessionView().FrameChanged();
            EXPECT_EQ(IsWindowVisible(mark), value != 0);
        }
    });
}

TEST_F(MainWindowTest, ShowsExtremePlacesWhileTheirIconIsHeld) {
    RunSession([&](HWND window) {
        // Takes a screenshot of the preview and returns its bytes. CopySample serves to get a path
        // in the test's folder; the picture is written over it. The file is removed at the end
        // because the next copy would fail on an existing one.
        const auto shown = [&] {
            const std::string file = CopySample("shown.png");
            EXPECT_TRUE(test::SaveScreenshot(PreviewItem(), file));
            const auto bytes = ReadWholeFile(file, 100'000'000);
            std::filesystem::remove(file);
            return bytes;
        };
        const HWND icon = GetDlgItem(window, kExtremePointsCommand);
        RECT rect{};
        GetWindowRect(icon, &rect);
        const auto before = shown();
        std::vector<std::optional<std::vector<uint8_t>>> held;
        // The icon has two halves for two kinds of extreme places. The screenshot is taken between
        // press and release, as the places are shown for that long.
        for (const POINT half : {POINT{5, 3}, POINT{5, rect.bottom - rect.top - 3}}) {
            test::MoveCursor({rect.left + half.x, rect.top + half.y});
            test::Press(icon, half);
            held.push_back(shown());
            test::Release(icon, half);
            // Equal bytes show that the marks are gone from the preview after the release, for
            // both halves.
            EXPECT_EQ(shown(), before);
        }
        EXPECT_NE(held[0], before);
        EXPECT_NE(held[1], before);
        EXPECT_NE(held[0], held[1]);
        // Holding the icon must leave no pipette behind. A click with Shift is what places one.
        EXPECT_FALSE(gFixedPipettes[0].isActive);
        test::KeysDown({VK_SHIFT});
        test::Click(icon);
        test::KeysDown({});
        EXPECT_TRUE(gFixedPipettes[0].isActive);
    });
}

TEST_F(MainWindowTest, ComesBackFromAMonitorThatIsGone) {
    RunSession([](HWND window) {
        for (const HWND gone : {window, GetControlPalette()}) {
            SetWindowPos(gone, nullptr, 20000, 15000, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        }
        // The main window is also made larger than the screen, so bringing it back has to shrink
        // it and not merely move it.
        MoveWindow(window, 20000, 15000, 9000, 8000);
        SendMessage(window, WM_DISPLAYCHANGE);
        MONITORINFO monitor;
        ASSERT_TRUE(GetMonitorInfo(MonitorFromWindow(window), &monitor));
        RECT main{}, palette{};
        GetWindowRect(window, &main);
        GetWindowRect(GetControlPalette(), &palette);
        for (const RECT& place : {main, palette}) {
            // The upper left corner must lie before the right and lower limits of the work area,
            // so that part of the window can be reached.
            EXPECT_TRUE(place.left < monitor.rcWork.right && place.top < monitor.rcWork.bottom);
        }
        EXPECT_LT(GetRectWidth(main), 9000);
    });
}

TEST_F(MainWindowTest, PreviewBecomesSharpAfterTheWindowWasSizedDuringWork) {
    RunSession([](HWND window) {
        const SIZE before{GetDibRect(PreviewDisplay()).right, GetDibRect(PreviewDisplay()).bottom};
        RECT rect{};
        GetWindowRect(window, &rect);
        {
            const BusyTime busy(MainBusy::kOutput);
            MoveWindow(window, rect.left, rect.top, (rect.right - rect.left) * 5 / 4,
                       (rect.bottom - rect.top) * 5 / 4);
            SendMessage(window, WM_EXITSIZEMOVE);
            // While other work runs the preview keeps its old bitmap, though the window is a
            // quarter larger; computing it anew has to wait.
            EXPECT_EQ(GetDibRect(PreviewDisplay()).right, before.cx);
        }
        // Sent by hand in place of waiting for the timer. After it the bitmap is as wide as the
        // item, so no enlarged pixels are shown.
        SendMessage(window, WM_TIMER, kOutlineTimer);
        RECT area{};
        GetClientRect(PreviewItem(), &area);
        EXPECT_GT(area.right, before.cx);
        EXPECT_EQ(GetDibRect(PreviewDisplay()).right, area.right);
    });
}

// What was done with a picture comes back with it.
TEST_F(MainWindowTest, SwitchesBetweenPicturesWithTheirFrames) {
    const std::string first = CopySample("first.jpg"), second = CopySample("second.jpg");
    ASSERT_TRUE(RotateJpegLossless(second, JpegTransform::kRotate180)) << "another picture";
    RunSession([&](HWND) {
        // True if the undo command was accepted and left the frames as they were. A refused
        // command counts as a failure too.
        const auto undoChangesNothing = [] {
            const FrameList frames = gFrameList;
            return RunCommand(kUndoCommand) && gFrameList == frames;
        };
        EXPECT_TRUE(undoChangesNothing()) << "just started";
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        // A frame that starts at 0.5 can be told from the one of a new picture, which starts at 0.
        // The x is checked after each later switch and failure.
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        WritableMasterToneRecord().middle = 8;
        ASSERT_EQ(OpenPicture(second), SwitchResult::kSwitched);
        EXPECT_EQ(gMasterToneRecord.middle, 0) << "tools would show the first picture's";
        EXPECT_TRUE(undoChangesNothing()) << "what was done is another picture's";
        EXPECT_EQ(gCurrentImage.path, second);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0);
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);

        // A person who cancels keeps what is there.
        test::AnswerFile({});
        EXPECT_TRUE(RunCommand(kOpenImageCommand));
        EXPECT_EQ(gCurrentImage.path, first);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
        EXPECT_TRUE(HasPreview());

        // A text file under the name of a JPEG can't be decoded. The picture that is open must
        // stay, with its frame, when the switch fails.
        const std::string broken = first + ".broken.jpg";
        std::filesystem::copy_file(ResourceFolder() + "/strings/en.txt", broken);
        test::AnswerAlert(IDOK);
        EXPECT_EQ(OpenPicture(broken), SwitchResult::kFailed);
        // Also when it was sound last time.
        std::filesystem::resize_file(second, 100);
        test::AnswerAlert(IDOK);
        EXPECT_EQ(OpenPicture(second), SwitchResult::kFailed);
        EXPECT_EQ(gCurrentImage.path, first);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
    });
}

TEST_F(MainWindowTest, NothingHappensToTheOpenPictureUntilAnotherOneCanBeOpened) {
    const std::string path = CopySample("mine.jpg"), away = path + ".away";
    const std::string broken = m_home.Folder().File("broken.jpg");
    std::filesystem::copy_file(ResourceFolder() + "/strings/en.txt", broken);
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        // The path of the session file is noted while the picture is whole, to see later that the
        // failed opening has not exchanged it.
        const std::string store = gSessionFile.Path();
        // The open picture's file is out of reach while the chooser is cancelled. The preview has
        // to survive, so nothing may be read again or closed before another picture was chosen.
        std::filesystem::rename(path, away);
        test::AnswerFile({});
        EXPECT_TRUE(RunCommand(kOpenImageCommand));
        EXPECT_TRUE(HasPreview()) << "its file can't be read now";

        std::filesystem::rename(away, path);
        // The file on the disk is now a different picture from the one that was opened, and the
        // choice that follows is broken. Neither may make the session move to another store.
        ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate180));
        test::AnswerFile({broken});
        test::AnswerAlert(IDOK);
        EXPECT_TRUE(RunCommand(kOpenImageCommand));
        EXPECT_EQ(gSessionFile.Path(), store) << "it holds what was retouched";
    });
}

TEST_F(MainWindowTest, ShowsAFrameOnTheFullScreenAfterOtherWorkWasStopped) {
    RunSession([](HWND) {
        // Stands for work that was cancelled earlier. If the full screen took the mark for its
        // own, it would stop before it showed anything.
        SetProgressAborted(true);
        bool isShown = false;
        test::WhenModal([&](HWND view) {
            isShown = true;
            // The view is modal; without Escape the command would not return.
            test::Key(view, VK_ESCAPE);
        });
        EXPECT_TRUE(RunCommand(kFullScreenCommand));
        EXPECT_TRUE(isShown);
    });
}

TEST_F(MainWindowTest, PipettesAreForThePictureTheyWereTakenUpFor) {
    const std::string other = CopySample("other.jpg");
    RunSession([&](HWND) {
        RunCommand(kPipettesCommand);
        ASSERT_EQ(ActivePreviewTool(), PreviewTool::kFixedPipette);
        ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
        EXPECT_EQ(ActivePreviewTool(), PreviewTool::kFrames);
        // Takes the pipettes up again so that the session closes with them active. The next
        // session must begin with the frames all the same.
        RunCommand(kPipettesCommand);
    });
    RunSession([](HWND) { EXPECT_EQ(ActivePreviewTool(), PreviewTool::kFrames); });
}

TEST_F(MainWindowTest, AdjustsNewPicturesButNoneThatAPersonHasWorkedOn) {
    const std::string first = CopySample("first.jpg"), second = CopySample("second.jpg");
    const std::string third = CopySample("third.jpg");
    RunSession([&](HWND) {
        const auto shadow = [] { return CurrentFrame().toneBlocks[1].shadowPoint; };
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        // The files are copies of one sample, so without an adjustment they have the same shadow
        // point and can be compared with this value.
        const auto untouched = shadow();
        WritableGeneralSettings().autoAdjustOnOpen = 1;
        ASSERT_EQ(OpenPicture(second), SwitchResult::kSwitched);
        EXPECT_NE(shadow(), untouched);
        // The first picture was opened before the setting was switched on and has its stored
        // frame. Coming back to it must not adjust it now.
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        EXPECT_EQ(shadow(), untouched);

        // Ctrl and the full stop interrupt the reading of the preview. With only a part read, the
        // automatic adjustment has to be left out, even though the picture is new.
        test::KeysDown({VK_CONTROL, VK_OEM_PERIOD});
        ASSERT_EQ(OpenPicture(third), SwitchResult::kSwitched);
        test::KeysDown({});
        EXPECT_EQ(shadow(), untouched) << "a part says nothing about the rest";
    });
}

TEST_F(MainWindowTest, CancelStopsTheReadingOfThePreviewAlone) {
    RunSession([](HWND) {
        const HWND quit = GetDlgItem(GetControlPalette(), kQuitCommand);
        EXPECT_EQ(GetWindowText(quit), "Quit");
        {
            // While the preview is read the button in the palette changes from Quit to Cancel, and
            // it changes back when the block ends.
            const BusyTime busy(MainBusy::kReadingPreview);
            EXPECT_EQ(GetWindowText(quit), "Cancel");
            // Asked before the click, to show that the interruption comes from the click and not
            // from something left over.
            EXPECT_FALSE(PollPreviewInterrupt());
            test::Click(quit);
            EXPECT_TRUE(PollPreviewInterrupt());
        }
        {
            const BusyTime busy(MainBusy::kReadingPreview);
            test::KeysDown({VK_CONTROL, VK_OEM_PERIOD});
            EXPECT_TRUE(PollPreviewInterrupt());
            test::KeysDown({});
        }
        EXPECT_EQ(GetWindowText(quit), "Quit");
        // The click on the button has stopped the reading and must not have been taken for Quit as
        // well.
        EXPECT_TRUE(GetMainWindow());
    });
}

TEST_F(MainWindowTest, EachPictureKeepsItsKindOfOriginal) {
    const std::string print = CopySample("print.jpg");
    const std::string strips[] = {CopySample("strip1.jpg"), CopySample("strip2.jpg"),
                                  CopySample("strip3.jpg")};
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(print), SwitchResult::kSwitched);
        ASSERT_EQ(OpenPicture(strips[0]), SwitchResult::kSwitched);
        EXPECT_FALSE(gOriginalKind.transparent);
        // Saved while the first strip is open. The next new picture takes the kind over, whereas
        // the print, which was opened before, goes back to its own.
        ASSERT_TRUE(SaveSessionSettings({.transparent = true}, {}));
        // The next one of a series needs no further click.
        ASSERT_EQ(OpenPicture(strips[1]), SwitchResult::kSwitched);
        EXPECT_TRUE(gOriginalKind.transparent);
        ASSERT_EQ(OpenPicture(print), SwitchResult::kSwitched);
        EXPECT_FALSE(gOriginalKind.transparent);
        ASSERT_EQ(OpenPicture(strips[1]), SwitchResult::kSwitched);
        EXPECT_TRUE(gOriginalKind.transparent);
    });
    // The value in memory is cleared between the sessions, so the third strip, which is new, can
    // have got its kind only from what was stored.
    WritableOriginalKind() = {};  // as in a new process
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(strips[2]), SwitchResult::kSwitched);
        EXPECT_TRUE(gOriginalKind.transparent);
    });
}

TEST_F(MainWindowTest, EachPictureRemembersWhetherItIsANegative) {
    const std::string print = CopySample("print.jpg");
    const std::string strips[] = {CopySample("strip1.jpg"), CopySample("strip2.jpg")};
    // Opens the picture and then reads the setting, so a question here is also a switch. The order
    // of the calls matters, as a new picture takes over the mode of the one before it.
    const auto isNegative = [](const std::string& path) {
        EXPECT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        return gGeneralSettings.internalNegative != 0;
    };
    RunSession([&](HWND) {
        EXPECT_FALSE(isNegative(print));
        EXPECT_FALSE(isNegative(strips[0]));
        SetNegativeMode(true);
        EXPECT_TRUE(isNegative(strips[1])) << "the next one of a series needs no further click";
        EXPECT_FALSE(isNegative(print));
        EXPECT_TRUE(isNegative(strips[0]));
    });
    RunSession([&](HWND) {
        EXPECT_FALSE(isNegative(print));
        // Switched on and off again for the print. The second strip has its own answer from the
        // first session and must not follow this last one.
        SetNegativeMode(true);
        SetNegativeMode(false);
        EXPECT_TRUE(isNegative(strips[1]));
        EXPECT_FALSE(isNegative(print));
    });
}

TEST_F(MainWindowTest, AfterACrashThePictureStandsAsItsFramesDo) {
    constexpr int kTicks = 60;  // more than there are between two looks at what must be stored
    RunSession([&](HWND window) {
        RunCommand(kRotateCommand);
        const OrientationChoice turned = GetPreviewOrientation();
        // The timer is fired by hand, often enough that the regular saving takes place at least
        // once.
        for (int i = 0; i < kTicks; ++i) test::FireTimer(window, kOutlineTimer);
        // Clearing the orientation in memory stands for the crash. What is loaded next can come
        // only from the store, and it must match the rotation that the frames were given.
        SetPreviewOrientation({});
        LoadImageOrientation();
        EXPECT_EQ(GetPreviewOrientation(), turned);
        SetPreviewOrientation(turned);
    });
}

TEST_F(MainWindowTest, HotFoldersTakePicturesForWhatTheyAreHere) {
    RunSession([&](HWND) {
        for (const bool isNegative : {true, false}) {
            SetNegativeMode(isNegative);
            // The setting is deliberately made wrong, so that a call which left it alone would be
            // noticed. Loading the preferences has to put back the mode chosen here, for both
            // values.
            WritableGeneralSettings().internalNegative = !isNegative;
            LoadGeneralPreferences(HostPreferenceContext());
            EXPECT_EQ(gGeneralSettings.internalNegative != 0, isNegative);
            WritableGeneralSettings().internalNegative = !isNegative;
            // The same wrong value again, this time put right from the film kept in the session
            // file.
            UseFilmOfPicture(gSessionFile);
            EXPECT_EQ(gGeneralSettings.internalNegative != 0, isNegative) << "also after a crash";
        }
    });
}

TEST_F(MainWindowTest, TheQuestionAboutAProfileBeginsWithTheLastAnswer) {
    using namespace dialogs::assign_profile;
    InstallStandardProfile(StandardSpace::kSrgb);
    const std::string scans[] = {m_home.Folder().File("scan1.tif"),
                                 m_home.Folder().File("scan2.tif")};
    // These scans are written without a profile, which is why opening them asks for one.
    for (const std::string& scan : scans) test::WriteTiff(scan, test::TestPicture(60, 40, 3, 8));
    RunSession([&](HWND) {
        test::WhenModal([&](HWND dialog) {
            EXPECT_FALSE(IsItemChecked(dialog, kOther));
            test::Click(GetDlgItem(dialog, kOther));
            test::Click(GetDlgItem(dialog, kOk));
        });
        ASSERT_EQ(OpenPicture(scans[0]), SwitchResult::kSwitched);
        EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
        test::WhenModal([&](HWND dialog) {
            // The second question comes with the first answer already chosen, so OK alone gives
            // the same kind of profile.
            EXPECT_TRUE(IsItemChecked(dialog, kOther));
            test::Click(GetDlgItem(dialog, kOk));
        });
        ASSERT_EQ(OpenPicture(scans[1]), SwitchResult::kSwitched);
        EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
    });
}

TEST_F(MainWindowTest, BeginsWithoutTheSoftProofOfTheLastSession) {
    const std::string inks = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
    if (!std::filesystem::exists(inks)) GTEST_SKIP() << "no CMYK profile is installed";
    const std::string folder = *CreateProoftorchFolder();
    std::filesystem::copy_file(inks, folder + "ISO test.icc");
    // Four bytes for each of 20 by 10 pixels, 800 in all, with one value throughout: enough for a
    // CMYK picture that can be read.
    const std::vector<uint8_t> wedge(size_t{4} * 20 * 10, 40);
    WriteSimpleTiffFile(folder + "MK1.tif", InterleavedRows<const uint8_t>(wedge.data(), 20, 10, 4),
                        300, 300, {});
    SoftProofRecord choices;
    StoreText(choices.mediaWedge, "MK1.tif");
    StoreText(choices.referenceProfile, "ISO test.icc");
    choices.isActive = 1;
    // The first round leaves a proof that is ready, and the second must not find it active. The
    // proof object outlives a session, so it is cleared once more after the loop.
    for (int session = 0; session < 2; ++session) {
        RunSession([&](HWND) {
            EXPECT_FALSE(TheSoftProof().IsSoftProofActive());
            TheSoftProof().SetChoices(choices);
            TheSoftProof().FollowWorkingSpace(gGeneralSettings);
            EXPECT_TRUE(TheSoftProof().IsSoftProofReady());
        });
    }
    TheSoftProof().SetChoices({});
}

TEST_F(MainWindowTest, ThePanelForNegativesFollowsNewPictures) {
    constexpr int kMore = dialogs::negative::kMore, kMeasure = dialogs::expansion_page::kMeasureNow;
    const std::string strip = CopySample("strip.jpg");
    RunSession([&](HWND) {
        SetNegativeMode(true);
        // Makes a test for windows that contain a given control. The panel and its page are both
        // found by what is in them.
        const auto holds = [](int item) {
            return [item](HWND window) { return GetDlgItem(window, item) != nullptr; };
        };
        const std::vector<HWND> windows = CollectOwnWindows();
        const HWND panel = *std::ranges::find_if(windows, holds(kMore));
        test::Click(GetDlgItem(panel, kMore));
        ASSERT_EQ(OpenPicture(strip), SwitchResult::kSwitched);
        // The panel notices a new picture on its timer, which is fired here instead of waited for.
        // The pages are collected afterwards, so they are those that belong to the new picture.
        test::FireTimer(panel, kFollowTimer);
        const auto pages = ChildWindows(panel);
        const auto page = std::ranges::find_if(pages, holds(kMeasure));
        ASSERT_NE(page, pages.end());
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(*page, kMeasure)));
        SetNegativeMode(false);
    });
}

// Another program has scanned again into the same file.
TEST_F(MainWindowTest, ShowsAChangedPictureBeforeItIsProcessed) {
    const std::string path = CopySample("scan.jpg");
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        ASSERT_FALSE(IsCurrentImageChanged());
        int seconds = 0;
        for (const int command : {kProcessCommand, kPrintCommand, kFullScreenCommand}) {
            // The file's time moves on by 5, 10 and 15 seconds. Each command reads the changed
            // file again, so the next one needs a newer time to have something to notice.
            seconds += 5;
            std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() +
                                                       std::chrono::seconds(seconds));
            test::AnswerAlert(IDOK);
            EXPECT_TRUE(RunCommand(command));
            EXPECT_TRUE(test::LastAlert().starts_with("The file of this picture has changed."));
            // The alert has been answered and the picture read anew, so it counts as unchanged
            // before the next command is tried.
            EXPECT_FALSE(IsCurrentImageChanged()) << command;
            EXPECT_TRUE(HasPreview());
        }
    });
}

TEST(PreviewArea, WindowFollowsThePicture) {
    // The surround takes 50 pixels of the width and 40 of the height, and the preview is at least
    // 200 by 100. In the first case the window is 850 wide: 800 remain for the preview, half of
    // that is 400, and with 40 more the height is 440, so the bottom is at 540.
    const PreviewSurround surround{40, 10, 10, 30, {200, 100}};
    const RECT screen{0, 0, 2000, 1000};
    // Side edges and the corner let the width decide, top and bottom the height: 340 high leaves
    // 300, so 600 wide and 650 with the surround. The last case starts at 500 on a screen 1000
    // high, which leaves 460 for the preview, 920 for its width and 970 for the window.
    const struct {
        int edge;
        RECT dragged;
        RECT fitted;
    } cases[] = {
        // The other side follows the dragged one.
        {WMSZ_RIGHT, {100, 100, 950, 500}, {100, 100, 950, 540}},
        {WMSZ_BOTTOM, {100, 100, 950, 440}, {100, 100, 750, 440}},
        {WMSZ_LEFT, {100, 100, 950, 500}, {100, 100, 950, 540}},
        {WMSZ_TOP, {100, 100, 950, 440}, {100, 100, 750, 440}},
        {WMSZ_RIGHT + WMSZ_BOTTOM, {100, 100, 950, 300}, {100, 100, 950, 540}},
        // Not below the smallest preview, nor beyond the screen.
        {WMSZ_RIGHT, {100, 100, 160, 500}, {100, 100, 350, 240}},
        {WMSZ_RIGHT, {0, 500, 1850, 900}, {0, 500, 970, 1000}},
    };
    for (const auto& [edge, dragged, fitted] : cases) {
        const RECT result = FitWindowToProportions(dragged, edge, 0.5, surround, screen);
        EXPECT_TRUE(result == fitted) << edge << ": " << result.left << " " << result.top << " "
                                      << result.right << " " << result.bottom;
    }
}

TEST(ZoomMenu, OffersTheStepsAboveTheFullView) {
    using Steps = std::vector<int>;
    // The second number is the full view, and steps up to it are left out, here 18 itself. The
    // third is the largest zoom and closes the list even when it is no regular step, as 1000 is
    // after 800.
    EXPECT_EQ(ListZoomSteps({18, 18, 1000}), (Steps{25, 33, 50, 66, 100, 200, 400, 800, 1000}));
    // A first number between the steps, 150, is put in its place between 100 and 200.
    EXPECT_EQ(ListZoomSteps({150, 18, 400}), (Steps{25, 33, 50, 66, 100, 150, 200, 400}));
    // 66 is the full view and drops out, and 100, which is a regular step already, is not listed
    // twice.
    EXPECT_EQ(ListZoomSteps({100, 66, 200}), (Steps{100, 200}));
}

}  // namespace
}  // namespace qm
