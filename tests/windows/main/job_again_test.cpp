// Jobs that have run and are used again: corrected, added to, and run a second time. Each print
// keeps its one file, and no other one gets it.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <utility>

#include "dialogs/alert.h"
#include "dialogs/jobs.h"
#include "dialogs/missing_picture.h"
#include "dialogs/multi_job.h"
#include "dialogs/output_settings.h"
#include "engine/base/files/folders.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/frames/frame_list.h"
#include "engine/source/rename_follower.h"
#include "job_session.h"
#include "support/tagged_picture.h"
#include "support/undated_file.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/jobs/job_additions.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/batch/jobs/multi_job_dialog.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/main/commands.h"

namespace qm {
using namespace dialogs::jobs;
namespace {

// Runs jobs whose prints are already done once more, and compares the files in the output folder
// before and after. A test opens a job through OpenJobWithPrints, runs it and keeps a snapshot
// from Written; then it corrects, cuts, pastes or renames and runs again. Answers have to be set
// before the press that brings a dialog up. Replace notes the question in m_question, which
// ExpectReplaced and WasAskedAbout read. The job itself is the global gJob, so a second round has
// to drop the old one first.
constexpr int kResetStatusCommand = 3;  // of the menu of the list

using Files = std::map<std::string, std::string>;  // name and contents

class JobAgainTest : public JobWindowSession {
 protected:
    JobAgainTest() { std::filesystem::create_directory(Folder()); }
    ~JobAgainTest() override { gJob.reset(); }

    std::string Folder() const { return m_home.Folder().File("out"); }
    Files Written() const {
        Files files;
        for (const FolderEntry& file : ListFolder(Folder()))
            files[file.name] = test::ReadUndated(Folder() + "/" + file.name);
        return files;
    }
    static std::vector<std::string> Names(const Files& files) {
        std::vector<std::string> names;
        for (const auto& [name, contents] : files) names.push_back(name);
        return names;
    }

    // Sends a key to the list of entries as if Ctrl were held: X cuts, C copies, V pastes, and N
    // begins a new job.
    static void Key(int key) {
        test::Key(GetDlgItem(GetJobWindow(), kEntries), key, MK_CONTROL);
        test::Pump();
    }

