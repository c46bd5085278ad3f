/*
 * Drives the job window the way a person would, with commands, clicks, keys and dialogs, and
 * checks the job, the written files and the alerts that come of it. A test runs its steps inside
 * RunSession and looks at the global gJob, which the window and the tests share with the frame
 * list and the general settings. Answers to dialogs, alerts, menus and file choosers are queued
 * before the step that opens them, because that step doesn't return until they are closed. A
 * changed job raises a question when the program ends, so a test clears isModified or drops gJob
 * before its session closes, unless that question is what it is after.
 */
#include "windows/batch/jobs/job_window.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <utility>

#include "dialogs/alert.h"
#include "dialogs/assistant.h"
#include "dialogs/copy_settings.h"
#include "dialogs/frame_page.h"
#include "dialogs/general_options.h"
#include "dialogs/jobs.h"
#include "dialogs/missing_picture.h"
#include "dialogs/multi_job.h"
#include "dialogs/processing_options.h"
#include "engine/base/alerts.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/session_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/tiff_directory.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/settings_sets.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/image_options.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/units.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/session_view.h"
#include "job_session.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/raw_fixture.h"
#include "support/scan_scene.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/jobs/job_additions.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_lines.h"
#include "windows/batch/jobs/job_menu.h"
#include "windows/batch/jobs/multi_job_dialog.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/commands.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/palette/palette.h"
#include "windows/main/preview/preview_cursor.h"

namespace qm {
using namespace dialogs::jobs;
namespace {

// Adds to the session fixture a way to set the selection of the list and a job of two entries to
// begin with. Both helpers work on the running window, so they belong inside RunSession, after the
// main window has been made.
class JobWindowTest : public JobWindowSession {
 protected:
    // gJob is global and outlives a test. One that stops at a failed ASSERT would otherwise hand
    // its job on to the next.
    ~JobWindowTest() override { gJob.reset(); }

    static void Select(const std::vector<int>& wanted) {
        const HWND list = GetDlgItem(GetJobWindow(), kEntries);
        for (int line = 0; line < CountLines(GetJobWindow(), kEntries); ++line) {
            const bool isWanted = std::ranges::find(wanted, line) != wanted.end();
            // Control makes the click turn over one line and leave the others, where a plain click
            // would begin a new selection.
            if (IsLineSelected(GetJobWindow(), kEntries, line) != isWanted)
                test::Click(list, {20, line * GetJobLineHeight(list) + 10}, VK_LBUTTON, MK_CONTROL);
        }
    }
    // Opens the job window and fills the job with two entries of the open picture. The second
    // frame is a copy that is lent to the frame list for the adding, so both entries start with
    // the same settings, and the job is marked as modified afterwards.
    static void OpenWithEntries() {
        RunCommand(kJobsCommand);
        gFrameList.push_back(CurrentFrame());
        // Has to be queued before the button is pressed, as the press comes back when the dialog
        // has been closed.
        test::WhenModal([](HWND dialog) {
            EXPECT_EQ(GetDialogId(dialog), dialogs::processing_options::kDialog);
            // The frames keep their tones unless the person asks for others.
            EXPECT_FALSE(IsItemChecked(dialog, dialogs::processing_options::kAdjusts));
            test::ClickItem(dialog, IDOK);
        });
        Press(kAddAllFrames);
        ASSERT_TRUE(gJob);
        ASSERT_EQ(gJob->entries.size(), 2);
        // The picture gets back the single frame it had; the entries hold frames of their own by
        // now.
        gFrameList.pop_back();
    }
};

// As when it is chosen in the main window.
TEST_F(JobWindowTest, ASettingGivesAsManyPixelsOnThePictureOfAnotherCamera) {
    // The setting is saved as if it came from a picture with a resolution of 72. To give as many
    // pixels on the open picture the scale has to grow with the resolution: at 300 it would be 12
    // * 300 / 72 = 50.
    RunSession([](HWND) {
        FrameSettings set = CurrentFrame();
        set.lockPixelDimension = 0;
        set.scaleX = set.scaleY = 12;
        FramedPicture other = DescribeFramedPicture();
        // Keeps the resolution of the open picture for the expectation below while the description
        // gets 72 in its place.
        const int32_t resolution = std::exchange(other.xResolution, 72);
        other.yResolution = 72;
        ASSERT_TRUE(SaveSettingsSet(gPreferenceFile, "Passport", set, other));
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) {
            // The saved setting comes third in the list, at index 2. The name is checked next, so
            // that a change in the order of the list doesn't go unnoticed.
            test::ChooseEntry(dialog, dialogs::processing_options::kSettings, 2);
            EXPECT_EQ(GetItemText(dialog, dialogs::processing_options::kSettings), "Passport");
            test::ClickItem(dialog, IDOK);
        });
        Press(kAddAllFrames);
        EXPECT_NEAR(gJob->entries.front().Frame().scaleX, 12 * resolution / 72.0, 0.01);
    });
}

// "Keep original resolution" is on from the start.
TEST_F(JobWindowTest, ASettingGivesDroppedPicturesTheSizeThatPeopleChose) {
    // Both pictures claim a resolution of 72 and differ in width alone. The scan of 300 pixels
    // would be about 4.2 inches wide, which can be believed; the other one of 3000 would be about
    // 41.7 inches, which can't.
    const std::string scan = m_home.Folder().File("scan.tif"),
                      phone = m_home.Folder().File("p.tif");
    const auto write = [](const std::string& path, int width) {
        TiffDirectory tags;
        for (const uint16_t tag : {kTagXResolution, kTagYResolution}) tags.SetTagFromInt(tag, 72);
        test::WriteTaggedPicture(path, tags, width, 20, std::vector<uint8_t>(width * 20, 90));
    };
    write(scan, 300);
    write(phone, 3000);
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        // Saves the setting, drops one picture with it and returns the scale its entry got. The
        // unit is set before the dialog comes, since it decides between the same size in print and
        // the same number of pixels.
        const auto add = [](const std::string& path, int unit) {
            CurrentImage image;
            EXPECT_EQ(DescribeImageFile(path, image), kNoImageError);
            FrameSettings set = CurrentFrame();
            set.lockPixelDimension = 0;
            set.scaleX = set.scaleY = 12;
            // The setting has four times the resolution of the pictures, so keeping the pixels
            // turns a scale of 12 into 12 * 288 / 72 = 48, while keeping the size in print leaves
            // it at 12.
            set.inputResolution = 288;
            SaveSettingsSet(gPreferenceFile, "Web", set, DescribeFramedPicture(image));
            WritableGeneralSettings().generalMeasureUnits = static_cast<uint8_t>(unit);
            test::WhenModal([](HWND dialog) {
                test::ChooseEntry(dialog, dialogs::processing_options::kSettings, 2);
                test::ClickItem(dialog, IDOK);
            });
            // The job window has made a job when it was opened, which is why gJob can be
            // dereferenced here.
            EXPECT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {path}}, *gJob));
            const FrameSettings frame = gJob->entries.back().Frame();
            // The entry keeps the resolution of its own picture in each case; the 288 of the
            // setting must not be taken over.
            EXPECT_EQ(frame.inputResolution, 72);
            return frame.scaleX;
        };
        EXPECT_FLOAT_EQ(add(scan, 0), 12) << "as large in print";
        EXPECT_FLOAT_EQ(add(scan, kPixelUnit), 48) << "as many pixels";
        EXPECT_FLOAT_EQ(add(phone, 0), 48) << "its inches mean nothing";
        // Adding has marked the job as modified. Without this the end of the session would ask
        // whether to save it.
        gJob->isModified = false;
    });
}

// A color picture may have its tones corrected in its color channels, which a grey scan doesn't
// use. The corrections have to arrive in the master tone instead of being lost.
TEST_F(JobWindowTest, ASettingFromAColorPictureGivesGreyScansItsTones) {
    const std::string scan = m_home.Folder().File("grey.tif");
    test::WriteTiff(scan, test::TestPicture(40, 30, 1, 8), 300);
    RunSession([&](HWND) {
        // The blocks from kRedTone to the last one get the same contrast, so there is one value
        // that the grey scan can take over: 20, which is looked for in kMasterTone below.
        FrameSettings set = CurrentFrame();
        for (ToneChannelBlock& block : std::span(set.toneBlocks).subspan(kRedTone))
            block.contrast = 20;
        ASSERT_TRUE(SaveSettingsSet(gPreferenceFile, "Letters", set, DescribeFramedPicture()));
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) {
            using namespace dialogs::processing_options;
            // For dropped pictures the adjustment is on at first, unlike for the frames in
            // OpenWithEntries. Choosing a setting has to turn it off, or the measured tones would
            // replace those of the setting. The state is therefore looked at before and after the
            // choice.
            EXPECT_TRUE(IsItemChecked(dialog, kAdjusts));
            test::ChooseEntry(dialog, kSettings, 2);
            EXPECT_FALSE(IsItemChecked(dialog, kAdjusts)) << "it would take their place";
            test::ClickItem(dialog, IDOK);
        });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {scan}}, *gJob));
        const FrameSettings& frame = gJob->entries.back().Frame();
        // Makes sure that the picture was taken as a grey one, as the next check would mean little
        // for a color picture.
        EXPECT_NE(frame.imageKind, kColorImageKind);
        EXPECT_EQ(frame.toneBlocks[kMasterTone].contrast, 20);
        gJob->isModified = false;
    });
}

// The other direction of the test before: the person has already turned the adjustment off, and
// choosing a setting must not turn it on again.
TEST_F(JobWindowTest, ASettingAdjustsNoPicturesAgainstThePersonsWish) {
    const std::string scan = m_home.Folder().File("scan.tif");
    test::WriteTiff(scan, test::TestPicture(40, 30, 3, 8), 300);
    RunSession([&](HWND) {
        ASSERT_TRUE(SaveSettingsSet(gPreferenceFile, "Web", CurrentFrame(), {}));
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) {
            using namespace dialogs::processing_options;
            // The box is ticked when the dialog opens, so this click clears it. It comes before
            // the choice of the setting, because the order of the two is what is tested.
            test::ClickItem(dialog, kAdjusts);
            test::ChooseEntry(dialog, kSettings, 2);
            EXPECT_FALSE(IsItemChecked(dialog, kAdjusts));
            test::ClickItem(dialog, IDOK);
        });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {scan}}, *gJob));
        // The entry carries the choice with it, and it is read again when the job runs. A look at
        // the check box alone wouldn't show that it was stored.
        EXPECT_EQ(gJob->entries.back().settings.extras.adjusts, 0);
        gJob->isModified = false;
    });
}

