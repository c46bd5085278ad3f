// A frame belongs to the pixels that it was made for. Whatever the person or another program does
// with the picture's file, it gives the same pixels by every way, or is refused with a text.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <random>
#include <set>
#include <utility>

#include "dialogs/changed_picture.h"
#include "dialogs/frame_page.h"
#include "dialogs/light_table.h"
#include "dialogs/picture_standard_page.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/number_text.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/batch/save_frames.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/jpeg_transform.h"
#include "engine/formats/tiff_directory.h"
#include "engine/frames/frame_orientation.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_numbers.h"
#include "engine/session/frame_snapshots.h"
#include "engine/source/current_image.h"
#include "engine/source/source_session.h"
#include "main_session.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/plain_picture.h"
#include "support/small_files.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/lighttable/light_table.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette.h"
#include "windows/raw/picture_settings.h"

namespace qm {
namespace {

// The two places share no pixel: the first covers 0.5 to 1.5 by 0.25 to 1 inch, the second 2 to 3
// by 1 to 2. So a test can tell which frame it got from its numbers as well as from its pixels.
constexpr DoubleRect kPlace{0.5, 0.25, 1, 0.75}, kElsewhere{2, 1, 1, 1};  // inches

// The tests take a reference from an untouched file, change the file, and compare what the same
// frame gives afterwards. Deliver writes a frame directly, while SaveJobOf and RunSavedJob take
// the way through a stored job. The two job helpers meet in the name "Job", so a run needs a save
// before it.
class ChangedFileTest : public MainWindowTest {
 protected:
    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    // The first plane is enough to compare places. The width goes in as well, because 60 by 40 and
    // 40 by 60 pixels give equally many samples. It is cut to one byte: 600 becomes 88 and 400
    // becomes 144.
    static std::vector<uint8_t> PixelsOf(const std::string& path) {
        const test::PlainPicture picture = test::ReadPlainPicture(path);
        std::vector<uint8_t> pixels = picture.planes[0];
        pixels.push_back(static_cast<uint8_t>(picture.width));
        return pixels;
    }
    // Takes a copy, so that setting the orientation to neutral leaves the caller's frame as it is.
    // Without that, a turn on the light table would give other pixels at the same place. Each call
    // writes to the same out.tif, so the pixels are read before the next one.
    std::vector<uint8_t> Deliver(FrameSettings frame) const {
        SetFrameOrientation(frame, {});
        EXPECT_EQ(WriteFrame(frame, OutputType::Tiff, File("out.tif")).problem, "");
        return PixelsOf(File("out.tif"));
    }
    // The entry keeps the frame as it is at this moment, and later changes to the current frame
    // don't reach the job. A failed ASSERT leaves just this helper, not the test that called it.
    void SaveJobOf(const FrameSettings& frame) const {
        Job job = MakeNewJob();
        job.output = {File("job"), OutputType::Tiff, {}};
        JobEntry entry = MakeEntry(frame, JobEntryKind::kFile);
        SetFrameOrientation(entry.Frame(), {});
        AddEntry(job, std::move(entry));
        ASSERT_TRUE(SaveJob(job, "Job"));
    }
    // One even grey, each with another time.
    static void Scan(const std::string& path, uint8_t light) {
        // The whole picture has the value of light in each sample, so one pixel tells which scan
        // it is. The time moves on by an amount that grows with light, since two files written in
        // quick succession could otherwise have the same one.
        test::WriteTaggedPicture(path, {}, 600, 400, std::vector<uint8_t>(600 * 400, light));
        SetFileModifiedTime(path, GetFileStatus(path)->modified + light * 1'000'000'000LL);
    }
    // Nothing when the entry was refused.
    static std::optional<std::vector<uint8_t>> RunSavedJob() {
        // Opens the stored job instead of using one in memory, so the entry goes through its file
        // as it would for a person. The run has to return true even if the entry fails: a refusal
        // belongs to the entry's status, and this is what becomes the empty result.
        auto job = OpenJob("Job");
        SetEntryOrientation(job->entries.front(), {});  // the light table may have turned it
        const std::vector<PlannedFile> plan = PlanJob(*job, ChooseAllEntries(*job));
        EXPECT_TRUE(RunJobEntries(*job, plan));
        if (job->entries.front().Status() == JobStatus::kFailed) return {};
        return PixelsOf(plan.front().path);
    }
};

// In the overview, where it is the only picture.
void TurnOnLightTable(int tool, int times = 1) {
    // The folder must hold one picture. With two, the wait below would end in a failure, which is
    // why tests keep theirs in "card".
    ShowLightTable();
    const LightTableWindow* const table = GetLightTableWindow();
    // One entry in the list isn't enough: it may still be that of a picture that the test has
    // removed since, so its file must exist too. The thumbnails have to be finished before the
    // tool is used.
    ASSERT_TRUE(test::PumpUntil([&] {
        const PictureView& pictures = table->Overview();
        return pictures.Count() == 1 && GetFileStatus(pictures[0].path) &&
               pictures.MissingThumbnails().empty();
    }));
    // Ctrl+A selects the picture, because the tools work on the selection. Each click then adds
    // one step, so three clicks on the rotate tool make three quarter turns.
    test::Key(GetDlgItem(table->Window(), dialogs::light_table::kOverview), 'A', MK_CONTROL);
    for (int i = 0; i < times; ++i) test::Click(GetDlgItem(table->Window(), tool));
    ToggleLightTable();
    test::Pump();
}

// Whether the frames are wanted on a picture that was edited, or is the next one of its name.
void AnswerWhetherToKeepFrames(int answer) {
    // Has to be called before whatever raises the question, since that call doesn't return until
    // the question is answered. The answer is captured by value because the handler runs after
    // this function has ended. IDOK keeps the frames, and IDCANCEL begins with the whole picture.
    test::WhenModal([answer](HWND question) { test::Click(GetDlgItem(question, answer)); });
}

// On whichever page.
HWND ItemOf(HWND window, int id) {
    // GetDlgItem finds direct children, but the items of a page lie deeper, so this goes through
    // the list of child windows. The result is null if no window has the id.
    const std::vector<HWND> items = ChildWindows(window);
    const auto found = std::ranges::find(items, id, GetDlgCtrlID);
    return found == items.end() ? HWND() : *found;
}

// Programs that write into a file leave a new time.
void ChangeFile(const std::string& path, const std::function<void(std::vector<uint8_t>&)>& change) {
    // The file has to exist, as the bytes are used without a check. A change that does nothing
    // still leaves a new time, which some tests want by itself.
    std::vector<uint8_t> bytes = *ReadWholeFile(path);
    change(bytes);
    ASSERT_TRUE(SaveFileAtomically(path, bytes));
    // Five seconds ahead of the clock, so the time differs from the old one even if the file was
    // made a moment ago.
    std::filesystem::last_write_time(
        path, std::filesystem::file_time_type::clock::now() + std::chrono::seconds(5));
}

// The bytes are those of a JFIF header that directly follows the start of the file: 14 and 15 hold
// the horizontal density, 16 and 17 the vertical one.
void HalveResolution(std::vector<uint8_t>& jpeg) {
    constexpr size_t kDensityX = 14, kDensityY = 16;
    // The high byte comes first, so 0 and 150 mean 150. No pixel changes, but at a lower density
    // the same pixels measure more inches: 600 of them are 2 inches at 300 and 4 inches at 150.
    for (const size_t at : {kDensityX, kDensityY}) jpeg[at] = 0, jpeg[at + 1] = 150;
}

// Each change is tried on four ways to the pixels: a direct write, the command in the main window,
// a job saved before the change, and undo. Those that still give a picture must give the pixels
// from before.
TEST_F(ChangedFileTest, GivesTheSamePixelsOrIsRefused) {
    struct Change {
        const char* name;
        std::function<void(const std::string& path)> make;
        bool isNoticed = false;  // "Process" shows the preview first
        // Means that the pixels themselves are arranged anew. A job must then refuse its entry,
        // whereas a change of inches alone can be followed, because the frame can be found again.
        bool isOtherPicture = false;
    };
    // Turns on the light table count as the person's own and leave both flags false. New inches
    // are noticed although the pixels are the same, since a frame measured in the old inches would
    // fall on other pixels.
    const Change changes[] = {
        {"nothing", [](const std::string&) {}},
        {"turned", [](const std::string&) { TurnOnLightTable(dialogs::light_table::kRotateTool); }},
        {"mirrored", [](const std::string&) { TurnOnLightTable(dialogs::light_table::kFlipTool); }},
        {"other inches", [](const std::string& path) { ChangeFile(path, HalveResolution); }, true},
        {"turned by another program",
         [](const std::string& path) {
             // Turns the pixels in the file and not just a tag. The empty change after it adds the
             // new time.
             ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
             ChangeFile(path, [](auto&) {});
         },
         true, true},
        {"turned by a program that keeps its time",
         [](const std::string& path) {
             // No new time is set here, and the turn has to be noticed all the same.
             ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
         },
         true, true},
    };
    std::filesystem::create_directory(File("card"));
    RunSession([&](HWND) {
        WritableGeneralSettings().saveFileToFile = 1;
        for (const Change& change : changes) {
            SCOPED_TRACE(change.name);
            const std::string path = CopySample("card/" + std::string(change.name) + ".jpg");
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            // The frame has no angle, so the three rectangles are equal.
            CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kPlace;
            CurrentFrame().rotationBaseRect = kPlace;
            // The reference is made while the file is untouched. The job and the snapshot also
            // have to be taken now, with kPlace, as both are compared with it later.
            const std::vector<uint8_t> before = Deliver(CurrentFrame());
            SaveJobOf(CurrentFrame());
            SaveFrameSnapshot();
            // Moves the frame away after the snapshot. If it stayed at kPlace, an undo that did
            // nothing would pass as well.
            CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kElsewhere;

            change.make(path);
            EXPECT_EQ(IsCurrentImageChanged(), change.isNoticed);
            // Writes with the frame as it stands, without a preview that could follow the file
            // first. So the write has to fail for each change that is noticed, even for new
            // inches.
            const WriteResult late = WriteFrame(CurrentFrame(), OutputType::Tiff, File("late.tif"));
            EXPECT_EQ(late.outcome == WriteResult::kFailed, change.isNoticed) << "in a batch";
            if (change.isNoticed) {
                test::AlertList alerts;
                // The question must have its answer waiting before the command runs. It isn't
                // counted among the alerts, of which just one is expected.
                if (change.isOtherPicture) AnswerWhetherToKeepFrames(IDOK);
                RunCommand(kProcessCommand);
                ASSERT_EQ(alerts.texts.size(), 1u);
                EXPECT_TRUE(alerts.texts[0].starts_with("The file of this picture has changed."));
                const RECT& shown = gFrameSource.preview.area;
                // Compares the pixels per inch across and down. A preview of 600 by 400 for 6 by 4
                // inches gives 100 both ways. The turned picture measures 4 by 6, and in the old
                // area it would give 150 and 67.
                EXPECT_NEAR(shown.right / gCurrentImage.width, shown.bottom / gCurrentImage.height,
                            2)
                    << "not stretched";
            }
            // The entry was saved before the change. It gives its pixels after new inches, but is
            // refused once the picture was turned by another program.
            const auto ofJob = RunSavedJob();
            EXPECT_EQ(ofJob.has_value(), !change.isOtherPicture);
            // The snapshot comes from before the change too. Its frame must at least lie inside
            // the picture as it is now, with a little room for rounding, and where the pixels are
            // the same it must cover exactly those of the reference.
            RunCommand(kUndoCommand);
            const DoubleRect& frame = CurrentFrame().frameRect;
            EXPECT_LE(frame.x + frame.width, gCurrentImage.width + 1e-6);
            EXPECT_LE(frame.y + frame.height, gCurrentImage.height + 1e-6);
            if (!change.isOtherPicture) {
                EXPECT_TRUE(ofJob == before);
                EXPECT_TRUE(Deliver(CurrentFrame()) == before);
            }
            // The light table of the next round waits for a folder with one picture.
            std::filesystem::remove(path);
        }
    });
}

// Also dialogs read it, after a change of settings.
TEST_F(ChangedFileTest, UndoFollowsWhoeverReadsThePreview) {
    // The snapshot is made in the old inches, and ShowPreview reads the new ones before undo is
    // used. Undo then has to convert what it brings back: at twice the inches, a frame at 0.5
    // returns at 1.
    const std::string path = CopySample("page.jpg");
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kPlace;
        CurrentFrame().rotationBaseRect = kPlace;
        SaveFrameSnapshot();
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kElsewhere;
        const double inches = gCurrentImage.width;
        ChangeFile(path, HalveResolution);
        ShowPreview();
        RunCommand(kUndoCommand);
        const double longer = gCurrentImage.width / inches;
        // Makes sure that the picture did grow. If the sample's density weren't changed by the
        // edit, the factor would be 1 and the two checks below would show nothing.
        EXPECT_GT(longer, 1.5);
        EXPECT_NEAR(CurrentFrame().frameRect.x, kPlace.x * longer, 1e-6);
        EXPECT_NEAR(CurrentFrame().frameRect.height, kPlace.height * longer, 1e-6);
    });
}

// Tools read the file again, so that nothing has changed any more.
TEST_F(ChangedFileTest, SaysSoWhenThePreviewHasFollowedAPictureThatWasTurned) {
    const std::string path = CopySample("page.jpg");
    RunSession([&](HWND) {
        WritableGeneralSettings().saveFileToFile = 1;
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kPlace;
        // Saved before the turn, so the session file describes the frames on the picture as it
        // stood. The last check asks about this same file.
        ASSERT_TRUE(SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind)));
        ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
        ChangeFile(path, [](auto&) {});
        // Reads the turned file, after which IsCurrentImageChanged finds no difference. The
        // command must speak up nevertheless, because the frames were drawn before the turn.
        ShowPreview();
        EXPECT_FALSE(IsCurrentImageChanged());
        const test::AlertList alerts;
        RunCommand(kProcessCommand);
        ASSERT_EQ(alerts.texts.size(), 1u);
        EXPECT_TRUE(alerts.texts[0].starts_with("The file of this picture has changed."));
        // Having told the person once, the command has settled the matter.
        EXPECT_FALSE(HaveFramesLostTheirPlace(gSessionFile, DescribeFramedPicture()));
    });
}