    // Each shows another part of the scan, and has no name of its own.
    static void AddPrints(int count) {
        FrameSettings frame = CurrentFrame();
        frame.hasOwnName = 0;
        // The command adds all frames of gFrameList, so the list holds just the new ones meanwhile
        // and gets its old frames back at the end.
        const FrameList before = std::exchange(gFrameList, {});
        for (int i = 0; i < count; ++i) {
            // Each is narrower than the one before, 0.9, 0.81, 0.729 of the width, so no two
            // prints of one call show the same part and a mixed-up file is noticed.
            frame.frameRect.width *= 0.9;
            frame.unrotatedRect = frame.rotationBaseRect = frame.frameRect;
            gFrameList.push_back(frame);
        }
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        Press(kAddAllFrames);
        gFrameList = before;
    }
    // Expects `count` entries in all, so the job must be empty when this is called. A failed
    // ASSERT leaves this helper only, and the test goes on.
    void OpenJobWithPrints(int count, bool restartsNumbers) {
        RunCommand(kJobsCommand);
        if (!gJob) Key('N');
        gJob->output = {Folder() + "/LET-", OutputType::Tiff, {}};
        gJob->output.options.zeroPadding = 1;
        gJob->output.options.resetPerBatch = restartsNumbers;
        if (count > 0) AddPrints(count);
        ASSERT_EQ(gJob->entries.size(), count);
    }
    // The same button begins and ends editing; the second press asks whether to keep the change.
    // The red limit of 70 makes the new file differ from the old one, which ExpectReplaced needs.
    // Nothing stays selected, so that the next Start takes in the whole job.
    static void Correct(size_t entry) {
        Select({entry});
        Press(kEditEntry);
        ASSERT_EQ(GetEditedEntry(), entry);
        CurrentFrame().toneBlocks[kRedTone].maximumOutput = 70;
        test::AnswerAlert(IDYES);
        Press(kEditEntry);
        Select({});
    }
    static void ChooseOutput(const std::function<void(HWND)>& change) {
        test::WhenModal([&](HWND dialog) {
            ASSERT_EQ(GetDialogId(dialog), dialogs::output_settings::kDialog);
            change(dialog);
            test::ClickItem(dialog, IDOK);
        });
        Press(kOutputSettings);
    }
    static void ChooseStartIndex(const char* index) {
        ChooseOutput([&](HWND dialog) {
            test::TypeInto(dialog, dialogs::output_settings::kStartIndex, index);
        });
    }
    static void ChooseName(const char* name) {
        ChooseOutput([&](HWND dialog) {
            test::TypeInto(dialog, dialogs::output_settings::kNamePart1, name);
        });
    }
    static void Delete(const EntryChoice& entries) {
        Select(entries);
        test::AnswerAlert(IDYES);
        Press(kDeleteEntries);
    }
    // Answers the next question with "Replace".
    void Replace() {
        test::WhenModal([this](HWND dialog) {
            ASSERT_EQ(GetDialogId(dialog), dialogs::alert::kDialog);
            m_question = GetItemText(dialog, dialogs::alert::kText);
            test::ClickItem(dialog, dialogs::alert::kFirstButton);
        });
    }
    // The handler of the dialog is queued first, then prepareAnswers adds those for the questions
    // that come up while the jobs run inside it. Cancel, clicked after the run, closes the dialog
    // and lets RunMultiJobDialog return.
    static void RunAllJobs(const std::function<void()>& prepareAnswers) {
        test::WhenModal([](HWND dialog) {
            SelectAllLines(dialog, dialogs::multi_job::kJobs);
            SendCommand(dialog, dialogs::multi_job::kJobs);
            test::ClickItem(dialog, dialogs::multi_job::kStart);
            test::ClickItem(dialog, IDCANCEL);
        });
        prepareAnswers();
        RunMultiJobDialog(GetJobWindow());
    }
    bool WasAskedAbout(const std::string& file) const {
        return m_question.find(file) != std::string::npos;
    }

    // Those alone, after a question that names them. `files` becomes what is there now.
    void ExpectReplaced(const std::vector<std::string>& names, Files& files) const {
        const Files now = Written();
        for (const std::string& name : names) {
            EXPECT_TRUE(WasAskedAbout(name)) << name << " in " << m_question;
            EXPECT_TRUE(now.at(name) != files.at(name)) << name;
            files[name] = now.at(name);
        }
        // With the expected changes carried over, both snapshots must be equal: no other file has
        // changed, none is new and none is gone.
        EXPECT_TRUE(now == files) << testing::PrintToString(Names(now));
    }

    // For a second round in one test. If m_question stayed, a question of the first round would
    // still count: JobsOfOlderVersionsFindTheirFiles expects none about LET-0002.tif in its second
    // round.
    void StartAnew() {
        gJob.reset();
        m_question.clear();
        std::filesystem::remove_all(Folder());
        std::filesystem::create_directory(Folder());
    }