// Follows one edit from its start to its end: saving with and without changes, copying to another
// entry, the question about unsaved changes, and the return of the open picture.
TEST_F(JobWindowTest, EditsAnEntryAndGivesTheMainWindowBack) {
    RunSession([](HWND) {
        OpenWithEntries();
        const FrameSettings before = CurrentFrame();
        // The address of the display is kept, not its contents. The same address at the end shows
        // that the display of the open picture was set aside and put back, not made anew.
        const uint8_t* const display = PreviewDisplay().Block();
        Select({1});
        // The button works both ways: it begins the edit of the selected entry, and pressed again
        // it ends it.
        Press(kEditEntry);
        ASSERT_TRUE(IsEditingJobEntry());
        EXPECT_TRUE(HasPreview());
        EXPECT_EQ(GetEditedEntry(), 1);
        // It was written before; as it is now it waits again.
        gJob->entries[1].settings.status = JobStatus::kDone;
        // The first "Save" finds the frame as it was, so the entry stays finished. The second
        // comes after a change and has to make it wait, because the written file no longer agrees
        // with its settings.
        RunCommand(kProcessCommand);  // "Save"
        EXPECT_EQ(gJob->entries[1].Status(), JobStatus::kDone);
        CurrentFrame().toneBlocks[kRedTone].maximumOutput = 70;
        RunCommand(kProcessCommand);
        EXPECT_EQ(gJob->entries[1].Status(), JobStatus::kWaiting);
        EXPECT_EQ(gJob->entries[1].Frame().toneBlocks[kRedTone].maximumOutput, 70);
        // Both entries began as copies of one frame. The other one must not follow the edit until
        // its settings are copied on purpose.
        EXPECT_NE(gJob->entries[0].Frame().toneBlocks[kRedTone].maximumOutput, 70);

        // Copied to the other entry.
        Select({0, 1});
        // Both lines are selected, and the edited entry 1 gives its values to entry 0. The
        // gradation is chosen as it holds the tone that was set to 70.
        test::WhenModal([](HWND dialog) {
            EXPECT_EQ(GetDialogId(dialog), dialogs::copy_settings::kDialog);
            test::ClickItem(dialog, dialogs::copy_settings::kGradation);
            test::ClickItem(dialog, IDOK);
        });
        Press(kCopySettings);
        EXPECT_EQ(gJob->entries[0].Frame().toneBlocks[kRedTone].maximumOutput, 70);

        // Nothing is lost without a question.
        CurrentFrame().toneBlocks[kRedTone].maximumOutput = 60;
        // The value 60 is unsaved from here on. "Cancel" is tried on both ways out, quitting and
        // another selection, and both times the edit has to go on with the 60 in place.
        test::AnswerAlert(IDCANCEL);
        RunCommand(kQuitCommand);
        EXPECT_TRUE(IsEditingJobEntry());
        test::AnswerAlert(IDCANCEL);
        Select({0});
        EXPECT_EQ(GetEditedEntry(), 1);
        EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].maximumOutput, 60);
        // "No" gives up the 60, so the entry stays at the 70 that was saved before. Quitting
        // during an edit ends that edit and not the program, which is why the main window is still
        // there below.
        test::AnswerAlert(IDNO);
        RunCommand(kQuitCommand);
        EXPECT_FALSE(IsEditingJobEntry());
        EXPECT_EQ(gJob->entries[1].Frame().toneBlocks[kRedTone].maximumOutput, 70);
        // The frame and the display of the open picture have to be those from before the edit,
        // though the edit worked in the same CurrentFrame and the same preview.
        EXPECT_EQ(CurrentFrame(), before);
        EXPECT_EQ(PreviewDisplay().Block(), display);
        EXPECT_TRUE(GetMainWindow());
        gJob->isModified = false;
    });
}

// The old and the new name differ in their capitals alone, so a comparison that ignores case would
// take the typed name for the old one and drop the change.
TEST_F(JobWindowTest, AnEditedEntryCanGetCapitalsInItsName) {
    RunSession([](HWND) {
        OpenWithEntries();
        FrameSettings& frame = gJob->entries[1].Frame();
        StoreText(frame.outputName, "beach");
        // Marks the name as the entry's own, so that the name field shows it instead of one that
        // is made up from the output settings.
        frame.hasOwnName = 1;
        Select({1});
        Press(kEditEntry);
        // The page with the name field has to be in front before the controls of the palette are
        // collected and searched.
        SelectPaletteTab(PalettePage::kFrame);
        const std::vector<HWND> items = ChildWindows(GetControlPalette());
        const HWND name = *std::ranges::find(items, dialogs::frame_page::kName, GetDlgCtrlID);
        SetFocus(name);
        // Selects the whole text, so that typing replaces it and doesn't add to it.
        SendMessage(name, EM_SETSEL, 0, -1);
        test::Type(name, "Beach");
        EXPECT_EQ(LoadText(CurrentFrame().outputName), "Beach");
        // The new name is an unsaved change, so the end of the edit asks about it.
        test::AnswerAlert(IDNO);
        RunCommand(kQuitCommand);
        gJob->isModified = false;
    });
}

// The entry stays the same in its settings while another photograph takes the place of its file.
// Saving must still make it wait, because the file it wrote before shows the old one.
TEST_F(JobWindowTest, WritesAgainWhatWasSavedForANewPhotographOfTheSameName) {
    const std::string card = m_home.Folder().File("card.tif");
    // Writes the same path with another time. The last digit of the time is also the grey level,
    // '1' giving 49 and '2' giving 50, so the contents differ as well.
    const auto take = [&](const std::string& time) {
        TiffDirectory tags;
        tags.SetTagText(36867, time);
        test::WriteTaggedPicture(card, tags, 60, 40, std::vector<uint8_t>(60 * 40, time.back()));
    };
    take("2026:12:27 08:00:01");
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {card}}, *gJob));
        JobEntry& entry = gJob->entries.front();
        entry.settings.extras.adjusts = 0;
        entry.settings.status = JobStatus::kDone;
        // The entry was changed behind the window's back, so the window has to be told.
        RefreshJobWindow();
        take("2026:12:28 12:00:02");
        Select({0});
        test::AnswerAlert(IDOK);  // it is another one
        Press(kEditEntry);
        ASSERT_TRUE(IsEditingJobEntry());
        // No setting was touched, and still this save counts as a change, since the picture is
        // another one. The entry is then marked as finished again, and the second save has to
        // leave that mark alone.
        RunCommand(kProcessCommand);  // "Save"
        EXPECT_EQ(entry.Status(), JobStatus::kWaiting);
        entry.settings.status = JobStatus::kDone;
        RunCommand(kProcessCommand);
        EXPECT_EQ(entry.Status(), JobStatus::kDone) << "nothing has changed since";
        gJob->isModified = false;
    });
}

// Gives the mean of the three color planes over the whole thumbnail, cut to a whole number: two
// pixels of (30, 60, 90) and (0, 0, 0) give 180 / 6 = 30. A thumbnail that isn't there gives -1,
// which would pass a check for a dark picture, so a test has to wait for the thumbnail first.
int MeanLevel(const JobThumbnail& thumbnail) {
    if (!thumbnail) return -1;
    const Rows<uint8_t> rows = GetDibRows(*thumbnail);
    int64_t sum = 0;
    for (int32_t y = 0; y < rows.count; ++y)
        for (int32_t x = 0; x < rows.width; ++x)
            for (int plane = 0; plane < 3; ++plane) sum += rows.At(x, y, plane);
    // The 3LL makes the whole product 64 bits wide, like the sum.
    return static_cast<int>(sum / (3LL * rows.width * rows.count));
}

// Two entries of one picture differ in their tones alone, and their small pictures have to show
// it. This is done once with the picture that is open at first, which the empty path stands for,
// and once with one of 16 bits.
TEST_F(JobWindowTest, ShowsEachEntryWithItsOwnCorrections) {
    const std::string deep = m_home.Folder().File("deep.tif");
    // The samples run from 8000 to 8000 + 899 * 50 = 52950, which fits into 16 bits. The 900 are
    // the samples of one row, 300 pixels of 3 planes, so each row holds the same ramp.
    test::TestPicture picture(300, 200, 3, 16);
    for (size_t i = 0; i < picture.samples.size(); ++i)
        picture.samples[i] = static_cast<uint16_t>(8000 + i % 900 * 50);
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    test::WriteTiff(deep, picture);
    RunSession([&](HWND) {
        for (const std::string& path : {std::string(), deep}) {
            if (!path.empty()) {
                ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            }
            // The window is asked for in each round, as the picture has been switched since, and
            // the frame to be added has to be taken from the new one.
            RunCommand(kJobsCommand);
            gFrameList.push_back(CurrentFrame());
            // The output of the added frame ends at 40, so the mean of its small picture has to
            // stay below that. The first entry is left as it is and has to come out above 60.
            for (ToneChannelBlock& block : gFrameList.back().toneBlocks) block.maximumOutput = 40;
            test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
            Press(kAddAllFrames);
            gFrameList.pop_back();
            // Taken anew in each round, as ShowJob replaces the job at the end of the last one and
            // the old reference would point into a job that is gone.
            std::vector<JobEntry>& entries = gJob->entries;
            ASSERT_EQ(entries.size(), 2);
            ASSERT_TRUE(test::PumpUntil([&] { return entries[1].corrected != nullptr; }));
            const int bright = MeanLevel(entries[0].corrected);
            EXPECT_LT(MeanLevel(entries[1].corrected), 40);
            EXPECT_GT(bright, 60);
            // As in a job that is opened again.
            entries[0].corrected = nullptr;
            // With its small picture taken away the entry has to get it again by itself. It need
            // not be the same to the last level, hence the room of 4.
            ASSERT_TRUE(test::PumpUntil([&] { return entries[0].corrected != nullptr; }));
            EXPECT_NEAR(MeanLevel(entries[0].corrected), bright, 4);
            // Begins the next round with an empty job, or its count of two entries would be wrong.
            ShowJob(MakeNewJob());
        }
    });
}

