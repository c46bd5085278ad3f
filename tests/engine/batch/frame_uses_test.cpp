/*
 * Checks the search for everything that still names a mask, a film profile, a settings set or an
 * option set. The tests put a frame or a number in one place after another, such as the frame
 * list, snapshots, session files, sets, jobs and hot folders, and ask the search whether it is
 * found. They also check what depends on the answer: new records get numbers and names that nobody
 * uses, an unreadable file makes everything count as used, and a mask shared with another picture
 * is copied before a change. The fixture works on global session state, which it clears after each
 * test.
 */
#include "engine/frames/frame_uses.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/batch/save_frames.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_sets.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/lent_session.h"
#include "engine/session/option_sets.h"
#include "engine/session/session_settings.h"
#include "engine/source/source_list.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "support/undated_file.h"

namespace qm {
namespace {

const std::string kFamily = "CvFa";

class FrameUsesTest : public testing::Test {
 protected:
    FrameUsesTest() {
        for (const char* const name : {"first.tif", "second.tif"}) {
            test::TestPicture picture(60, 40, 3, 8);
            // Only the first of three channels is set, so both files hold the same red picture.
            // The last test needs them equal to compare what is written from each.
            for (size_t i = 0; i < picture.samples.size(); i += 3) picture.samples[i] = 200;
            test::WriteTiff(File(name), picture);
        }
        // EXPECT is used because the fatal assertions of GoogleTest return from their function,
        // which a constructor doesn't allow. For the same reason a failed ASSERT in Open leaves
        // only Open, and the test goes on.
        EXPECT_TRUE(OpenPreferenceFile());
        Open("first.tif");
    }
    ~FrameUsesTest() override {
        // The globals are cleared while the folder of the test still exists: m_home is a member,
        // so it is destroyed only after this body has run.
        gJob.reset();
        ForgetFrameSnapshots();
        CloseFilmStores();
        WritableDefaultFrameSettings() = {};
        test::EndSession();
    }

    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    void Open(const std::string& name) const {
        ASSERT_TRUE(SourceOpenImage(File(name)));
        ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
        InitSessionSettings({});
        WritableGeneralSettings().saveFileToFile = 1;
    }
    // Writes to the session file of the picture that is open at the moment, so callers open the
    // right picture first. The kind selects the list type, which lets frames for film be stored
    // apart from the others.
    static void Store(const FrameList& frames, const OriginalKind& kind = {}) {
        EXPECT_TRUE(SaveFrameList(frames, gSessionFile, GetFrameListType(kind)));
    }
    // Snapshots are forgotten too. Otherwise frames of an earlier list would still count as users
    // after they were replaced.
    static void Put(const FrameList& frames) {
        gFrameList = frames;
        ForgetFrameSnapshots();
    }