    std::string m_question;
};

// A number belongs to a print, not to its place. The job of 1, 2, 3, 4 becomes 3, 4, 2; the
// corrected entry stands third but must write LET-0002.tif, and the file of the deleted print
// stays as it was.
TEST_F(JobAgainTest, ACorrectedPrintReplacesItsOwnFileAlone) {
    for (const bool restartsNumbers : {true, false}) {
        RunSession([&](HWND) {
            OpenJobWithPrints(4, restartsNumbers);
            Press(kStart);
            Files files = Written();
            ASSERT_EQ(files.size(), 4);
            // The first one leaves the job, and the second one goes to its end.
            Delete({0});
            Select({0});
            Key('X');
            Key('V');
            Correct(2);
            Replace();
            Press(kStart);
            ExpectReplaced({"LET-0002.tif"}, files);

            // Neither a new print nor a copy gets a number that another one has.
            AddPrints(1);
            Select({0});
            Key('C');
            Key('V');
            Select({1});
            SendCommand(GetJobWindow(), kResetStatusCommand);
            Select({});
            Press(kStart);
            for (const auto& [name, contents] : files) EXPECT_TRUE(Written()[name] == contents);
            // Four files from the first run, that of the deleted print among them, and one each
            // for the new print and the copy.
            EXPECT_EQ(Written().size(), 6);
            // Clears the mark of unsaved changes, so that the end of the session has no question
            // to ask.
            gJob->isModified = false;
        });
        StartAnew();
    }
}

// The job of 1, 2, 3, 4 becomes 1, 3, 4 and a new print. With start index 2 the new one takes
// LET-0002.tif, whose print is gone, while the corrected fourth keeps LET-0004.tif.
TEST_F(JobAgainTest, AnotherStartIndexTakesNoFinishedFileAway) {
    RunSession([&](HWND) {
        OpenJobWithPrints(4, false);
        Press(kStart);
        Files files = Written();
        // The second one is made anew, and the last one is corrected before it is written.
        Delete({1});
        AddPrints(1);
        ChooseStartIndex("2");
        Correct(2);
        Replace();
        Press(kStart);
        // One answer was set for both files, so a single question has to name both.
        ExpectReplaced({"LET-0002.tif", "LET-0004.tif"}, files);
        // A second series begins where somebody wants it. What is corrected stays in the first one.
        ChooseName("BOX-");
        ChooseStartIndex("1");
        EXPECT_EQ(GetItemText(GetJobWindow(), kNamePreview), "Name preview: BOX-0001.tif");
        Correct(1);
        Replace();
        Press(kStart);
        ExpectReplaced({"LET-0003.tif"}, files);
        gJob->isModified = false;
    });
}

// Cutting the first print and pasting it at the end gives 2, 3, 1. If names were worked out afresh
// from the places when LET- comes back, entry 0 would get LET-0001.tif, the file of another print;
// it has to keep LET-0002.tif.
TEST_F(JobAgainTest, AnotherNameAndBackTakesNoFinishedFileAway) {
    for (const bool restartsNumbers : {true, false}) {
        RunSession([&](HWND) {
            OpenJobWithPrints(3, restartsNumbers);
            Press(kStart);
            Files files = Written();
            Select({0});
            Key('X');
            Key('V');
            ChooseName("BOX-");
            ChooseName("LET-");
            Correct(0);
            Replace();
            Press(kStart);
            ExpectReplaced({"LET-0002.tif"}, files);
            gJob->isModified = false;
        });
        StartAnew();
    }
}

// A copy begins as waiting and doesn't take over the finished file, so only one entry is left to
// run. No answer is set, as a third file replaces nothing.
TEST_F(JobAgainTest, ACopyOfAFinishedPrintWaitsForAFileOfItsOwn) {
    RunSession([&](HWND) {
        OpenJobWithPrints(2, true);
        Press(kStart);
        const Files files = Written();
        Select({0});
        Key('C');
        Key('V');
        Select({});
        EXPECT_EQ(GetItemText(GetJobWindow(), kStart), "Start (1)");
        Press(kStart);
        EXPECT_EQ(Written().size(), 3);
        for (const auto& [name, contents] : files) EXPECT_TRUE(Written()[name] == contents);
        gJob->isModified = false;
    });
}

// The new print takes LET-0004.tif while the fourth is cut. When that one returns, its file shows
// another print, so it counts as waiting, and running it must bring back the four files of the
// first run.
TEST_F(JobAgainTest, APrintThatWasCutHasItsFileWhenItComesBack) {
    RunSession([&](HWND) {
        OpenJobWithPrints(4, true);
        Press(kStart);
        Files files = Written();
        // Meanwhile another one has got its number.
        Select({3});
        Key('X');
        AddPrints(1);
        Replace();
        Press(kStart);
        Delete({3});
        // Copying nothing must leave the cut print there for the paste.
        Key('C');  // with nothing selected
        Key('V');
        EXPECT_EQ(GetItemText(GetJobWindow(), kStart), "Start (1)");
        Replace();
        Press(kStart);
        EXPECT_TRUE(Written() == files) << testing::PrintToString(Names(Written()));
        // In another job it would be that of two entries.
        Select({3});
        Key('X');
        gJob->isModified = false;
        Key('N');
        // The same prefix as before, so that the old file would fit here by name; the pasted entry
        // must wait all the same.
        gJob->output = {Folder() + "/LET-", OutputType::Tiff, {}};
        Key('V');
        EXPECT_EQ(GetItemText(GetJobWindow(), kStart), "Start (1)");
        gJob->isModified = false;
    });
}

// These have noted no names.
TEST_F(JobAgainTest, JobsOfOlderVersionsFindTheirFiles) {
    for (const bool restartsNumbers : {true, false}) {
        RunSession([&](HWND) {
            OpenJobWithPrints(3, restartsNumbers);
            Press(kStart);
            // Takes away the noted names before the job is saved and opened, so the files have to
            // be found without them.
            for (JobEntry& entry : gJob->entries) entry.file.clear();
            ASSERT_TRUE(SaveJob(*gJob, "Old"));
            ShowJob(OpenJob("Old"));
            EXPECT_EQ(GetItemText(GetJobWindow(), kStart), "Start") << "all have run";
            Delete({0});
            // Entry 0 is the second print now. Where numbers restart, its file is found and
            // replaced, which leaves three; with running numbers it gets a new one, which makes
            // four, and no question is expected.
            Correct(0);
            if (restartsNumbers) Replace();
            Press(kStart);
            EXPECT_EQ(WasAskedAbout("LET-0002.tif"), restartsNumbers) << m_question;
            // Nobody can know the running number of an old file.
            EXPECT_EQ(Written().size(), restartsNumbers ? 3 : 4);
            gJob->isModified = false;
        });
        StartAnew();
    }
}

// All entries of the saved job are done, yet the dialog runs them again; that needs a question
// first, and the same entries must give the same contents.
TEST_F(JobAgainTest, SeveralJobsAskBeforeTheyWriteTheirFilesAgain) {
    RunSession([&](HWND) {
        OpenJobWithPrints(3, false);
        Press(kStart);
        const Files files = Written();
        ASSERT_EQ(files.size(), 3);
        ASSERT_TRUE(SaveJob(*gJob, "Letters"));
        RunAllJobs([this] { Replace(); });
        EXPECT_TRUE(WasAskedAbout("LET-0001.tif")) << m_question;
        EXPECT_TRUE(Written() == files) << testing::PrintToString(Names(Written()));
    });
}

TEST_F(JobAgainTest, AnotherNameOrStartIndexGivesAllFilesNewNumbersIfWanted) {
    namespace output = dialogs::output_settings;
    RunSession([&](HWND) {
        OpenJobWithPrints(2, false);
        Press(kStart);
        // Changes the output, sets all entries back to waiting and runs them. The answer about new
        // names is set after the output dialog has closed, since that question only comes later; 0
        // sets no answer.
        const auto choose = [&](const std::function<void(HWND)>& change, bool replaces,
                                int givesNewNames = 0) {
            ChooseOutput(change);
            if (givesNewNames) test::AnswerAlert(givesNewNames);
            if (replaces) Replace();
            SelectAllLines(GetJobWindow(), kEntries);
            SendCommand(GetJobWindow(), kResetStatusCommand);
            Select({});
            Press(kStart);
        };
        choose([](HWND) {}, true);
        EXPECT_TRUE(WasAskedAbout("LET-0001.tif")) << m_question;
        choose([](HWND dialog) { test::ChooseEntry(dialog, output::kType, 2); }, false);
        EXPECT_EQ(Written().count("LET-0002.jpg"), 1) << testing::PrintToString(Names(Written()));
        EXPECT_EQ(GetItemText(GetJobWindow(), kNamePreview), "Name preview: LET-0003.jpg");
        // With yes the files begin at 0: LET-0000.jpg is new, LET-0001.jpg is there already, hence
        // the question about replacing.
        choose([](HWND dialog) { test::TypeInto(dialog, output::kStartIndex, "0"); }, true, IDYES);
        // With no both keep LET-0000.jpg and LET-0001.jpg, although BOX- has been chosen.
        choose([](HWND dialog) { test::TypeInto(dialog, output::kNamePart1, "BOX-"); }, true, IDNO);
        EXPECT_TRUE(WasAskedAbout("LET-0000.jpg")) << m_question;
        // Now yes gives them the chosen name; the numbers go on behind 0 and 1, so the files are
        // BOX-0002.jpg and BOX-0003.jpg.
        choose([](HWND) {}, false, IDYES);
        EXPECT_EQ(Names(Written()),
                  (std::vector<std::string>{"BOX-0002.jpg", "BOX-0003.jpg", "LET-0000.jpg",
                                            "LET-0001.jpg", "LET-0001.tif", "LET-0002.jpg",
                                            "LET-0002.tif"}));
        gJob->isModified = false;
    });
}

// Two saved jobs with the same name and first number, neither of them run. An offset of -1 lets
// the first begin at LET-0000.tif; the second must not begin there too but at LET-0002.tif,
// without any question.
TEST_F(JobAgainTest, PreparedJobsGoOnBehindEachOther) {
    RunSession([&](HWND) {
        OpenJobWithPrints(2, false);
        gJob->output.options.counterOffset = -1;
        for (const char* const name : {"First", "Second"}) ASSERT_TRUE(SaveJob(*gJob, name));
        RunAllJobs([] {});
        EXPECT_EQ(Names(Written()), (std::vector<std::string>{"LET-0000.tif", "LET-0001.tif",
                                                              "LET-0002.tif", "LET-0003.tif"}));
        EXPECT_EQ(test::LastAlert(), "");
    });
}

// A new job goes on from files that were really written: two prints give LET-0003.tif as the next
// name. Showing a job that never ran doesn't change this, nor does writing LET-0001.tif again.
TEST_F(JobAgainTest, ANewJobGoesOnBehindTheLastFile) {
    RunSession([&](HWND) {
        OpenJobWithPrints(2, false);
        Job older = *gJob;
        older.output = {Folder() + "/OLD-", OutputType::Jpeg, {}};
        ASSERT_TRUE(SaveJob(older, "Older"));
        Press(kStart);
        ASSERT_TRUE(SaveJob(*gJob, "Letters"));
        const auto nameOfNew = [] {
            Key('N');
            EXPECT_TRUE(gJob->entries.empty());
            return GetItemText(GetJobWindow(), kNamePreview);
        };
        EXPECT_EQ(nameOfNew(), "Name preview: LET-0003.tif");
        ShowJob(OpenJob("Older"));
        EXPECT_EQ(nameOfNew(), "Name preview: LET-0003.tif") << "nothing was written for that job";
        ShowJob(OpenJob("Letters"));
        Correct(0);
        Replace();
        Press(kStart);
        EXPECT_EQ(gJob->entries[0].Status(), JobStatus::kDone);
        gJob->isModified = false;
        EXPECT_EQ(nameOfNew(), "Name preview: LET-0003.tif");
    });
}

// The newer job writes LET-0003.tif between the two runs of the older one, whose next print must
// therefore become LET-0004.tif and not go on from its own last number.
TEST_F(JobAgainTest, AnOlderJobGoesOnBehindTheNewerOne) {
    RunSession([&](HWND) {
        OpenJobWithPrints(2, false);
        Press(kStart);
        ASSERT_TRUE(SaveJob(*gJob, "Older"));
        Key('N');
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        Press(kOutputSettings);
        AddPrints(1);
        Press(kStart);
        ASSERT_TRUE(SaveJob(*gJob, "Newer"));
        ShowJob(OpenJob("Older"));
        AddPrints(1);
        Press(kStart);
        EXPECT_EQ(Names(Written()), (std::vector<std::string>{"LET-0001.tif", "LET-0002.tif",
                                                              "LET-0003.tif", "LET-0004.tif"}));
        gJob->isModified = false;
    });
}

// Here files are named after their scans. Both scans end up as letter.jpg in different folders, so
// the second print gets letter_1.tif and must keep it even while the first one is cut from the
// job.
TEST_F(JobAgainTest, NamesakesKeepTheirFiles) {
    std::filesystem::create_directory(m_home.Folder().File("box"));
    const std::vector scans{CopySample("letter.jpg"), CopySample("box/2.jpg")};
    const std::string renamed = m_home.Folder().File("box/letter.jpg");
    RunSession([&](HWND) {
        OpenJobWithPrints(0, true);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = scans}, *gJob));
        // Makes the two prints differ, so that exchanged files would show.
        gJob->entries[0].Frame().toneBlocks[kRedTone].maximumOutput = 70;
        std::filesystem::rename(scans[1], renamed);
        FollowRenamedFiles({{scans[1], renamed}});
        RefreshJobWindow();
        Press(kStart);
        const Files files = Written();
        ASSERT_EQ(Names(files), (std::vector<std::string>{"letter.tif", "letter_1.tif"}));
        Select({0});
        Key('X');
        for (const bool isAlone : {true, false}) {
            if (!isAlone) Key('V');
            SelectAllLines(GetJobWindow(), kEntries);
            SendCommand(GetJobWindow(), kResetStatusCommand);
            Select({});
            Replace();
            Press(kStart);
            EXPECT_TRUE(WasAskedAbout("_1.tif")) << m_question;
            EXPECT_TRUE(Written() == files) << testing::PrintToString(Names(Written()));
        }
        gJob->isModified = false;
    });
}