// The last turn counts, wherever it was made, and only once.
TEST_F(ChangedFileTest, StandsAsThePersonHasTurnedItLast) {
    std::filesystem::create_directory(File("card"));
    const std::string path = CopySample("card/a.jpg"), other = CopySample("other.jpg");
    // Both files are copied from samples, and the half turn gives this one pixels of its own.
    ASSERT_TRUE(RotateJpegLossless(other, JpegTransform::kRotate180)) << "another picture";
    const auto file = ReadWholeFile(path);
    RunSession([&](HWND) {
        // Opens the picture and returns its quarter turns. The frame and the preview each hold an
        // orientation, and they have to agree after each opening.
        const auto turnsOf = [](const std::string& picture) {
            EXPECT_EQ(OpenPicture(picture), SwitchResult::kSwitched);
            EXPECT_EQ(GetFrameOrientationChoice(CurrentFrame()), GetPreviewOrientation());
            return GetPreviewOrientation().rotation;
        };
        EXPECT_EQ(turnsOf(path), 0);
        TurnOnLightTable(dialogs::light_table::kRotateTool, 3);
        EXPECT_EQ(GetPreviewOrientation().rotation, 3);
        // Two more turns on top of three make five, which is one. The next opening of this picture
        // must find that one.
        RunCommand(kRotateCommand);
        RunCommand(kRotateCommand);
        EXPECT_EQ(turnsOf(other), 0);
        EXPECT_EQ(turnsOf(path), 1) << "turned in the main window";
        EXPECT_EQ(turnsOf(other), 0);
        // The light table counts on from its own three, and four turns are none. That replaces the
        // single turn of the main window; added to it, the result would be two.
        TurnOnLightTable(dialogs::light_table::kRotateTool, 1);
        EXPECT_EQ(turnsOf(path), 0) << "turned back to how the file stands";
        // The turns are kept beside the picture, so its bytes are the same as at the start.
        EXPECT_TRUE(ReadWholeFile(path) == file);
    });
}