    test::DataHome m_home;
};

const SelectionMask kLeft{Region(RECT{0, 0, 30, 40}), {0, 0, 60, 40}};

// Whatever a frame names stays as long as the frame is anywhere, and what is new gets other names.
TEST_F(FrameUsesTest, FindEveryFrameThatExists) {
    const FrameSettings plain = CurrentFrame();
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", kLeft));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 2, "Mask_2", kLeft));
    FrameSettings frame = plain;
    // One frame names a mask in a colour layer and another in a dust set, so both places have to
    // be searched. No film profile 2502 is stored here; the frame alone holds that number.
    frame.colorLayerCount = frame.dustSetCount = 1;
    StoreText(frame.colorLayers[0].maskName, "Mask_1");
    StoreText(frame.dustSets[0].maskName, "Mask_2");
    frame.filmProfileId = 2502;
    frame.filmFamilyCode = StoredFilmFamilyCode(kFamily);

    const OriginalKind film{.transparent = true};
    const FourCharCode setType = GetFrameSetType({.furtherKindInUse = true});
    const auto removeAll = [](FourCharCode type) {
        RemoveResourceRange(gPreferenceFile, type, 0, 0);
    };
    const auto makeJob = [&] {
        Job job = MakeNewJob();
        AddEntry(job, MakeEntry(frame, JobEntryKind::kFile));
        return job;
    };
    // Declared outside the cases because one function opens the loan and another ends it, and both
    // refer to this variable.
    std::unique_ptr<LentSession> loan;
    struct Case {
        const char* user;
        std::function<void()> add;
        std::function<void()> remove;
    };
    const Case kCases[] = {
        {"the current frame", [&] { Put({frame}); }, [&] { Put({plain}); }},
        {"another frame",
         [&] {
             Put({plain, frame});
         },
         [&] { Put({plain}); }},
        {"a deleted frame",
         [&] {
             // The list is assigned directly and not by Put, so the snapshot taken before stays
             // the only holder of the frame.
             gFrameList = {frame, plain};
             SaveFrameSnapshot();
             gFrameList = {plain};
         },
         [&] { Put({plain}); }},
        {"a frame for film", [&] { Store({frame}, film); }, [&] { Store({plain}, film); }},
        {"a frame of another picture",
         [&] {
             // The frame is written to the session file of the second picture. When the first is
             // open again, it can be found only on disk.
             Open("second.tif");
             Store({plain, frame});
             Open("first.tif");
         },
         [&] {
             Open("second.tif");
             Store({plain});
             Open("first.tif");
         }},
        {"a frame that is aside",
         [&] {
             // The frame is in the list when the loan opens another picture, and it must be found
             // although that picture has taken its place.
             Put({frame});
             loan = std::make_unique<LentSession>();
             EXPECT_EQ(loan->Open(File("second.tif")), kNoImageError);
         },
         [&] {
             loan.reset();
             Put({plain});
         }},
        {"new frames", [&] { WritableDefaultFrameSettings() = frame; },
         [&] { WritableDefaultFrameSettings() = plain; }},
        {"a frame set",
         [&] {
             SaveFrameSet(gPreferenceFile, setType, "Set", {plain, frame});
         },
         [&] { removeAll(setType); }},
        {"a settings set", [&] { SaveSettingsSet(gPreferenceFile, "Set", frame); },
         [&] { removeAll(kSettingsSetType); }},
        {"the open job", [&] { gJob = makeJob(); }, [&] { gJob.reset(); }},
        {"a saved job",
         [&] {
             Job job = makeJob();
             EXPECT_TRUE(SaveJob(job, "Job"));
         },
         [&] { DeleteJob("Job"); }},
    };
    for (const Case& test : kCases) {
        SCOPED_TRACE(test.user);
        const auto count = [] {
            // Contains adds 0 or 1 to the number of masks. The sum must be 0 before each case,
            // which also proves that the case before has removed its frame.
            return FindMasksInUse().ids.size() + FindFilmsInUse(kFamily).Contains(2502);
        };
        EXPECT_EQ(count(), 0U);
        test.add();
        EXPECT_TRUE(FindMasksInUse().Contains(1) && FindMasksInUse().Contains(2));
        EXPECT_TRUE(FindFilmsInUse(kFamily).Contains(2502));
        EXPECT_FALSE(FindFilmsInUse("CvFb").Contains(2502)) << "another film of this number";

        // As after a damage, or when another run has made them.
        removeAll(kMaskType);
        removeAll(kGivenNumberType);
        EXPECT_EQ(ProposeMask().name, "Mask_3");
        EXPECT_EQ(MakeMaskNameUnique("Mask_2"), "Mask_2+");
        ResourceFile& films = GetFilmProfileStoreForFamily(kFamily);
        RemoveResourceRange(films, kGivenNumberType, 0, 0);
        EXPECT_EQ(StoreFilmProfile(films, *LoadFilmProfile(kStandardFilm, ""), "New", {}), 2503);
        // Removed again so that the next case gets 2503 as well; the masks are written back for
        // the same reason.
        RemoveResource(films, kFilmProfileType, 2503);
        WriteMaskRecord(kMaskType, 1, "Mask_1", kLeft);
        WriteMaskRecord(kMaskType, 2, "Mask_2", kLeft);
        test.remove();
    }
    EXPECT_TRUE(FindMasksInUse().ids.empty());
}

TEST_F(FrameUsesTest, HotFoldersAndOptionSetsKeepTheirSets) {
    const auto set = SaveSettingsSet(gPreferenceFile, "Scans", CurrentFrame());
    const auto options = SaveOptionSet(gPreferenceFile, "Small", gGeneralSettings);
    ASSERT_TRUE(set && options);
    EXPECT_FALSE(FindRecordsInUse(&Use::settingsSet).Contains(*set));
    ASSERT_TRUE(SaveHotFolders({{.name = "Hot", .settingId = *set, .optionId = *options}}));
    EXPECT_TRUE(FindRecordsInUse(&Use::settingsSet).Contains(*set));
    EXPECT_TRUE(FindRecordsInUse(&Use::optionSet).Contains(*options));
    // They may be gone all the same; others don't step into their place.
    for (const FourCharCode type : {kSettingsSetType, kOptionSetType, kGivenNumberType})
        RemoveResourceRange(gPreferenceFile, type, 0, 0);
    // The hot folder list is now the only place that holds the old numbers, and the new records
    // must avoid them.
    EXPECT_NE(SaveSettingsSet(gPreferenceFile, "Drawings", CurrentFrame()), set);
    EXPECT_NE(SaveOptionSet(gPreferenceFile, "Large", gGeneralSettings), options);

    SaveHotFolders({});
    // An option set can name a settings set as well. The hot folders are emptied first so that
    // they can't be the reason for the answer.
    WritableGeneralSettings().internalDefaultSettingRsrcId = 150;
    SaveOptionSet(gPreferenceFile, "With a set", gGeneralSettings);
    EXPECT_TRUE(FindRecordsInUse(&Use::settingsSet).Contains(150));
}

TEST_F(FrameUsesTest, WhatCantBeReadMayUseEverything) {
    EXPECT_FALSE(FindMasksInUse().Contains(1));
    const std::string store = RemovePathFileName(gPreferenceFile.Path()) + "/QM (away.tif).prf";
    // The file has the name of a session store but no readable content. Mask 1 then counts as used
    // although nothing names it, and the result tells which file was the cause.
    ASSERT_TRUE(SaveFileAtomically(store, std::vector<uint8_t>(30000, 7)));
    EXPECT_EQ(FindMasksInUse().unreadable, store);
    EXPECT_TRUE(FindMasksInUse().Contains(1));
    // Must go before the second half, or it could be reported in place of the cut job.
    std::filesystem::remove(store);

    Job job = MakeNewJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    ASSERT_TRUE(SaveJob(job, "Cut"));
    const std::string file = *CreateJobsFolder() + "Cut/Cut.qmj";
    // One missing byte is enough to make the job count as unreadable.
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1);
    EXPECT_EQ(FindMasksInUse().unreadable, file);
}

TEST_F(FrameUsesTest, OtherPicturesStayAsTheyAreWhenAMaskIsChanged) {
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Sky", kLeft));
    FrameSettings& frame = CurrentFrame();
    frame.colorLayerCount = 1;
    frame.colorLayers[0].enabled = 1;
    frame.colorLayers[0].form = kSixColors;
    frame.colorLayers[0].sixColorTable[0] = -80;
    StoreText(frame.colorLayers[0].maskName, "Sky");
    const auto write = [&] {
        const std::string path = File("out.tif");
        EXPECT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, path).outcome,
                  WriteResult::kWritten);
        return test::ReadUndated(path);
    };
    EXPECT_EQ(MaskForChange("Sky"), "Sky") << "nobody else has it";
    // A copy, because the name "frame" refers to the current frame and other pictures are opened
    // before the values are needed again.
    const FrameSettings corrected = frame;
    Store(gFrameList);
    // Opened anew so that the first output comes from the stored frames, just as the last one
    // will.
    Open("first.tif");
    const std::string before = write();

    Open("second.tif");
    Put({corrected});
    // The stored frame of the first picture uses "Sky" too, so the change goes to a copy named
    // "Sky+". Inverting "Sky" itself would alter the first picture at its next output.
    const auto mask = MaskForChange("Sky");
    ASSERT_EQ(mask, "Sky+");
    ASSERT_TRUE(InvertNamedMask(kMaskType, *mask));
    StoreText(CurrentFrame().colorLayers[0].maskName, *mask);
    // Both pictures have equal samples and corrections, so only the inverted mask can make this
    // output differ.
    EXPECT_FALSE(write() == before);
    Store(gFrameList);
    // Only the second picture uses the copy, so no further copy is made.
    EXPECT_EQ(MaskForChange("Sky+"), "Sky+");

    Open("first.tif");
    EXPECT_TRUE(write() == before);
}

}  // namespace
}  // namespace qm