// Measuring large negatives holds up the window.
TEST_F(JobWindowTest, CorrectsTheSmallPicturesThatAreInSight) {
    // A list of 20 entries is longer than the window shows. Those in sight get their small
    // pictures, and the last one has to wait until the list is scrolled to it.
    RunSession([&](HWND) {
        OpenWithEntries();
        std::vector<JobEntry>& entries = gJob->entries;
        entries.resize(20, entries[0]);
        // The copies took over whatever small picture the first entry had, so each of them is
        // cleared to make the window work for it.
        for (JobEntry& entry : entries) entry.corrected = nullptr;
        RefreshJobWindow();
        EXPECT_TRUE(test::PumpUntil([&] { return entries.front().corrected != nullptr; }));
        // Each time corrects one at least.
        for (size_t i = 0; i < entries.size(); ++i) test::FireTimer(GetJobWindow(), kStateTimer);
        // There have been as many ticks as entries, enough for the whole list at one for each
        // tick. The last one is still empty because it is out of sight, not because there was no
        // time.
        EXPECT_FALSE(entries.back().corrected);
        ScrollToLine(GetJobWindow(), kEntries, 19);
        EXPECT_TRUE(test::PumpUntil([&] { return entries.back().corrected != nullptr; }));
        gJob->isModified = false;
    });
}

// Each would take seconds, and the cache has room for a few.
TEST_F(JobWindowTest, TakesCameraRawPicturesWithoutDecodingThem) {
    // The raw file is written in full, so that decoding it would be possible. That it doesn't
    // happen is seen in the file cache, which must not hold it after the adding.
    const std::string raw = m_home.Folder().File("raw.dng");
    test::DngFile dng;
    dng.sensor = test::SensorSamples(400, 300);
    ASSERT_TRUE(SaveFileAtomically(raw, test::MakeDng(dng)));
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) {
            // The adjustment is ticked, which needs the contents of a picture. Even so it must be
            // left for later and not decode the file now.
            EXPECT_TRUE(IsItemChecked(dialog, dialogs::processing_options::kAdjusts));
            test::ClickItem(dialog, IDOK);
        });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {raw}}, *gJob));
        EXPECT_FALSE(IsFileInCache(raw));
        ASSERT_EQ(gJob->entries.size(), 1);
        const FrameSettings frame = gJob->entries[0].Frame();
        EXPECT_EQ(LoadText(frame.outputName), "raw");  // as the main window names it
        CurrentImage image;
        ASSERT_EQ(DescribeImageFile(raw, image), kNoImageError);
        // The frame covers the whole picture, with a size that comes from the description of the
        // file. The parentheses are needed because the macro would take the commas between the
        // braces for its own.
        EXPECT_EQ(frame.frameRect, (DoubleRect{0, 0, image.width, image.height}));
        // Dropping the job leaves nothing to be asked about when the session ends.
        gJob.reset();
    });
}

// The session is closed in the middle of an edit. The mark of the job is cleared first, so that
// the edit alone is pending.
TEST_F(JobWindowTest, GivesTheSessionBackWhenTheProgramEndsMeanwhile) {
    RunSession([](HWND) {
        OpenWithEntries();
        gJob->isModified = false;
        Select({0});
        Press(kEditEntry);
        EXPECT_TRUE(IsEditingJobEntry());
    });
    // Looked at after RunSession on purpose: the state of the edit is global, and a later session
    // would begin with it.
    EXPECT_FALSE(IsEditingJobEntry());
}

// A click would change the colours of the wrong picture.
TEST_F(JobWindowTest, PutsThePipetteDownBetweenTwoPictures) {
    // The pipette is taken up before each of the two changes of picture, the one into the edit and
    // the one back. Both have to bring back the tool for frames.
    RunSession([](HWND) {
        OpenWithEntries();
        gJob->isModified = false;
        Select({0});
        for (const bool isEditing : {true, false}) {
            SetActivePreviewTool(PreviewTool::kFixedPipette, kNeutralCursor);
            Press(kEditEntry);
            EXPECT_EQ(IsEditingJobEntry(), isEditing);
            EXPECT_EQ(ActivePreviewTool(), PreviewTool::kFrames);
        }
    });
}

// An entry may begin with the same frames, which are kept in a store that ends with the edit.
TEST_F(JobWindowTest, TheAssistantWaitsWhileAnEntryIsEdited) {
    // The handle of the button is taken once and looked at through the whole edit, so the guide
    // has to stay open meanwhile. The button has to go grey when the edit begins and come back
    // when it ends.
    RunSession([](HWND) {
        OpenWithEntries();
        Select({1});
        RunCommand(kAssistantCommand);
        const HWND start = GetDlgItem(GetFlowGuideWindow(), dialogs::assistant::kStart);
        EXPECT_TRUE(IsWindowEnabled(start));
        for (const bool isEditing : {true, false}) {
            Press(kEditEntry);
            ASSERT_EQ(IsEditingJobEntry(), isEditing);
            EXPECT_EQ(IsWindowEnabled(start), !isEditing);
        }
        CloseFlowGuide();
        gJob->isModified = false;
    });
}

// During an edit the frames are kept in another store than those of the open picture. After the
// edit the frames of the picture have to reach the session file again, even if they are equal to
// those of the entry.
TEST_F(JobWindowTest, KeepsFramesInTheirOwnStoreAfterAnEdit) {
    RunSession([](HWND window) {
        // Fires the timer by hand, often enough for the frames to be kept, so the test doesn't
        // have to wait for it.
        const auto keep = [&] {
            constexpr int kTicks = 50;
            for (int i = 0; i < kTicks; ++i) test::FireTimer(window, kOutlineTimer);
        };
        OpenWithEntries();
        gJob->isModified = false;
        CurrentFrame() = gJob->entries[0].Frame();
        // The entry and the open picture get the same frame with the same mark, 33. Whoever
        // compares the frames alone sees no change when the edit ends, and would think them
        // already kept.
        CurrentFrame().saturation[0] = gJob->entries[0].Frame().saturation[0] = 33;
        Select({0});
        Press(kEditEntry);
        keep();
        Press(kEditEntry);
        ASSERT_FALSE(IsEditingJobEntry());
        keep();
        FrameList stored;
        // Reads the store from the file and not from memory, since the frame in memory would be
        // right in either case.
        ASSERT_TRUE(
            LoadFrameList(stored, gSessionFile, GetFrameListType(gOriginalKind), {}, gFrameSource));
        EXPECT_EQ(stored.front().saturation[0], 33);
    });
}

// What a person sees of the program's windows: one line for each of them and their controls.
std::vector<std::string> DescribeWindows() {
    // Builds lines that two moments can be compared by. One for a button might read "120.5: Save
    // at 10,20-90,44 visible enabled", with the number of the dialog, that of the control, the
    // text and the place on the screen.
    std::vector<std::string> lines;
    for (const HWND window : CollectOwnWindows()) {
        // The job window is left out, as its list and buttons may well differ between the two
        // moments.
        if (window == GetJobWindow()) continue;
        std::vector<HWND> shown = ChildWindows(window);
        // The window goes in front of its own controls, so that its title, place and visibility
        // are compared too.
        shown.insert(shown.begin(), window);
        for (const HWND item : shown) {
            const HWND parent = GetParent(item);
            const int id = GetDlgCtrlID(item);
            RECT place;
            GetWindowRect(item, &place);
            lines.push_back(std::to_string(GetDialogId(window)) + "." + std::to_string(id) + ": " +
                            GetWindowText(item) + " at " + std::to_string(place.left) + "," +
                            std::to_string(place.top) + "-" + std::to_string(place.right) + "," +
                            std::to_string(place.bottom) +
                            (IsWindowVisible(item) ? " visible" : "") +
                            (IsWindowEnabled(item) ? " enabled" : "") +
                            (parent && IsItemChecked(parent, id) ? " checked" : ""));
        }
    }
    return lines;
}

// Edits an entry with another picture, changes the view in several ways and gives the edit up. The
// windows and the preferences have to be the same afterwards as they were before.
TEST_F(JobWindowTest, LeavesNothingOfTheEntryInWindowsAndPreferences) {
    const std::string other = m_home.Folder().File("other.tif");
    test::WriteTiff(other, test::TestPicture(200, 300, 1, 8));
    RunSession([&](HWND) {
        OpenWithEntries();
        gJob->isModified = false;
        // Values that stand out are set for the open picture, so that a return to the defaults
        // would be noticed as well as a value left over from the entry.
        CurrentFrame().saturation[0] = 12;
        WritableGeneralSettings().internalNegativeNikon = 1;
        TheSessionView().FrameChanged();
        // The windows follow changes on their timers. Both are fired before the first description,
        // or it would hold the values of before and the comparison at the end would fail.
        test::FireTimer(GetMainWindow(), kOutlineTimer);
        test::FireTimer(GetControlPalette(), kFollowTimer);
        const auto before = DescribeWindows();
        const GeneralSettings preferences = gGeneralSettings;
        // The second round edits the entry as a negative. It begins from the same state, because
        // the first one has to leave nothing behind.
        for (const bool isNegative : {false, true}) {
            JobEntry& entry = gJob->entries[0];
            entry.kind = JobEntryKind::kFile;
            entry.path = other;
            // The entry now points at another file, so what it knew of its old picture is taken
            // away.
            entry.settings.preferences.picture = {};
            entry.settings.extras.isNegative = isNegative;
            entry.Frame().saturation[0] = 77;
            Select({0});
            Press(kEditEntry);
            ASSERT_TRUE(IsEditingJobEntry());
            // The windows follow with a delay. Waiting until they differ makes sure that the entry
            // really was on show, for otherwise finding them unchanged at the end would prove
            // nothing.
            EXPECT_TRUE(test::PumpUntil([&] { return DescribeWindows() != before; }));
            RunCommand(kRotateCommand);
            test::WhenModal([](HWND notice) { test::ClickItem(notice, IDOK); });
            RunCommand(kFrameZoomCommand);
            RunCommand(kPositiveCommand);
            // The text that is looked for follows the form of the lines in DescribeWindows, with
            // the title between ": " and " at ". The two have to be changed together.
            EXPECT_TRUE(test::PumpUntil([] {
                return std::ranges::any_of(DescribeWindows(), [](const std::string& line) {
                    return line.find(": Navigator at ") != std::string::npos;
                });
            }));
            // The commands above have changed the entry, so the end of the edit asks. "No" throws
            // these changes away.
            test::AnswerAlert(IDNO);
            Press(kEditEntry);
            ASSERT_FALSE(IsEditingJobEntry());
            EXPECT_TRUE(test::PumpUntil([&] { return DescribeWindows() == before; }));
            // Compared byte by byte, so a preference that is added later is covered without a
            // change here.
            EXPECT_TRUE(
                std::ranges::equal(RecordBytes(gGeneralSettings), RecordBytes(preferences)));
        }
    });
}