// By the TIFF standard, 1 means upright, 6 a quarter turn clockwise to show it upright, and 8
// three of them. Just the tag differs from call to call.
void WriteWithOrientation(const std::string& path, int tag) {
    TiffDirectory tags;
    tags.SetTagFromInt(kTagOrientation, tag);
    test::WriteTaggedPicture(path, tags, 60, 40);
}

// Viewers turn a picture by its tag. Editors save it upright, with a tag that says so.
TEST_F(ChangedFileTest, StandsAsAnotherProgramHasTurnedIt) {
    const std::string path = File("a.tif"), other = CopySample("other.jpg");
    // Returns the turns found on opening, then adds one by hand and leaves for the other picture,
    // so that the next call meets a picture with a turn of its own.
    const auto turnsWithTag = [&](int tag) {
        WriteWithOrientation(path, tag);
        EXPECT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        EXPECT_EQ(GetFrameOrientationChoice(CurrentFrame()), GetPreviewOrientation());
        const int turns = GetPreviewOrientation().rotation;
        RunCommand(kRotateCommand);
        EXPECT_EQ(OpenPicture(other), SwitchResult::kSwitched);
        return turns;
    };
    RunSession([&](HWND) {
        // A picture without a profile would otherwise raise a question on opening, and nothing
        // here answers it.
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        // Tag 6 gives one turn, and by hand it becomes two, which stays while the tag is the same.
        // Tag 1 is news from another program, so it starts again from zero instead of adding to
        // the three made by then. Tag 8 does likewise and gives three.
        EXPECT_EQ(turnsWithTag(6), 1);
        EXPECT_EQ(turnsWithTag(6), 2) << "turned by hand";
        EXPECT_EQ(turnsWithTag(1), 0);
        EXPECT_EQ(turnsWithTag(1), 1) << "turned by hand";
        EXPECT_EQ(turnsWithTag(8), 3);
    });
}