// Scans don't say when they were made.
TEST_F(JobAgainTest, ScansAreFoundInTheirArchiveAfterTheScannerHasUsedAllNamesAgain) {
    namespace missing = dialogs::missing_picture;
    const std::vector<std::string> names{"1.tif", "2.tif"};
    std::vector<std::string> scans;
    uint8_t level = 0;
    // `level` goes on from call to call: the first scans are filled with 30 and 60, those that
    // take their names later with 90 and 120. So a name alone can't tell which picture belongs to
    // an entry.
    const auto scan = [&] {
        scans.clear();
        for (const std::string& name : names) {
            scans.push_back(m_home.Folder().File(name));
            const std::vector<uint8_t> pixels(60 * 40, level += 30);
            test::WriteTaggedPicture(scans.back(), {}, 60, 40, pixels);
        }
    };
    scan();
    RunSession([&](HWND) {
        OpenJobWithPrints(0, false);
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = scans}, *gJob));
        std::filesystem::create_directory(m_home.Folder().File("archive"));
        const auto archived = [&](size_t i) { return m_home.Folder().File("archive/" + names[i]); };
        for (size_t i = 0; i < 2; ++i) std::filesystem::rename(scans[i], archived(i));
        scan();
        RefreshJobWindow();
        test::AnswerAlert(IDNO);
        // Only the first picture is pointed out by hand; the change for all has to find the second
        // one in the same folder.
        test::AnswerFile({archived(0)});
        test::WhenModal([](HWND dialog) {
            ASSERT_EQ(GetDialogId(dialog), missing::kDialog);
            EXPECT_FALSE(GetItemText(dialog, missing::kMessage).starts_with("Couldn't find"))
                << "another file is there";
            test::ClickItem(dialog, missing::kSearch);
            test::ClickItem(dialog, missing::kChangeAll);
        });
        Press(kStart);
        for (size_t i = 0; i < 2; ++i) EXPECT_EQ(gJob->entries[i].path, archived(i));
        EXPECT_EQ(Written().size(), 2);
        gJob->isModified = false;
    });
}