// Answers alerts, and looks what stands behind them.
class PictureBehindAlerts : public AlertSink {
 public:
    // Takes the place of the sink that showed the alerts until now and remembers it, so the
    // destructor can put it back. The object has to end within the test that made it.
    PictureBehindAlerts() : m_windows(InstallAlertSink(this)) {}
    ~PictureBehindAlerts() override { InstallAlertSink(m_windows); }
    // Answers each alert with OK and notes what was the case at that moment: true if there was a
    // preview and the session wasn't lent to an entry.
    int Show(const AlertRequest&) override {
        m_wasThere.push_back(HasPreview() && !IsSessionLent());
        return kAlertOk;
    }
    const std::vector<bool>& WasThere() const { return m_wasThere; }

 private:
    AlertSink* m_windows;
    std::vector<bool> m_wasThere;
};

// The entry is pointed at a file that doesn't exist, so the edit has to fail. While the alert says
// so, the open picture should be behind it and not an empty window.
TEST_F(JobWindowTest, ShowsTheOpenPictureWhileItSaysThatAnEntryIsGone) {
    RunSession([](HWND) {
        OpenWithEntries();
        gJob->isModified = false;
        gJob->entries[0].kind = JobEntryKind::kFile;
        gJob->entries[0].path = "/gone.tif";
        Select({0});
        // Has to be in place before the button is pressed, since the alert comes during the press.
        const PictureBehindAlerts alerts;
        Press(kEditEntry);
        EXPECT_FALSE(IsEditingJobEntry());
        // Compares the whole list, so it also says that there was one alert and not two.
        EXPECT_EQ(alerts.WasThere(), std::vector{true});
    });
}

// The light table hides the main window, which is where an entry is edited. Beginning the edit has
// to bring that window back.
TEST_F(JobWindowTest, EditsInTheMainWindowThoughTheLightTableWasShown) {
    RunSession([](HWND window) {
        OpenWithEntries();
        RunCommand(kLightTableCommand);
        ASSERT_FALSE(IsWindowVisible(window));
        Select({1});
        Press(kEditEntry);
        // Lets the waiting messages be handled before the visibility is looked at.
        test::Pump();
        EXPECT_TRUE(IsEditingJobEntry());
        EXPECT_TRUE(IsWindowVisible(window));
        Press(kEditEntry);
        EXPECT_FALSE(IsEditingJobEntry());
    });
}

TEST_F(JobWindowTest, MakesAnEntryReadyAgainFromTheMenuOfTheList) {
    RunSession([](HWND) {
        OpenWithEntries();
        gJob->entries[0].settings.status = JobStatus::kDone;
        // The number of the command in the menu of the list. It has to be changed here when the
        // menu is numbered otherwise.
        constexpr int kResetStatus = 3;
        test::AnswerMenu(kResetStatus);
        // The point lies in the first line, so the menu is opened for entry 0.
        test::Click(GetDlgItem(GetJobWindow(), kEntries), {20, 10}, VK_RBUTTON);
        EXPECT_EQ(gJob->entries[0].Status(), JobStatus::kWaiting);
        gJob->isModified = false;
    });
}

// With the finished entry 0 selected nothing can run, though entry 1 waits. The alert has to
// explain this and name the way out, instead of running an entry that wasn't selected.
TEST_F(JobWindowTest, SaysWhyNothingRunsThoughOtherEntriesWait) {
    const std::string folder = m_home.Folder().File("out");
    std::filesystem::create_directory(folder);
    RunSession([&](HWND) {
        OpenWithEntries();
        // "Pict" is the beginning of the file names and not a folder; the files go into "out".
        gJob->output.path = folder + "/Pict";
        gJob->entries[0].settings.status = JobStatus::kDone;
        Select({0});
        Press(kStart);
        EXPECT_TRUE(test::LastAlert().starts_with("The selected entries have run already."));
        EXPECT_NE(test::LastAlert().find("\"Reset status\""), std::string::npos);
        EXPECT_EQ(gJob->entries[1].Status(), JobStatus::kWaiting);

        // Without a selection the whole job counts. Entry 0 is passed over as finished, so one
        // file is written, and after that nothing is left to run.
        Select({});
        Press(kStart);
        EXPECT_EQ(gJob->entries[1].Status(), JobStatus::kDone);
        EXPECT_EQ(ListFolder(folder).size(), 1);
        Press(kStart);
        EXPECT_TRUE(test::LastAlert().starts_with("All entries have run already."));
        gJob->isModified = false;
    });
}

// A click on the list selects an entry, and then "Start" writes only that one.
TEST_F(JobWindowTest, SaysHowManyFilesStartWrites) {
    const std::string folder = m_home.Folder().File("out");
    std::filesystem::create_directory(folder);
    RunSession([&](HWND) {
        // Reads the text of the button anew at each call, as it has to follow the selection and
        // the status of the entries.
        const auto start = [] { return GetItemText(GetJobWindow(), kStart); };
        OpenWithEntries();
        gJob->output.path = folder + "/Pict";
        EXPECT_EQ(start(), "Start (2)");
        Select({1});
        EXPECT_EQ(start(), "Start (1)");
        Press(kStart);
        EXPECT_EQ(ListFolder(folder).size(), 1);
        // The entry is still selected but finished, so there is no number at all, not a "(0)".
        // Without the selection the other entry counts again.
        EXPECT_EQ(start(), "Start") << "it has run";
        Select({});
        EXPECT_EQ(start(), "Start (1)");
        gJob->isModified = false;
    });
}

// The files of a first run stand in the way of the second. Both Enter and Escape have to leave
// them alone, so the button that Enter presses must not be the one that replaces.
TEST_F(JobWindowTest, ReplacesNoFileWhenEnterIsPressedInAHurry) {
    const std::string folder = m_home.Folder().File("out");
    std::filesystem::create_directory(folder);
    RunSession([&](HWND) {
        OpenWithEntries();
        gJob->output.path = folder + "/Pict";
        Press(kStart);
        const FolderEntry before = ListFolder(folder).front();
        // Makes the entries wait again, which gives the same file names, and answers the question
        // with one key. The returned status tells whether the first entry was written.
        const auto startAgain = [&](int key) {
            for (JobEntry& entry : gJob->entries) entry.settings.status = JobStatus::kWaiting;
            bool isAsked = false;
            test::WhenModal([&](HWND dialog) {
                isAsked = true;
                EXPECT_NE(GetItemText(dialog, dialogs::alert::kText).find(before.name),
                          std::string::npos);
                // The key goes to whatever has the focus, as a key of the person would. Clicking a
                // button by its number wouldn't show which one Enter chooses.
                test::Key(GetFocus(), key);
            });
            Press(kStart);
            EXPECT_TRUE(isAsked);
            return gJob->entries[0].Status();
        };
        EXPECT_EQ(startAgain(VK_RETURN), JobStatus::kWaiting);
        EXPECT_EQ(startAgain(VK_ESCAPE), JobStatus::kWaiting);
        // The name would be the same after a replacement. The inode shows that it is still the
        // same file.
        EXPECT_EQ(ListFolder(folder).front().status.inode, before.status.inode);
        gJob->isModified = false;
    });
}

// Scanning programs begin their numbers anew: the next day's originals would replace the finished
// files of the first day's.
TEST_F(JobWindowTest, AsksBeforeItTakesTheNextScanOfANameForItsOwn) {
    // Two scans are written once, then the first gets a new picture under its old name. "No" has
    // to leave its finished file alone, and "Yes" takes the new scan for the entry.
    const std::string folder = m_home.Folder().File("out");
    const std::vector<std::string> scans{m_home.Folder().File("Scan1.tif"),
                                         m_home.Folder().File("Scan2.tif")};
    const auto scan = [&](const std::string& path, uint8_t level) {
        test::WriteTaggedPicture(path, {}, 60, 40, std::vector<uint8_t>(60 * 40, level));
    };
    std::filesystem::create_directory(folder);
    for (const std::string& path : scans) scan(path, 100);
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = scans}, *gJob));
        for (JobEntry& entry : gJob->entries) entry.settings.extras.adjusts = 0;
        gJob->output.path = folder + "/Pict";
        RefreshJobWindow();
        Press(kStart);
        ASSERT_EQ(ListFolder(folder).size(), 2);
        const std::string first = folder + "/" + ListFolder(folder).front().name;
        const auto finished = ReadWholeFile(first);
        // Removes the other finished file, so that just the first one is in danger when the job
        // runs again.
        for (const FolderEntry& file : ListFolder(folder)) {
            if (folder + "/" + file.name != first)
                std::filesystem::remove(folder + "/" + file.name);
        }
        std::string question;
        const auto startAgain = [&](int answer) {
            for (JobEntry& entry : gJob->entries) entry.settings.status = JobStatus::kWaiting;
            // The text is taken at the moment of the answer, as a later alert would take its place
            // in LastAlert.
            test::AnswerAlert(answer, [&] { question = test::LastAlert(); });
            // Nobody knows where the first one is, and the other one is wanted now.
            if (answer == IDNO) {
                // After "No" the program asks where the scan of the entry is. Cancelling that
                // leads to one more question, whether the rest should run, and "Yes" lets entry 1
                // be written.
                test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDCANCEL); });
                test::AnswerAlert(IDYES);
            }
            Press(kStart);
            EXPECT_EQ(gJob->entries[1].Status(), JobStatus::kDone);
            return gJob->entries[0].Status();
        };
        scan(scans[0], 200);
        EXPECT_EQ(startAgain(IDNO), JobStatus::kWaiting);
        // One name at the end, and not both: the second scan is unchanged and must not be asked
        // about.
        EXPECT_TRUE(question.ends_with("\nScan1.tif")) << question;
        EXPECT_TRUE(ReadWholeFile(first) == finished);
        // Empties the folder, so that no question about existing files mixes with the one that is
        // tested.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        EXPECT_EQ(startAgain(IDYES), JobStatus::kDone);
        EXPECT_EQ(ListFolder(folder).size(), 2);
        gJob->isModified = false;
    });
}