TEST_F(ChangedFileTest, StandsAsAnotherProgramHasTurnedItWhileItWasOpen) {
    const std::string path = File("a.tif");
    const auto turnsNow = [] { return GetPreviewOrientation().rotation; };
    WriteWithOrientation(path, 1);
    RunSession([&](HWND) {
        WritableGeneralSettings().saveFileToFile = 1;
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        WriteWithOrientation(path, 6);
        // Moves the time on, as both files are written within moments and have the same size.
        SetFileModifiedTime(path, GetFileStatus(path)->modified + 5'000'000'000);
        const test::AlertList alerts;
        RunCommand(kProcessCommand);
        EXPECT_EQ(turnsNow(), 1);
        // Written last, so that the session ends with a picture turned once while its file already
        // asks for three.
        WriteWithOrientation(path, 8);
    });
    // Puts another host in place for one session and keeps the signature of the main program,
    // which the next session needs again.
    const uint32_t mainProgram = std::exchange(m_hostSignature, MakeFourCharCode("RKAp"));
    RunSession([](HWND) {});  // the light table alone
    m_hostSignature = mainProgram;
    // No picture is opened here: the session brings back its last one. The session of the light
    // table in between must not have hidden that the tag is a new one.
    RunSession([&](HWND) { EXPECT_EQ(turnsNow(), 3); });
}

// Also those that were made without a main window.
TEST_F(ChangedFileTest, TurnsOfTheLightTableWaitUntilThePictureIsOpened) {
    std::filesystem::create_directory(File("card"));
    const std::string path = CopySample("card/a.jpg"), other = CopySample("other.jpg");
    const auto file = ReadWholeFile(path);
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        SaveJobOf(CurrentFrame());  // so that the file has to stay as it is
        // Showing it while this picture is open leads it to "card". It stays there when the other
        // picture is opened, so the turn below goes to a picture that isn't open.
        ShowLightTable();           // with the folder of this picture
        ToggleLightTable();
        ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
        TurnOnLightTable(dialogs::light_table::kRotateTool);
    });
    const uint32_t mainProgram = std::exchange(m_hostSignature, MakeFourCharCode("RKAp"));
    // Two more turns, without a main window to take them. Together with the one from before they
    // make three.
    RunSession([](HWND) { TurnOnLightTable(dialogs::light_table::kRotateTool, 2); });
    m_hostSignature = mainProgram;
    // Reduced, because an orientation can be written in more than one way and the comparison goes
    // by its parts.
    const Orientation turned = ReduceOrientation({.rotation = 3});
    RunSession([&](HWND) {
        ShowLightTable();
        EXPECT_EQ(GetLightTableWindow()->Overview()[0].GetTurn(), turned);
        ToggleLightTable();
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentOrientation(), turned);
        // A fourth quarter turn brings the picture back to upright. If the three waiting turns
        // were applied again in the next session, it wouldn't open upright.
        RunCommand(kRotateCommand);
        ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
    });
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentOrientation(), Orientation()) << "it comes only once";
    });
    EXPECT_TRUE(ReadWholeFile(path) == file);
}