// Renaming a scan concerns a finished print only if its file is named after the scan. With numbers
// it stays done and the button says Start; otherwise it waits again, as Start (1).
TEST_F(JobAgainTest, FilesWithNumbersStayAsTheyAreWhenTheirScansAreRenamed) {
    const std::string scan = CopySample("scan.jpg"), renamed = m_home.Folder().File("letter.jpg");
    RunSession([&](HWND) {
        for (const bool ignoresNames : {true, false}) {
            OpenJobWithPrints(0, false);
            gJob->output.options.ignoreFrameNames = ignoresNames;
            test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
            ASSERT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {scan}}, *gJob));
            RefreshJobWindow();
            Press(kStart);
            EXPECT_EQ(GetItemText(GetJobWindow(), kStart), "Start");
            std::filesystem::rename(scan, renamed);
            FollowRenamedFiles({{scan, renamed}});
            EXPECT_EQ(GetItemText(GetJobWindow(), kStart), ignoresNames ? "Start" : "Start (1)");
            // The second round needs the scan under its old name, and no job, so that
            // OpenJobWithPrints makes an empty one.
            std::filesystem::rename(renamed, scan);
            gJob->isModified = false;
            ShowJob(std::nullopt);
        }
    });
}

}  // namespace
}  // namespace qm