// The job goes to the archive with its scans, and the person's work on the new ones stays here.
TEST_F(JobWindowTest, FindsArchivedScansWhoseNamesHaveNewOnes) {
    // Three scans move to an archive, and the places of the first two are taken by new scans.
    // Showing where the third one is has to lead all three entries to the archive, and the frames
    // kept for a new scan must not go along.
    const std::string folder = m_home.Folder().File("out");
    const std::string archive = m_home.Folder().File("archive");
    const std::vector<std::string> names{"Scan1.tif", "Scan2.tif", "Scan3.tif"};
    const auto scan = [&](const std::string& name, uint8_t level) {
        test::WriteTaggedPicture(m_home.Folder().File(name), {}, 60, 40,
                                 std::vector<uint8_t>(60 * 40, level));
    };
    for (const std::string& path : {folder, archive}) std::filesystem::create_directory(path);
    std::vector<std::string> scans;
    for (const std::string& name : names) {
        // The levels are 100, 101 and 102, as the list grows by one with each scan. So no two of
        // the scans are the same.
        scan(name, static_cast<uint8_t>(100 + scans.size()));
        scans.push_back(m_home.Folder().File(name));
    }
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = scans}, *gJob));
        gJob->output.path = folder + "/Pict";
        RefreshJobWindow();
        for (const std::string& name : names)
            std::filesystem::rename(m_home.Folder().File(name), archive + "/" + name);
        // The new scans have a level of 200, which none of the old ones has. Scan3 gets no
        // successor, so its place stays empty.
        for (const char* const name : {"Scan1.tif", "Scan2.tif"}) scan(name, 200);
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        ASSERT_EQ(OpenPicture(scans[0]), SwitchResult::kSwitched);
        // A second frame stands for the person's work on the new scan. It is saved now, and the
        // name of its store is kept to see later that it still belongs to this path.
        gFrameList.push_back(CurrentFrame());
        ASSERT_TRUE(SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind)));
        const std::string workOnNewScan = FindStoreName(scans[0]);

        test::WhenModal([&](HWND dialog) {
            ASSERT_EQ(GetDialogId(dialog), dialogs::missing_picture::kDialog);
            // The file has to be queued before the search button is clicked, as the click opens
            // the chooser at once.
            test::AnswerFile({archive + "/Scan3.tif"});
            test::ClickItem(dialog, dialogs::missing_picture::kSearch);
            test::ClickItem(dialog, dialogs::missing_picture::kChangeAll);
        });
        Press(kStart);
        for (size_t n = 0; n < names.size(); ++n) {
            EXPECT_EQ(gJob->entries[n].path, archive + "/" + names[n]);
            EXPECT_EQ(gJob->entries[n].Status(), JobStatus::kDone);
        }
        // The store stays with the new scan at the old place, and the archived scan doesn't take
        // it over though it had that path before.
        EXPECT_EQ(FindStoreName(scans[0]), workOnNewScan);
        EXPECT_NE(FindStoreName(archive + "/Scan1.tif"), workOnNewScan);
        gJob.reset();
    });
}

// Cameras begin their numbers anew, and say when each picture was taken.
TEST_F(JobWindowTest, AsksForPhotographsWhosePlacesOthersHaveBeforeItRuns) {
    // The first photograph is moved away and another one with its name takes its place. The job
    // has to find this out by the time in the file and ask before it writes anything.
    const std::string card = m_home.Folder().File("card"),
                      archive = m_home.Folder().File("archive"),
                      folder = m_home.Folder().File("out");
    for (const std::string& path : {card, archive, folder}) std::filesystem::create_directory(path);
    // Writes a photograph with its time and returns its path. The last digit of the time sets the
    // level too, so the contents of the three differ. The name begins with the slash that follows
    // the folder.
    const auto take = [&](const std::string& name, const std::string& time) {
        TiffDirectory tags;
        tags.SetTagText(36867, time);
        const auto level = static_cast<uint8_t>(time.back());
        test::WriteTaggedPicture(card + name, tags, 60, 40, std::vector<uint8_t>(60 * 40, level));
        return card + name;
    };
    const std::vector<std::string> files{take("/1.tif", "2026:12:27 08:00:01"),
                                         take("/2.tif", "2026:12:27 08:00:02")};
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = files}, *gJob));
        gJob->output.path = folder + "/Pict";
        RefreshJobWindow();
        std::filesystem::rename(files[0], archive + "/1.tif");
        take("/1.tif", "2026:12:28 12:00:03");
        // Runs the job and leaves its dialog by the given button. It returns how many files there
        // are afterwards, so 0 means that nothing at all was written.
        const auto start = [&](int button) {
            test::WhenModal([=](HWND dialog) {
                ASSERT_EQ(GetDialogId(dialog), dialogs::missing_picture::kDialog);
                EXPECT_FALSE(
                    IsWindowEnabled(GetDlgItem(dialog, dialogs::missing_picture::kDropAll)));
                test::ClickItem(dialog, dialogs::missing_picture::kSearch);
                test::ClickItem(dialog, button);
            });
            Press(kStart);
            return ListFolder(folder).size();
        };
        // No file is queued for the search this time, so nothing is found. Cancelling then stops
        // the whole run, even for the second photograph, which is still in its place.
        EXPECT_EQ(start(IDCANCEL), 0) << "nobody has said that the other one is wanted alone";
        EXPECT_EQ(gJob->entries.size(), 2);
        test::AnswerFile({archive + "/1.tif"});
        // Now the search finds the moved photograph, and accepting it lets both entries be
        // written.
        EXPECT_EQ(start(dialogs::missing_picture::kChange), 2);
        EXPECT_EQ(gJob->entries[0].path, archive + "/1.tif");
        gJob->isModified = false;
    });
}

// Its disk may be there tomorrow.
TEST_F(JobWindowTest, LeavesASavedJobAsItIsWhenTheSearchForItsPicturesIsStopped) {
    // The picture of one entry is missing when the saved job is opened, and the person cancels the
    // search. The job then doesn't open, and its file keeps both entries.
    RunSession([&](HWND) {
        OpenWithEntries();
        const size_t entries = gJob->entries.size();
        gJob->entries.front().path = m_home.Folder().File("away.jpg");
        ASSERT_TRUE(SaveJob(*gJob, "Away"));
        // Closes the job, so that gJob can show below whether one was opened.
        ShowJob(std::nullopt);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDCANCEL); });
        // The number that the menu gives the first of the saved jobs, of which there is just one
        // here.
        constexpr int kOpenFirst = 10001;
        test::AnswerMenu(kOpenFirst);
        Press(kMenuButton);
        EXPECT_FALSE(gJob);
        EXPECT_EQ(OpenJob("Away")->entries.size(), entries);
    });
}

TEST_F(JobWindowTest, TellsADamagedJobFromOneThatCannotBeReadNow) {
    // A file that is cut short is damaged for good, while one that can't be read may be fine
    // tomorrow. The second alert therefore adds a reason to the same beginning, and the first one
    // has none.
    RunSession([&](HWND) {
        OpenWithEntries();
        ASSERT_TRUE(SaveJob(*gJob, "Work"));
        const std::string file = FindJobFile("Work");
        const std::string problem = "The job couldn't be opened.\nWork";
        // Half of the file is still there and can be read, so the fault can be found in its
        // contents alone.
        std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
        EXPECT_FALSE(OpenSoundJob("Work"));
        EXPECT_EQ(test::LastAlert(), problem);
        std::filesystem::remove(file);
        // A link to itself can't be followed to any file, so the reading fails for another reason
        // than damage, and without changing the rights of the file.
        std::filesystem::create_symlink(file, file);  // leads nowhere else
        EXPECT_FALSE(OpenSoundJob("Work"));
        EXPECT_TRUE(test::LastAlert().starts_with(problem + "\n\nThe file couldn't be read"))
            << test::LastAlert();
    });
}

// The window shows only a sign at the entry.
TEST_F(JobWindowTest, SaysOnceWhyEntriesWereNotWritten) {
    // Both entries fail in the same way. The reason has to come in one alert that names both
    // files, and the dialog for several jobs has to say the same.
    const std::string folder = m_home.Folder().File("out");
    std::filesystem::create_directory(folder);
    RunSession([&](HWND) {
        OpenWithEntries();
        gJob->output.path = folder + "/Pict";
        // The layer is turned on and asks for a mask that doesn't exist, so the entry can't be
        // written.
        for (JobEntry& entry : gJob->entries) {
            entry.Frame().colorLayerCount = 1;
            entry.Frame().colorLayers[0].enabled = 1;
            StoreText(entry.Frame().colorLayers[0].maskName, "gone");
        }
        Press(kStart);
        const std::string text = test::LastAlert();
        const size_t first = text.find("\n" + folder + "/");
        ASSERT_NE(first, text.npos) << text;
        // Counts the line breaks from the first path on. Each path stands after a break of its
        // own, so "\nout/A\nout/B" gives 2, and text after the paths or a second report would give
        // more.
        EXPECT_EQ(std::ranges::count(text.substr(first), '\n'), 2) << "both files: " << text;

        ASSERT_TRUE(SaveJob(*gJob, "Failing"));
        test::WhenModal([&](HWND dialog) {
            SelectAllLines(dialog, dialogs::multi_job::kJobs);
            // Lets the dialog act on the new selection, as if the person had made it.
            SendCommand(dialog, dialogs::multi_job::kJobs);
            test::AnswerAlert(IDOK);
            test::ClickItem(dialog, dialogs::multi_job::kStart);
            test::ClickItem(dialog, IDCANCEL);
        });
        RunMultiJobDialog(GetJobWindow());
        // Compared with the alert of the single run word for word, so the two ways can't drift
        // apart.
        EXPECT_EQ(test::LastAlert(), text);
        gJob->isModified = false;
    });
}