// Memory cards of a camera appear at the same place, and so do their pictures.
TEST_F(ChangedFileTest, LeavesTheFramesOfACardAloneWhenAnotherOneIsInItsPlace) {
    std::filesystem::create_directory(File("card"));
    const std::string path = File("card/DSC_0001.tif"), other = CopySample("other.jpg");
    // Each card has a picture of the same name, size and resolution. At 100 pixels per inch it
    // measures 6 by 4 inches, so both places fit. The time taken tells them apart without asking
    // the person, and the last digit of it gives the grey: 49 for '1' and 50 for '2'.
    const auto insertCard = [&](const std::string& taken) {
        constexpr int kTimeTaken = 36867;
        TiffDirectory tags;
        tags.SetTagFromInt(kTagXResolution, 100);
        tags.SetTagFromInt(kTagYResolution, 100);
        tags.SetTagText(kTimeTaken, taken);
        const std::vector<uint8_t> samples(600 * 400, static_cast<uint8_t>(taken.back()));
        test::WriteTaggedPicture(path, tags, 600, 400, samples);
    };
    // Opening another picture also puts away the frames of the one before, so the tests use this
    // to leave a picture as well.
    const auto frameOf = [](const std::string& picture) {
        EXPECT_EQ(OpenPicture(picture), SwitchResult::kSwitched);
        return CurrentFrame().frameRect;
    };
    const auto place = [](const DoubleRect& rect) {
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = rect;
        CurrentFrame().rotationBaseRect = rect;
    };
    const std::string first = "2026:12:27 08:00:01", second = "2026:12:27 12:00:02";
    insertCard(first);
    RunSession([&](HWND) {
        WritableGeneralSettings().saveFileToFile = 1;
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        frameOf(path);
        place(kPlace);
        insertCard(second);
        test::AlertList alerts;
        // The command finds the second card, says so once and shows its picture. After that the
        // file and the preview agree again.
        RunCommand(kProcessCommand);
        EXPECT_EQ(alerts.texts.size(), 1u);
        EXPECT_FALSE(IsCurrentImageChanged());
        // The frame of the first card must have been kept when the second one took its place,
        // although no other picture was opened in between.
        insertCard(first);
        ZoomToCurrentFrame();
        EXPECT_EQ(CurrentFrame().frameRect, kPlace);
        insertCard(second);
        ZoomToCurrentFrame();
        // From here each card has a frame of its own under the same path.
        place(kElsewhere);
        frameOf(other);
        insertCard(first);
        EXPECT_EQ(frameOf(path), kPlace);
        // Tools show the preview by themselves while they are open.
        insertCard(second);
        // Neither may load the second card's picture under the frame of the first. They stop, keep
        // the old preview, and leave the change to be noticed by a command that can exchange the
        // frames too.
        for (const auto show : {ShowPreview, RebuildPreview}) {
            EXPECT_EQ(show({}), PreviewResult::kInterrupted);
            EXPECT_TRUE(HasPreview());
            EXPECT_TRUE(IsCurrentImageChanged());
        }
        // The current frame is still that of the first card, while the second one lies at its
        // path. So the job is refused now and runs further down, once the first card is back.
        SaveJobOf(CurrentFrame());
        EXPECT_FALSE(RunSavedJob()) << "with the picture of the other card";
        ZoomToCurrentFrame();
        EXPECT_EQ(CurrentFrame().frameRect, kElsewhere);
        insertCard(first);
        EXPECT_TRUE(RunSavedJob());
        EXPECT_EQ(frameOf(path), kPlace);
        frameOf(other);
        insertCard(second);
        EXPECT_EQ(frameOf(path), kElsewhere);
    });
}

