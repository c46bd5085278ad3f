/*
 * Checks the support log, the run of an outside inspection program, and the copying and resetting
 * of the preference files. Each test works in a data home of its own, but the stores, the frame
 * list and the job are global, so the session is ended after each one. The reset tests first store
 * records, then call DeletePreferenceFiles and look at what is left: plain settings go, while work
 * and records that something else names by number or name stay. A reset that cannot be written
 * must change nothing.
 */
#include "engine/support/support_log.h"

#include <gtest/gtest.h>
#include <sys/utsname.h>

#include <chrono>
#include <filesystem>

#include "engine/base/bytes/four_char_code.h"
#include "engine/base/files/atomic_file.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/batch/jobs/job.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/layout/layout_records.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "engine/support/preference_files.h"
#include "platform/base/string_table.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/small_files.h"

namespace qm {
namespace {

class SupportLogTest : public testing::Test {
 protected:
    // This body runs before m_home is destroyed, so the session ends while its data home still
    // exists.
    ~SupportLogTest() override { test::EndSession(); }
    // The slash at the end is needed, as callers append file names directly.
    std::string Folder() const { return m_home.Folder().Path().string() + "/"; }
    std::string ReadLog() const {
        const auto bytes = ReadWholeFile(Folder() + "QM_LogFile.txt");
        return bytes ? std::string(bytes->begin(), bytes->end()) : "";
    }
    // Each script goes to the same path, so a new one replaces the last and has to be run before
    // the next is made. The permission to execute is set after saving, since the file is written
    // as plain text.
    std::string MakeScript(const std::string& commands) const {
        const std::string path = Folder() + "gadget";
        EXPECT_TRUE(SaveFileAtomically(path, "#!/bin/sh\n" + commands + "\n"));
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        return path;
    }
    test::DataHome m_home;
};

TEST_F(SupportLogTest, HoldsTheSystemAndTheSettings) {
    OpenPreferenceFile();
    gFrameList.resize(2);
    SupportLog log(Folder());
    ASSERT_TRUE(log.IsOpen());
    log.WriteSupportLog(MakeFourCharCode("QMAp"), true);
    // Another run of the program leaves it alone.
    EXPECT_FALSE(SupportLog(Folder()).IsOpen());
    EXPECT_FALSE(SupportLog("").IsOpen()) << "nothing lands where the program was started";
    // The size before the settings are written; the check below wants more than 1000 bytes on top
    // of it, so a log with the system facts alone would fail.
    const size_t facts = ReadLog().size();
    log.WriteSettings(gFrameList);
    log.CloseSupportLog();
    const std::string text = ReadLog();
    EXPECT_TRUE(text.starts_with("*** Quillomere LOGFILE ***\r\n"));
    // The number is the four characters as bytes, the first one highest: Q is 51, M 4d, A 41 and p
    // 70.
    EXPECT_NE(text.find("0x514d4170 (QM_Launcher)"), text.npos);
    utsname system;
    ASSERT_EQ(uname(&system), 0);
    EXPECT_NE(text.find(system.release), text.npos);
    EXPECT_NE(text.find("Memory       : "), text.npos);
    EXPECT_GT(text.size(), facts + 1000);
    EXPECT_TRUE(text.ends_with("*** END ***\r\n"));
}

TEST_F(SupportLogTest, StopsAnInspectionThatNeverEnds) {
    // Both output streams end up in one text, in the order they were written.
    EXPECT_EQ(RunGadget(MakeScript("echo found; echo problem >&2")), "found\nproblem\n");
    const auto start = std::chrono::steady_clock::now();
    // yes writes without end, so the run has to be cut off while the text is below 2 MiB. With
    // exec it takes the place of the shell, and no child process is left to go on writing.
    EXPECT_LT(RunGadget(MakeScript("exec yes")).size(), size_t{2} << 20);
    constexpr std::chrono::milliseconds kPatience{2000};  // a busy machine is slow to begin
    // What was written before the time ran out is still returned. The limit of 9 seconds below
    // covers this run and the one before, far less than the 60 of the sleep.
    EXPECT_EQ(RunGadget(MakeScript("echo begun; exec sleep 60"), kPatience), "begun\n");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(9));
    EXPECT_EQ(RunGadget(Folder() + "missing"), "Gadget: Process Creation Failed\r\n");
}

TEST_F(SupportLogTest, PreferencesBeginAnew) {
    ASSERT_TRUE(OpenPreferenceFile());
    constexpr FourCharCode kType = MakeFourCharCode("Test");
    constexpr uint8_t kValue[] = {7};
    // A record of a type made up for this test, which nothing else names; it has to be gone after
    // the reset.
    ASSERT_TRUE(AddResource(gPreferenceFile, kType, 1, kValue, ""));
    PageLayout pages;
    pages.pageCount = 3;
    ASSERT_TRUE(StoreLayout(gPreferenceFile, pages));
    WritableGeneralSettings().generalKeepSetting = 1;
    const std::string picture = Folder() + "lake.jpg";
    std::filesystem::copy_file(ResourceFolder() + "/images/sample.jpg", picture);
    const int place = AddRecentImage(picture).index;
    const std::string copies = Folder() + "copies/";
    std::filesystem::create_directory(copies);
    EXPECT_TRUE(CopyPreferenceFiles(copies));
    EXPECT_FALSE(std::filesystem::is_empty(copies));

    EXPECT_TRUE(DeletePreferenceFiles());
    // The reset leaves a new preference file in use, so the program can go on storing without
    // opening it again.
    EXPECT_TRUE(gPreferenceFile.IsStored());
    EXPECT_FALSE(ViewResource(gPreferenceFile, kType, 1));
    EXPECT_EQ(LoadStoredLayout(gPreferenceFile)->pageCount, 3) << "its pages are work";
    EXPECT_EQ(gGeneralSettings.generalKeepSetting, 0);
    EXPECT_EQ(GetRecentImagePath(place), picture) << "the frames of pictures are found by it";
}

TEST_F(SupportLogTest, AFullDiskLeavesThePreferencesAsTheyAre) {
    ASSERT_TRUE(OpenPreferenceFile());
    const SelectionMask mask{Region(RECT{0, 0, 5, 5}), {0, 0, 9, 9}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", mask));
    ASSERT_TRUE(SaveSettingsSet(gPreferenceFile, "Drawings", {}));
    {
        // With so little room the new preferences cannot be written, and the reset has to report
        // it.
        const test::SmallFiles disk(100);
        EXPECT_FALSE(DeletePreferenceFiles());
    }
    // Closing the file, dropping the copies and opening it again makes the check below read what
    // is on disk, not what was still in memory.
    gPreferenceFile.Close();
    ForgetStoreCopies();
    ASSERT_TRUE(OpenPreferenceFile());
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Mask_1"), mask) << "frames of other pictures need it";
}

// Jobs, hot folders and other pictures stay. They would come upon something else otherwise.
TEST_F(SupportLogTest, WhatOthersNameOutlivesThePreferences) {
    ASSERT_TRUE(OpenPreferenceFile() && OpenPictureStore());
    const SelectionMask mask{Region(RECT{0, 0, 5, 5}), {0, 0, 9, 9}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", mask));
    const auto used = SaveSettingsSet(gPreferenceFile, "Scans", {});
    const auto unused = SaveSettingsSet(gPreferenceFile, "Drawings", {});
    // The hot folder names Scans by its number, so that set has to stay with its name and picture.
    // Nothing names Drawings, which makes it free to go.
    ASSERT_TRUE(used && unused && SaveHotFolders({{.name = "Hot", .settingId = *used}}));
    FrameSettings frame;
    // Storing writes the number of the new record into the frame. The job gets a copy of the frame
    // with this first number.
    ASSERT_TRUE(StoreCloning(frame, {.frameRect = {0, 0, 1, 1}}));
    const int32_t cloned = frame.cloningRecordId;
    gJob = Job{};
    gJob->entries.emplace_back().Frame() = frame;
    // The local frame now has a record that the job does not name, so one record, the job's, is to
    // remain.
    ASSERT_TRUE(StoreCloning(frame, {.frameRect = {0, 0, 1, 1}}));

    EXPECT_TRUE(DeletePreferenceFiles());
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Mask_1"), mask);
    EXPECT_EQ(GetResourceName(gPreferenceFile, kSettingsSetType, *used), "Scans");
    EXPECT_TRUE(ViewResource(gPreferenceFile, kPictureOfSetType, *used));
    EXPECT_FALSE(GetResourceName(gPreferenceFile, kSettingsSetType, *unused));
    // Numbers are not given out again: the new set must come after the removed one, or an old
    // reference to Drawings would find it. An empty optional is less than a number, so a failed
    // save fails here too.
    EXPECT_GT(SaveSettingsSet(gPreferenceFile, "New", {}), unused);
    EXPECT_EQ(GetResourceIdByIndex(gSessionFile, kCloningType, 1), cloned);
    EXPECT_EQ(CountResources(gSessionFile, kCloningType), 1);
    gJob.reset();
}

}  // namespace
}  // namespace qm