// A night is lost when a job says so at its end.
TEST_F(JobWindowTest, SaysWhatIsGoneBeforeItRuns) {
    // First the folder for the files is missing, then the picture. Both have to be noticed before
    // an entry is run.
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        const std::string picture = CopySample("lake.jpg");
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {picture}}, *gJob));
        RefreshJobWindow();
        const std::string folder = m_home.Folder().File("gone");
        gJob->output.path = folder + "/Pict";
        test::AlertList alerts;
        Press(kStart);
        // One alert that ends with the missing folder. The entry still waits, so nothing was tried
        // and failed.
        ASSERT_EQ(alerts.texts.size(), 1);
        EXPECT_TRUE(alerts.texts[0].ends_with("\n" + folder)) << alerts.texts[0];
        EXPECT_EQ(gJob->entries[0].Status(), JobStatus::kWaiting);

        std::filesystem::create_directory(folder);
        const std::string moved = m_home.Folder().File("moved.jpg");
        std::filesystem::rename(picture, moved);
        test::WhenModal([&](HWND dialog) {
            EXPECT_EQ(GetDialogId(dialog), dialogs::missing_picture::kDialog);
            test::AnswerFile({moved});
            test::ClickItem(dialog, dialogs::missing_picture::kSearch);
            // The focus goes to the button that accepts what was found, so that Enter is enough to
            // go on.
            EXPECT_EQ(GetFocus(), GetDlgItem(dialog, dialogs::missing_picture::kChange));
            test::ClickItem(dialog, dialogs::missing_picture::kChange);
        });
        Press(kStart);
        EXPECT_EQ(gJob->entries[0].path, moved);
        EXPECT_EQ(gJob->entries[0].Status(), JobStatus::kDone);
        gJob.reset();
    });
}

// Nobody should take out entries whose pictures will be there again.
TEST_F(JobWindowTest, SaysThatTheDiskOfAPictureIsAway) {
    // The picture is gone because its disk is, which the message has to say instead of calling the
    // picture missing.
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        const std::string disk = m_home.Folder().File("disk");
        std::filesystem::create_directory(disk);
        std::filesystem::rename(CopySample("lake.jpg"), disk + "/lake.jpg");
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {disk + "/lake.jpg"}}, *gJob));
        RefreshJobWindow();
        std::filesystem::remove(disk + "/lake.jpg");
        // Declares the folder to be a disk that belongs here. It is set back below, before
        // anything else is checked, as it would stay on for the tests that follow.
        test::UseExpectedDisks({disk});
        std::string message;
        test::WhenModal([&](HWND dialog) {
            // The text has to be read while the dialog is open; its controls are gone after the
            // press.
            message = GetItemText(dialog, dialogs::missing_picture::kMessage);
            test::ClickItem(dialog, IDCANCEL);
        });
        Press(kStart);
        test::UseExpectedDisks({});
        EXPECT_TRUE(message.ends_with(LoadString(kDiskAwayProblem))) << message;
        EXPECT_EQ(gJob->entries.size(), 1);
        gJob.reset();
    });
}

// Running numbers follow the arrangement.
TEST_F(JobWindowTest, AddsThePicturesOfAnAlbumAsTheyAreArranged) {
    // The album is arranged as b, c, a. A fourth picture has no place yet and has to come last,
    // and a fifth whose copy is still to come can't be added and has to be named.
    RunSession([this](HWND) {
        RunCommand(kJobsCommand);
        ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
        std::optional<Album> album = Album::Open("Trip");
        ASSERT_TRUE(album);
        for (const char* const name : {"a.jpg", "b.jpg", "c.jpg", "new.jpg"})
            std::filesystem::copy_file(CopySample(name), album->Folder() + name);
        album->SyncWithFolder();
        int left = 0;
        // The pictures get the left edges 0, 60 and 120 in one row, each 50 wide. So the order
        // comes from their places and not from their names.
        for (const char* const name : {"b.jpg", "c.jpg", "a.jpg"}) {
            AlbumEntry* const entry = album->Find(album->Folder() + name);
            ASSERT_TRUE(entry);
            entry->cellRect = entry->pictureRect = {left, 0, left + 50, 50};
            left += 60;
        }
        // The entry is in the album while its file is still elsewhere. It must not slip into the
        // job from its old place.
        AlbumEntry late;  // its copy isn't there yet
        late.path = CopySample("late.jpg");
        late.waitsForCopy = true;
        album->entries.push_back(late);
        // The job is given the path of the album and not this object, so the arrangement has to be
        // on the disk before the drop.
        ASSERT_TRUE(album->Save());
        const test::AlertList alerts;
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {album->Folder()}}, *gJob));
        std::string order;
        for (const JobEntry& entry : gJob->entries) order += ExtractPathFileName(entry.path) + " ";
        EXPECT_EQ(order, "b.jpg c.jpg a.jpg new.jpg ");
        ASSERT_EQ(alerts.texts.size(), 1);
        EXPECT_TRUE(alerts.texts[0].ends_with("late.jpg")) << alerts.texts[0];
        gJob.reset();
    });
}

// Whoever then empties the card would lose it.
TEST_F(JobWindowTest, NamesWhatADroppedFolderHoldsBeside) {
    // Folders within a dropped one aren't gone through. The person has to hear of them, and of
    // films that lie beside the pictures.
    RunSession([this](HWND) {
        RunCommand(kJobsCommand);
        const std::string card = m_home.Folder().File("DCIM");
        std::filesystem::create_directories(card + "/100PHOTO");
        std::filesystem::copy_file(CopySample("a.jpg"), card + "/100PHOTO/a.jpg");
        // Each stream ends with its line, so the files are complete before the folder is dropped.
        // The film has 300,000 bytes and the camera's note 20; the film has to be named and the
        // note passed over.
        std::ofstream(card + "/100PHOTO/film.mp4") << std::string(300'000, 'x');
        std::ofstream(card + "/100PHOTO/index.dat") << "a note of the camera";
        const test::AlertList alerts;
        // The pictures lie one folder deeper, so nothing is added and no dialog is prepared. The
        // one alert names that inner folder.
        EXPECT_FALSE(AddDroppedToJob(GetJobWindow(), {.files = {card}}, *gJob));
        ASSERT_EQ(alerts.texts.size(), 1);
        EXPECT_TRUE(alerts.texts[0].ends_with("100PHOTO")) << alerts.texts[0];

        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        EXPECT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {card + "/100PHOTO"}}, *gJob));
        EXPECT_EQ(gJob->entries.size(), 1);
        ASSERT_EQ(alerts.texts.size(), 2);
        EXPECT_TRUE(alerts.texts[1].ends_with("film.mp4")) << alerts.texts[1];
        EXPECT_EQ(alerts.texts[1].find("index.dat"), std::string::npos);
        gJob.reset();
    });
}

// "Save" would keep one of them, and nobody would miss the others before they are printed.
TEST_F(JobWindowTest, KeepsTheFrameOfAnEntryWhoseScanHasSeveralPrints) {
    // The entry stands for the whole scan, though it asks for its frame to be found. Two prints
    // would give two frames, but an entry holds one, so the edit has to say so and keep the frame
    // it has.
    RunSession([this](HWND) {
        // Two prints lie side by side on a scan of 210 by 120, at x 50 and 150, so there is more
        // than one frame to be found.
        test::ScanScene scene(210, 120, 100, {245, 245, 245});
        for (const double x : {50, 150})
            scene.DrawPicture({x, 60, 80, 60}, {20, 20, 20}, {200, 200, 200}, 4);
        const std::string scan = m_home.Folder().File("prints.tif");
        test::WriteTiff(scan, test::MakePicture(scene.Scan()), 100);
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) {
            SetItemCheck(dialog, dialogs::processing_options::kFindsFrame, true);
            test::ClickItem(dialog, IDOK);
        });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {scan}}, *gJob));
        gJob->entries[0].settings.extras.adjusts = 0;
        RefreshJobWindow();
        Select({0});
        const test::AlertList alerts;
        Press(kEditEntry);
        ASSERT_TRUE(IsEditingJobEntry());
        // The alert may come after the edit has begun, so the waiting messages are handled before
        // the alerts are counted.
        test::Pump();
        ASSERT_EQ(alerts.texts.size(), 1);
        EXPECT_NE(alerts.texts[0].find("several pictures"), std::string::npos) << alerts.texts[0];
        EXPECT_EQ(gFrameList.size(), 1);
        // 210 millimetres are 210 / 25.4 = 8.27 inches. The frame of a single print would be much
        // narrower.
        EXPECT_NEAR(CurrentFrame().frameRect.width, 210 / 25.4, 0.02) << "the whole scan";
        Press(kEditEntry);
        gJob.reset();
    });
}

TEST_F(JobWindowTest, TakesFramesOfTheWholePictureAlone) {
    // While a part of the picture fills the window, its frames are those of the part and not of
    // the file. The button has to go grey for that time.
    RunSession([](HWND) {
        RunCommand(kJobsCommand);
        const HWND add = GetDlgItem(GetJobWindow(), kAddFrame);
        EXPECT_TRUE(IsWindowEnabled(add));
        ZoomToImageRect({0, 0, gCurrentImage.width / 2, gCurrentImage.height / 2});
        EXPECT_FALSE(IsWindowEnabled(add));
        LeaveZoomIfZoomed();
        EXPECT_TRUE(IsWindowEnabled(add));
    });
}