// Scanning programs begin their numbers anew while the last scan is still open.
TEST_F(ChangedFileTest, AsksWhoseTheFramesAreWhenTheNextScanTakesThePlaceOfTheOpenOne) {
    const std::string path = File("Scan1.tif");
    Scan(path, 1);
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        // A scan without a resolution tag has a size that the test doesn't assume, so the frame is
        // a half of whatever it measures.
        const DoubleRect whole = CurrentFrame().frameRect;
        const DoubleRect place{0, 0, whole.width / 2, whole.height / 2};
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = place;
        CurrentFrame().rotationBaseRect = place;
        Scan(path, 2);
        // These scans have no time taken that could settle whose the frames are. OK says that it
        // is the same picture, edited, and the frame stays.
        AnswerWhetherToKeepFrames(IDOK);
        ZoomToCurrentFrame();
        EXPECT_EQ(CurrentFrame().frameRect, place);
        Scan(path, 3);
        // Cancel says that it is the next scan, which begins with the whole picture. The frame
        // drawn before is put aside, not lost.
        AnswerWhetherToKeepFrames(IDCANCEL);
        ZoomToCurrentFrame();
        EXPECT_EQ(CurrentFrame().frameRect, whole);
        // An empty answer closes the file dialog without a choice.
        test::AnswerFile({});
        EXPECT_EQ(SwitchMode({}), SwitchResult::kKept)
            << "who chooses no other picture isn't asked about this one again";
        Scan(path, 2);
        ZoomToCurrentFrame();
        EXPECT_EQ(CurrentFrame().frameRect, place) << "it came back";
    });
}

TEST_F(ChangedFileTest, AsksOnceAboutEachScanAndAnewWhenItHasChangedAgain) {
    const std::string paths[] = {File("Scan1.tif"), File("Scan2.tif"), File("Scan3.tif")};
    const std::string elsewhere = CopySample("elsewhere.jpg");
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        // Used alone, it also stands for a visit without a question, as no answer is prepared for
        // one.
        const auto visit = [&](const std::string& path) {
            EXPECT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            const double width = CurrentFrame().frameRect.width;
            EXPECT_EQ(OpenPicture(elsewhere), SwitchResult::kSwitched);
            return width;
        };
        const auto drawFrame = [&](const std::string& path, double width) {
            EXPECT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            DoubleRect frame = CurrentFrame().frameRect;
            frame.width = width;
            CurrentFrame().frameRect = CurrentFrame().unrotatedRect = frame;
            CurrentFrame().rotationBaseRect = frame;
            EXPECT_EQ(OpenPicture(elsewhere), SwitchResult::kSwitched);
        };
        // Prepares the answer, visits the picture and insists that the question came. With
        // isForFolder the answer is also given for the other pictures of the folder.
        const auto visitAndAnswer = [&](const std::string& path, int answer, bool isForFolder) {
            bool wasAsked = false;
            test::WhenModal([&](HWND question) {
                wasAsked = true;
                if (isForFolder) test::ClickItem(question, dialogs::changed_picture::kForFolder);
                test::Click(GetDlgItem(question, answer));
            });
            const double width = visit(path);
            EXPECT_TRUE(wasAsked) << path;
            return width;
        };
        Scan(paths[0], 1);
        const double whole = visit(paths[0]), half = whole / 2, third = whole / 3;
        uint8_t light = 1;
        // Each file gets a frame on one scan and is then replaced by another while a different
        // picture is open. With ++light no two scans are alike: 2 and 3 for the first file, 4 and
        // 5 for the second, 6 and 7 for the third.
        for (const std::string& path : paths) {
            Scan(path, ++light);
            drawFrame(path, half);
            Scan(path, ++light);
        }
        EXPECT_NEAR(visitAndAnswer(paths[0], IDCANCEL, false), whole, 1e-6);
        EXPECT_NEAR(visit(paths[0]), whole, 1e-6);
        // Given for the folder, this answer also serves the third file, which then opens with its
        // half frame. It doesn't reach back to the first one, which was answered by itself.
        EXPECT_NEAR(visitAndAnswer(paths[1], IDOK, true), half, 1e-6);
        EXPECT_NEAR(visit(paths[2]), half, 1e-6);
        EXPECT_NEAR(visit(paths[0]), whole, 1e-6) << "it has an answer of its own";

        // A new frame and a new scan make a new question, even though the folder had its answer.
        // The same happens once more below, with the opposite answer.
        drawFrame(paths[2], third);
        Scan(paths[2], ++light);
        EXPECT_NEAR(visitAndAnswer(paths[2], IDCANCEL, true), whole, 1e-6) << "the next scan";
        drawFrame(paths[2], third);
        Scan(paths[2], ++light);
        EXPECT_NEAR(visitAndAnswer(paths[2], IDOK, false), third, 1e-6) << "edited";
    });
}