TEST_F(JobWindowTest, GreysToolsThatAnEntryDoesNotHave) {
    // Goes through the same checks during the edit and after it, so a tool that stays grey
    // afterwards is found as well as one that stays on.
    RunSession([](HWND window) {
        OpenWithEntries();
        gJob->isModified = false;
        Select({0});
        for (const bool isEditing : {true, false}) {
            Press(kEditEntry);
            EXPECT_EQ(IsEditingJobEntry(), isEditing);
            EXPECT_EQ(IsWindowEnabled(GetDlgItem(window, kPrintCommand)), !isEditing);
            EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kContrastCommand)));
            test::WhenModal([isEditing](HWND dialog) {
                // The pages of the options are dialogs within the dialog, so the right one is
                // found by its number before its control is looked at.
                for (HWND page : ChildWindows(dialog)) {
                    if (GetDialogId(page) != dialogs::general_options::kDialog) continue;
                    EXPECT_EQ(
                        IsWindowEnabled(GetDlgItem(page, dialogs::general_options::kOptionSets)),
                        !isEditing);
                }
                // Leaves the options as they are, since an accepted dialog could change the entry
                // and bring up a question at the end of the edit.
                test::ClickItem(dialog, IDCANCEL);
            });
            RunCommand(kOptionsCommand);
        }
    });
}

// During an edit the options belong to the entry. A gamma that is typed there has to stay with it,
// and neither the other entry nor the program's own settings may get it.
TEST_F(JobWindowTest, ChangesTheGammaOfTheEditedEntryAlone) {
    RunSession([](HWND) {
        const double own = gGeneralSettings.generalGammaR;
        // An entry keeps its image options in a form of its own. They are put into fresh settings
        // to be read, as putting them into gGeneralSettings would spoil what is tested.
        const auto gammaOf = [](const JobEntry& entry) {
            GeneralSettings settings;
            SetImageOptions(entry.settings.preferences.options, settings);
            return settings.generalGammaR;
        };
        OpenWithEntries();
        Select({1});
        Press(kEditEntry);
        ASSERT_TRUE(IsEditingJobEntry());
        test::WhenModal([](HWND dialog) {
            for (HWND page : ChildWindows(dialog)) {
                if (GetDialogId(page) == dialogs::general_options::kDialog)
                    test::TypeInto(page, dialogs::general_options::kGamma, "1.5");
            }
            test::ClickItem(dialog, IDOK);
        });
        RunCommand(kOptionsCommand);
        // The question comes when the edit ends and not when the options are closed, so the answer
        // waits for the next press.
        test::AnswerAlert(IDYES);  // to save the changes
        Press(kEditEntry);
        ASSERT_FALSE(IsEditingJobEntry());
        // 1.5 can be held exactly in binary, so it can be compared without any room.
        EXPECT_EQ(gammaOf(gJob->entries[1]), 1.5);
        EXPECT_EQ(gammaOf(gJob->entries[0]), own);
        EXPECT_EQ(gGeneralSettings.generalGammaR, own);
        gJob->isModified = false;
    });
}

TEST_F(JobWindowTest, EndsAnEditWithoutChangesWithoutAQuestion) {
    // No answer is prepared for the second press, as there is nothing to save. The job must not be
    // marked as modified by an edit that changed nothing.
    RunSession([](HWND) {
        OpenWithEntries();
        gJob->isModified = false;
        Select({0});
        Press(kEditEntry);
        ASSERT_TRUE(IsEditingJobEntry());
        Press(kEditEntry);
        EXPECT_FALSE(IsEditingJobEntry());
        EXPECT_FALSE(gJob->isModified);
        EXPECT_EQ(test::LastAlert(), "");
    });
}

// Windows that show what has been saved, as the light table does.
class SavedPictures : public SessionView {
 public:
    // Signs itself in for the news of the session and out again at its end, so it hears of the
    // files that are saved while it exists.
    SavedPictures() { AddSessionWindow(this); }
    ~SavedPictures() override { RemoveSessionWindow(this); }
    // Counts the paths and not the calls, so a file that is written twice counts as two.
    void PicturesSaved(const std::vector<std::string>& paths) override { m_count += paths.size(); }
    size_t Count() const { return m_count; }

 private:
    size_t m_count = 0;
};

// Both jobs write one file, which a person should know before the first one begins.
TEST_F(JobWindowTest, RunsSeveralJobsAfterOneQuestion) {
    // The two saved jobs are the same but for their names, so they would write the same file. One
    // question has to come for both before the first one runs.
    const std::string folder = (m_home.Folder().Path() / "out").string();
    std::filesystem::create_directory(folder);
    RunSession([&](HWND) {
        OpenWithEntries();
        gJob->entries.pop_back();
        // Without a name of its own the entry gets one from the output settings, which both jobs
        // share.
        gJob->entries[0].Frame().hasOwnName = 0;
        gJob->output.path = folder + "/Pict";
        for (const char* const name : {"First", "Second"}) ASSERT_TRUE(SaveJob(*gJob, name));
        // Selects both jobs in the dialog, starts them, closes it and returns the number of files.
        // The status is reset before the run unless again is false.
        const auto run = [&](int answer, bool again = true) {
            test::WhenModal([&](HWND dialog) {
                EXPECT_EQ(GetDialogId(dialog), dialogs::multi_job::kDialog);
                EXPECT_TRUE(IsItemChecked(dialog, dialogs::multi_job::kResetsStatus));
                if (!again) test::ClickItem(dialog, dialogs::multi_job::kResetsStatus);
                SelectAllLines(dialog, dialogs::multi_job::kJobs);
                SendCommand(dialog, dialogs::multi_job::kJobs);
                test::AnswerAlert(answer);
                test::ClickItem(dialog, dialogs::multi_job::kStart);
                test::ClickItem(dialog, IDCANCEL);
            });
            RunMultiJobDialog(GetJobWindow());
            return ListFolder(folder).size();
        };
        const SavedPictures saved;
        // After "No" neither of the jobs may run, not even the first one, which alone would harm
        // nothing.
        EXPECT_EQ(run(IDNO), 0);
        EXPECT_EQ(saved.Count(), 0);
        EXPECT_EQ(run(IDYES), 1);
        // There is one file but two reports: the second job has written over the file of the
        // first, as the person allowed.
        EXPECT_EQ(saved.Count(), 2);
        const std::string file = ListFolder(folder).front().name;
        EXPECT_EQ(LatestNews(), "File written: " + file + " (" + folder + ")");
        for (const char* const name : {"First", "Second"}) {
            // The jobs are read from the disk again, since the run has to save the new status with
            // them.
            const auto job = OpenJob(name);
            ASSERT_TRUE(job);
            EXPECT_EQ(job->entries[0].Status(), JobStatus::kDone) << name;
        }
        // Both jobs are finished and not reset, so nothing runs and the count stays at 2. The
        // alert names the box that would help.
        run(IDOK, false);
        EXPECT_NE(test::LastAlert().find("\"Reset status before execution\""), std::string::npos);
        EXPECT_EQ(saved.Count(), 2);
        // The one that was open before is open again.
        ASSERT_TRUE(gJob);
        // SaveJob was called for "Second" last, so this is the name that the open job had before
        // the runs.
        EXPECT_EQ(gJob->name, "Second");
    });
}

// Hears when the first job has written its files.
class FirstJobWatch : public SessionView {
 public:
    // Takes what is to be done when the first files are reported and signs itself in at once.
    explicit FirstJobWatch(std::function<void()> act) : m_act(std::move(act)) {
        AddSessionWindow(this);
    }
    ~FirstJobWatch() override { RemoveSessionWindow(this); }
    void PicturesSaved(const std::vector<std::string>&) override {
        // Empties m_act before it is called. The report of the second job then finds nothing to
        // do, and neither would one that comes during the call.
        if (m_act) std::exchange(m_act, {})();
    }

 private:
    std::function<void()> m_act;
};

// The jobs write to different files and the folder is empty at the start, so there is nothing to
// ask about. While the first one runs, a foreign file comes to the place of the second, which must
// not replace it.
TEST_F(JobWindowTest, ReplacesNoFileThatHasComeWhileTheJobBeforeRan) {
    const std::string folder = m_home.Folder().File("out");
    std::filesystem::create_directory(folder);
    RunSession([&](HWND) {
        OpenWithEntries();
        gJob->entries.pop_back();
        gJob->entries[0].Frame().hasOwnName = 0;
        for (const char* const name : {"First", "Second"}) {
            gJob->output.path = folder + "/" + name;
            ASSERT_TRUE(SaveJob(*gJob, name));
        }
        // gJob has the output path of the last round here, so this is the file that the second job
        // will write.
        const std::string file = PlanJob(*gJob, {0}).front().path;
        const std::vector<uint8_t> others{1, 2, 3};
        // Acts between the two jobs: after the look at the folder at the start, and before the
        // second one writes.
        const FirstJobWatch watch([&] { SaveFileAtomically(file, others); });
        test::WhenModal([&](HWND dialog) {
            SelectAllLines(dialog, dialogs::multi_job::kJobs);
            SendCommand(dialog, dialogs::multi_job::kJobs);
            test::ClickItem(dialog, dialogs::multi_job::kStart);
            test::ClickItem(dialog, IDCANCEL);
        });
        RunMultiJobDialog(GetJobWindow());
        EXPECT_EQ(ReadWholeFile(file), others);
        // The file of the first job and the foreign one. The second job has added none under
        // another name either.
        EXPECT_EQ(ListFolder(folder).size(), 2);
        EXPECT_NE(test::LastAlert().find("has come into the folder"), std::string::npos);
    });
}