TEST_F(ChangedFileTest, ThePaletteTellsTheSizeOfAPhotographThatWasMadeSmaller) {
    const std::string path = File("photograph.tif");
    const auto save = [&](int32_t width, int32_t height) {
        test::TestPicture picture(width, height, 3, 8);
        picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
        test::WriteTiff(path, picture);
        // The wider picture gets the larger addition, so the two times are far apart.
        SetFileModifiedTime(path, GetFileStatus(path)->modified + width * 1'000'000'000LL);
    };
    const auto shown = [] {
        return GetWindowText(ItemOf(GetControlPalette(), dialogs::frame_page::kMegabytes));
    };
    save(1500, 1000);
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        PlaceFrame(CurrentFrame(), kPlace);
        // The text is read from an item of this page, so the page has to be in front first.
        SelectPaletteTab(PalettePage::kFrame);
        const std::string before = shown();
        // Half of each side, a quarter of the pixels. Nobody touches the palette afterwards:
        // showing the preview has to renew its text.
        save(750, 500);
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        EXPECT_EQ(shown(), FormatDecimal(GetFrameMegabytes(CurrentFrame()), 2));
        // Without this, a size that happened to stay the same would let an old text pass.
        EXPECT_NE(shown(), before);
    });
}

TEST_F(ChangedFileTest, ShowsTheOpenPictureAgainWhenTheDiskGetsFullDuringTheQuestion) {
    const std::string path = File("Scan1.tif"), open = CopySample("open.jpg");
    Scan(path, 1);
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        // There has to be a frame of the person's own, or the new scan would raise no question
        // about it.
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kPlace;
        ASSERT_EQ(OpenPicture(open), SwitchResult::kSwitched);
        Scan(path, 2);
        // The limit has to begin in the middle of the question, which is inside OpenPicture, and
        // end before the checks. An optional lets the handler start it and the test stop it.
        std::optional<test::SmallFiles> full;
        test::WhenModal([&](HWND question) {
            full.emplace(100);
            // The failure brings an alert after the question is closed, so its answer has to be
            // prepared before the click.
            test::AnswerAlert(IDOK);
            test::Click(GetDlgItem(question, IDOK));
        });
        EXPECT_EQ(OpenPicture(path), SwitchResult::kFailed);
        // Holds just if the question was asked, because the handler is what fills it.
        EXPECT_TRUE(full);
        full.reset();
        EXPECT_EQ(gCurrentImage.path, open);
        EXPECT_TRUE(HasPreview());
    });
}

TEST_F(ChangedFileTest, ShowsThePictureThatAPersonIsAskedAbout) {
    const std::string path = File("Scan1.tif");
    // One pixel in the middle is enough for an even grey. The title is checked too, since picture
    // and name could change at different moments.
    const auto expectShown = [&](int light) {
        RECT room{};
        GetClientRect(PreviewItem(), &room);
        const COLORREF shown = test::PixelOf(PreviewItem(), {room.right / 2, room.bottom / 2});
        EXPECT_NEAR(GetGValue(shown), light, 2);
        EXPECT_TRUE(GetWindowText(GetMainWindow()).ends_with(" Scan1.tif"));
    };
    const auto isFrameTold = [] {
        return IsWindowVisible(ItemOf(GetControlPalette(), dialogs::frame_page::kOriginalWidth));
    };
    // Looks along one row near the top and one near the bottom, two pixels inside the edge. A plot
    // without a histogram shows one colour there.
    const auto isHistogramShown = [] {
        const HWND plot =
            ItemOf(PictureSettingsWindow(), dialogs::picture_standard_page::kHistogram);
        RECT room{};
        GetClientRect(plot, &room);
        std::set<COLORREF> colors;
        for (int x = 2; x < room.right - 2; ++x) {
            for (const int y : {2, room.bottom - 3}) colors.insert(test::PixelOf(plot, {x, y}));
        }
        return colors.size() > 1;
    };
    const std::string other = CopySample("other.jpg");
    int questions = 0;
    const auto openAndAnswer = [&](int light) {
        Scan(path, static_cast<uint8_t>(light));
        // Runs while OpenPicture is waiting. By then the new picture must be visible, but its
        // frame and histogram aren't settled, and the old ones would be mistaken for them.
        test::WhenModal([&, light](HWND question) {
            ++questions;
            expectShown(light);
            EXPECT_FALSE(isFrameTold()) << "it is that of the picture before";
            EXPECT_FALSE(isHistogramShown()) << "likewise";
            test::Key(question, VK_RETURN);
        });
        EXPECT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        EXPECT_TRUE(isFrameTold());
    };
    RunSession([&](HWND) {
        SelectPaletteTab(PalettePage::kFrame);
        openAndAnswer(60);  // which profile it gets
        // From here a missing profile raises no question, so the second one can just be about the
        // frames.
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = kPlace;
        ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
        // The histogram of the other picture has to be there first. Otherwise its absence during
        // the question wouldn't show that it was taken away.
        ASSERT_TRUE(test::PumpUntil(isHistogramShown));
        openAndAnswer(200);  // whose its frames are
        EXPECT_EQ(questions, 2);
        expectShown(200);
        EXPECT_TRUE(test::PumpUntil(isHistogramShown));
    });
}

// The film base follows from a few pixels, and a preview has other ones in another window.
TEST_F(ChangedFileTest, NegativesKeepTheirColoursWhenTheyAreOpenedAgain) {
    const std::string other = CopySample("other.jpg");
    const auto scan = [&](int bits, double light) {
        test::TestPicture film(900, 600, 3, bits);
        film.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
        // A fixed seed gives the same grain at each call, so two scans differ in brightness alone.
        // The third power makes most samples dark with a few light ones: 0.5 becomes 0.125, which
        // is 31 in 8 bits. A film base taken from so few pixels depends on which of them a preview
        // contains.
        std::minstd_rand grain(7);
        for (uint16_t& sample : film.samples)
            sample = static_cast<uint16_t>(light * std::pow(double(grain()) / grain.max(), 3) *
                                           ((1 << bits) - 1));
        const std::string path = File(std::to_string(bits) + ".tif");
        test::WriteTiff(path, film);
        return path;
    };
    RunSession([&](HWND window) {
        WritableGeneralSettings().internalNegative = 1;
        // Shrinks by 250 in each round, to 650 and then 400, so each depth is opened again in a
        // window of another size.
        int width = 900;
        for (const int bits : {16, 8}) {
            SCOPED_TRACE(bits);
            const std::string path = scan(bits, 1);
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            const FrameSettings before = CurrentFrame();
            // Copied into a std::array, because built-in arrays can be neither copied by
            // assignment nor compared by value.
            const auto levels = std::to_array(gGeneralSettings.filmBasePairs);
            ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
            width -= 250;
            MoveWindow(window, 0, 0, width, width * 3 / 4);
            // MoveWindow doesn't send this message, which normally tells a window that the person
            // has finished resizing it.
            SendMessage(window, WM_EXITSIZEMOVE);
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            EXPECT_EQ(CurrentFrame().filmMask, before.filmMask);
            EXPECT_EQ(CurrentFrame().filmChannelFactors, before.filmChannelFactors);
            EXPECT_EQ(std::to_array(gGeneralSettings.filmBasePairs), levels);

            ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
            // Half as light, under the same path. Keeping the old film base would be wrong now, so
            // this is the limit of what the checks above ask for.
            scan(bits, 0.5);
            SetFileModifiedTime(path, GetFileStatus(path)->modified + 5'000'000'000);
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            // The film base is looked for in the frame at 16 bits and in the general settings at
            // 8. The light was halved, so a tenth less is a mild demand that leaves room for
            // differences in the preview.
            const bool isDarker = bits == 16 ? CurrentFrame().filmMask[3] < 0.9 * before.filmMask[3]
                                             : gGeneralSettings.filmBasePairs[3] < 0.9 * levels[3];
            EXPECT_TRUE(isDarker) << "it was scanned anew";
        }
    });
}

}  // namespace
}  // namespace qm