// A picture that was turned on the light table but not yet written anew has to come into the job
// turned. This holds for one in an album and for one anywhere else.
TEST_F(JobWindowTest, TurnsDroppedPicturesAsTheLightTableShowsThem) {
    RunSession([this](HWND) {
        RunCommand(kJobsCommand);
        ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
        std::optional<Album> album = Album::Open("Trip");
        ASSERT_TRUE(album);
        for (const char* const name : {"a.jpg", "b.jpg"})
            std::filesystem::copy_file(CopySample(name), album->Folder() + name);
        album->SyncWithFolder();
        AlbumEntry* const turned = album->Find(album->Folder() + "b.jpg");
        ASSERT_TRUE(turned);
        turned->turn = WaitingTurn{ReduceOrientation({.rotation = 1})};
        // The drop reads the album from the disk, so the turn has to be saved before.
        ASSERT_TRUE(album->Save());
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {album->Folder()}}, *gJob));
        ASSERT_EQ(gJob->entries.size(), 2);
        // The untouched picture is checked too, so that a turn given to the whole album would be
        // noticed.
        for (const JobEntry& entry : gJob->entries)
            EXPECT_EQ(entry.settings.rotation, entry.path.ends_with("b.jpg") ? 1 : 0);

        const std::string elsewhere = CopySample("c.jpg");
        // A picture outside of an album has no entry to hold its turn, so the turn is kept by the
        // path of the file.
        KeepTurn(elsewhere, turned->turn);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {elsewhere}}, *gJob));
        EXPECT_EQ(gJob->entries.back().settings.rotation, 1);
        gJob.reset();
    });
}

// Two programs may have the same job open.
TEST_F(JobWindowTest, AsksBeforeItReplacesWhatAnotherRunHasSaved) {
    // A copy of the job plays the other program. As long as the file is the one this program
    // saved, saving needs no question; after the copy has been saved over it, it does.
    RunSession([](HWND) {
        OpenWithEntries();
        ASSERT_TRUE(SaveJob(*gJob, "Shared"));
        Job other = *gJob;
        // Saves with Control+S in the list and counts the entries in the file, so the result shows
        // which version is on the disk.
        const auto save = [] {
            test::Key(GetDlgItem(GetJobWindow(), kEntries), 'S', MK_CONTROL);
            return OpenJob("Shared")->entries.size();
        };
        gJob->entries.pop_back();
        EXPECT_EQ(save(), 1);
        ASSERT_TRUE(SaveJob(other, "Shared"));
        // No answer was queued, so the alert was answered with no and the two entries of the other
        // program are still there.
        EXPECT_EQ(save(), 2) << "the answer was no";
        test::AnswerAlert(IDYES);
        EXPECT_EQ(save(), 1);
        gJob.reset();
    });
}

// The setting counts alone, which nobody would notice before the job has run.
TEST_F(JobWindowTest, SaysThatWorkOnDroppedPicturesStaysBehind) {
    // Dropped pictures are added with a setting, not with the frames that were worked on earlier.
    // The dialog has to show a notice when such work exists, and stay silent when it doesn't.
    RunSession([this](HWND) {
        const std::string edited = CopySample("edited.jpg"),
                          untouched = CopySample("untouched.jpg");
        std::filesystem::create_directory(m_home.Folder().File("moved"));
        const std::string moved = m_home.Folder().File("moved/edited.jpg");
        // Drops the path, returns whether the notice was visible and cancels. Nothing is added, so
        // it can be called again and again without changing the job.
        const auto saysSo = [](const std::string& path) {
            bool isShown = false;
            test::WhenModal([&](HWND dialog) {
                isShown = IsWindowVisible(GetDlgItem(dialog, dialogs::processing_options::kNotice));
                const std::string text = GetItemText(dialog, dialogs::processing_options::kNotice);
                EXPECT_EQ(text.find("Add all frames of the picture") != std::string::npos, isShown);
                EXPECT_TRUE(IsItemChecked(dialog, dialogs::processing_options::kAdjusts));
                test::ClickItem(dialog, IDCANCEL);
            });
            EXPECT_FALSE(AddDroppedToJob(GetJobWindow(), {.files = {path}}, *gJob));
            return isShown;
        };
        // Both pictures have been opened, but just one will be changed. Having been looked at must
        // not count as work.
        ASSERT_EQ(OpenPicture(untouched), SwitchResult::kSwitched);
        ASSERT_EQ(OpenPicture(edited), SwitchResult::kSwitched);
        RunCommand(kJobsCommand);
        EXPECT_FALSE(saysSo(edited));
        CurrentFrame().toneBlocks[kRedTone].maximumOutput = 70;
        EXPECT_TRUE(saysSo(edited)) << "while it is open";
        // Opening another picture closes the edited one, so from here on its work is known from
        // what was stored.
        ASSERT_EQ(OpenPicture(untouched), SwitchResult::kSwitched);
        EXPECT_FALSE(saysSo(untouched));
        EXPECT_TRUE(saysSo(edited));
        EXPECT_TRUE(saysSo(m_home.Folder().Path().string())) << "in a folder";
        std::filesystem::rename(edited, moved);
        // The picture has another path now, and its work has to be found all the same.
        EXPECT_TRUE(saysSo(moved));
        gJob.reset();
    });
}

TEST_F(JobWindowTest, ShowsTheSoundPartOfDamagedPictures) {
    // One copy is cut to a hundredth of its size and one to a half. All three are added; the half
    // has to show what can be read, and the first one has nothing to show.
    RunSession([this](HWND) {
        RunCommand(kJobsCommand);
        const std::string head = CopySample("head.jpg"), half = CopySample("half.jpg"),
                          whole = CopySample("whole.jpg");
        const auto size = std::filesystem::file_size(whole);
        std::filesystem::resize_file(head, size / 100);
        std::filesystem::resize_file(half, size / 2);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {head, half, whole}}, *gJob));
        ASSERT_EQ(gJob->entries.size(), 3);
        EXPECT_TRUE(test::PumpUntil(
            [] { return gJob->entries[1].thumbnail && gJob->entries[2].thumbnail; }));
        EXPECT_FALSE(gJob->entries[0].thumbnail) << "no row of it is sound";
        gJob.reset();
    });
}

TEST_F(JobWindowTest, ShowsDroppedPhotographsAsAnotherProgramHasTurnedThem) {
    // Both versions carry the same time, so the file is still the same photograph and has only
    // been turned. No question is expected for it, but its small picture has to follow.
    const std::string path = m_home.Folder().File("photograph.tif");
    const auto write = [&](int width, int height) {
        TiffDirectory tags;
        tags.SetTagText(36867, "2026:12:27 08:00:00");
        test::WriteTaggedPicture(path, std::move(tags), width, height);
    };
    write(60, 40);
    RunSession([&](HWND) {
        RunCommand(kJobsCommand);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {path}}, *gJob));
        JobEntry& entry = gJob->entries[0];
        // Both small pictures are asked for, as the plain one and the corrected one can be there
        // at different times.
        const auto isShown = [&] { return entry.thumbnail && entry.corrected; };
        ASSERT_TRUE(test::PumpUntil(isShown));
        write(40, 60);
        entry.settings.status = JobStatus::kDone;
        // Taking the corrected picture away makes the window look at the file again, which is when
        // the turn is noticed.
        entry.corrected = nullptr;  // as when the job is opened
        ASSERT_TRUE(test::PumpUntil(isShown));
        EXPECT_EQ(entry.Status(), JobStatus::kWaiting) << "its file shows the picture of before";
        // The file was 60 by 40 and is now 40 by 60, so the new small picture has to be higher
        // than wide.
        EXPECT_LT(GetDibWidth(*entry.thumbnail), GetDibHeight(*entry.thumbnail));

        // Turned back once more. This time the change has to be noticed through an edit, which is
        // begun and ended without touching anything.
        write(60, 40);
        entry.settings.extras.adjusts = 0;
        RefreshJobWindow();
        Select({0});
        Press(kEditEntry);
        ASSERT_TRUE(IsEditingJobEntry());
        Press(kEditEntry);
        ASSERT_FALSE(IsEditingJobEntry());
        ASSERT_TRUE(test::PumpUntil(isShown)) << "after it was looked at";
        EXPECT_GT(GetDibWidth(*entry.thumbnail), GetDibHeight(*entry.thumbnail));
        gJob.reset();
    });
}

// Of hundreds that are added together nobody would miss one.
TEST_F(JobWindowTest, NamesDroppedPicturesThatCannotBeRead) {
    // The empty file can't become an entry. The whole one beside it has to be added all the same,
    // and one alert names the file that was left out.
    RunSession([this](HWND) {
        RunCommand(kJobsCommand);
        const std::string empty = CopySample("empty.jpg"), whole = CopySample("whole.jpg");
        std::filesystem::resize_file(empty, 0);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        const test::AlertList alerts;
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {empty, whole}}, *gJob));
        EXPECT_EQ(gJob->entries.size(), 1);
        ASSERT_EQ(alerts.texts.size(), 1);
        EXPECT_TRUE(alerts.texts[0].ends_with("\n" + empty)) << alerts.texts[0];
        gJob.reset();
    });
}

// Not every kind of file can have 16 bits.
TEST_F(JobWindowTest, AddsFramesWithTheBitsOfTheirPicture) {
    RunSession([](HWND) {
        CurrentFrame().bitsPerChannel = 16;  // the settings of a scan
        OpenWithEntries();
        // The frame asked for 16 bits, but the open picture has 8, and the entry has to go by the
        // picture.
        EXPECT_EQ(gJob->entries[0].Frame().bitsPerChannel, 8);
        gJob->isModified = false;
    });
}

TEST_F(JobWindowTest, StartsWithWhatWasAddedLast) {
    // Two entries are selected when a third is added. If the selection stayed as it was, the
    // button would say 2 and the new entry would be left out of the run.
    RunSession([](HWND) {
        OpenWithEntries();
        Select({0, 1});
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        Press(kAddFrame);
        ASSERT_EQ(gJob->entries.size(), 3);
        EXPECT_TRUE(GetItemText(GetJobWindow(), kStart).ends_with("(3)"));
        gJob->isModified = false;
    });
}

TEST_F(JobWindowTest, AsksForAnUnsavedJobBeforeTheProgramEnds) {
    // The job is left marked as modified here. "Cancel" has to keep the program and the job, and
    // "No" ends the program without saving.
    RunSession([](HWND) {
        OpenWithEntries();
        test::AnswerAlert(IDCANCEL);
        RunCommand(kQuitCommand);
        EXPECT_TRUE(GetMainWindow());
        EXPECT_TRUE(gJob);
        test::AnswerAlert(IDNO);
        RunCommand(kQuitCommand);
    });
    // Looked at after the session, as the job has to be gone together with the program that it
    // belonged to.
    EXPECT_FALSE(gJob);
}

}  // namespace
}  // namespace qm
