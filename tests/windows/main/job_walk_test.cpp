// Works with the job window at random, as a print shop does all day: adds frames and files, edits
// entries, copies settings, changes their order, saves the job, chooses another output, renames
// finished files, runs and stops it. Each file must be what its entry gives when it is opened in
// the main window and delivered alone. Each entry keeps its one file, which no other one writes,
// and no original is touched. QM_JOB_STEPS makes the day longer, QM_JOB_SEED begins another one,
// QM_JOB_SHOW names the steps. QM_JOB_HOME is a folder that stays, so that the next run goes on
// where this one was killed.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <thread>

#include "dialogs/alert.h"
#include "dialogs/assign_profile.h"
#include "dialogs/copy_settings.h"
#include "dialogs/jobs.h"
#include "dialogs/output_settings.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/folders.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/batch/save_frames.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/progress.h"
#include "engine/preview/preview.h"
#include "engine/source/current_image.h"
#include "job_session.h"
#include "platform/controls.h"
#include "support/environment.h"
#include "support/plain_picture.h"
#include "support/raw_fixture.h"
#include "support/tiff_fixture.h"
#include "support/undated_file.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/jobs/job_additions.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_lines.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette_general_page.h"

namespace qm {
using namespace dialogs::jobs;
namespace {

// Plays a long random day on one job and checks each file that a run finishes. Step draws the next
// action, and the test then names the entries and notes the state of the job. Before a run,
// DeliverUnknown stores what each chosen entry gives alone, in a file called by KeyOf; after it,
// ExpectFile compares the two images. m_files says which entry owns which file, and ForgetFiles
// clears owners where a step lets entries get other files. All draws come from one m_random, which
// the seed starts.
int ReadNumber(const char* variable, int usual) {
    const char* const text = std::getenv(variable);
    return text ? std::atoi(text) : usual;
}

constexpr int kPictures = 5;
constexpr int kResetStatusCommand = 3;  // of the menu of the list

class JobWalk : public JobWindowSession {
 protected:
    // With QM_JOB_HOME set, the variables that name the user's folders point there too, so that
    // what the program keeps in them outlasts the run.
    JobWalk() {
        m_folder = m_home.Folder().Path();
        const char* const kept = std::getenv("QM_JOB_HOME");
        if (!kept) return;
        m_folder = kept;
        for (const char* const name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            m_variables.push_back(std::make_unique<test::Variable>(name, m_folder));
    }

    int Pick(int count) { return std::uniform_int_distribution(0, count - 1)(m_random); }
    std::string File(const std::string& name) const { return m_folder + "/" + name; }
    // The steps so far go into the messages of failures, so a step is noted before its checks.
    void Note(const std::string& step) {
        m_steps += "\n  " + step;
        if (std::getenv("QM_JOB_SHOW")) std::cerr << m_seed << ": " << step << std::endl;
    }

    std::string Picture(int number) const {
        constexpr const char* kNames[kPictures] = {"a.tif", "b.tif", "c.tif", "d.jpg", "e.dng"};
        return File(std::string("pictures/") + kNames[number]);
    }
    void TakePictures() {
        std::filesystem::create_directories(File("pictures"));
        std::filesystem::create_directories(File("known"));
        std::filesystem::create_directories(File("alone"));
        // The last picture is written last, so where it exists the others do too, and a folder
        // that stayed keeps its pictures.
        if (std::filesystem::exists(Picture(kPictures - 1))) return;
        for (int i = 0; i < 3; ++i) {
            // The three differ in size, channels and depth: 240 by 150 in colour with 8 bits, 200
            // by 150 in colour with 16, 160 by 150 in grey with 8.
            test::TestPicture picture(240 - 40 * i, 150, i == 2 ? 1 : 3, i == 1 ? 16 : 8);
            for (size_t at = 0; at < picture.samples.size(); ++at) {
                // At most 20 + 189 + 4 = 213, which fits 8 bits; for 16 bits that is shifted up to
                // 54528. In the first picture sample 1400 gets 20 + 200 % 190 + 0 = 30.
                const size_t level = 20 + at * (i + 1) / 7 % 190 + at % 5;
                picture.samples[at] = static_cast<uint16_t>(level << (picture.bits - 8));
            }
            if (i < 2) picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
            picture.orientation = i == 0 ? 6 : 0;
            test::WriteTiff(Picture(i), picture);
        }
        std::filesystem::copy_file(ResourceFolder() + "/images/sample.jpg", Picture(3));
        test::DngFile dng;
        dng.matrix = {0.6, 0, -0.1, -0.8, 1.5, 0.3, -0.1, 0.2, 0.7};
        dng.sensor = test::SensorSamples(200, 140);
        for (int32_t y = 0; y < 140; ++y)
            for (int32_t x = 0; x < 200; ++x)
                dng.sensor.At(y, x) = static_cast<uint16_t>(200 + 9 * (x + y) + x % 2 * 500);
        ASSERT_TRUE(SaveFileAtomically(Picture(4), test::MakeDng(dng)));
    }

    // Different entries in the order of the list, fewer than `count` if the job has fewer. Edit
    // takes the first one, so the job must not be empty there.
    EntryChoice PickEntries(size_t count) {
        EntryChoice all = ChooseAllEntries(*gJob), chosen;
        std::ranges::sample(all, std::back_inserter(chosen), static_cast<int64_t>(count), m_random);
        return chosen;
    }

    // All dialogs: which profile a picture has, how it is processed, whether files are replaced.
    void Answer(HWND dialog) {
        // A handler serves one dialog, and a click below may bring up the next one, so the
        // successor is set before anything is clicked.
        test::WhenModal([this](HWND next) { Answer(next); });
        if (GetDialogId(dialog) == dialogs::alert::kDialog)
            return test::ClickItem(dialog, dialogs::alert::kFirstButton);  // "Replace"
        if (GetDialogId(dialog) == dialogs::assign_profile::kDialog)
            return test::ClickItem(dialog, dialogs::assign_profile::kOk);
        if (GetDialogId(dialog) == dialogs::output_settings::kDialog) ChangeOutput(dialog);
        if (GetDialogId(dialog) == dialogs::copy_settings::kDialog) {
            using namespace dialogs::copy_settings;
            constexpr int kGroups[] = {
                kFilter,          kOrientation, kScale,           kOutputColors, kResolution,
                kGradation,       kDust,        kSizesAndPlace,   kImageMode,    kInputColors,
                kPictureSettings, kImageType,   kSelectiveColors, kFilmType,     kFilmMask,
                kAutoAdjust};
            for (const int group : kGroups)
                if (Pick(5) == 0) test::ClickItem(dialog, group);
        }
        test::ClickItem(dialog, IDOK);
    }

    // --- What each entry gives alone -------------------------------------------------------------

    // Of all that its file depends on.
    static std::string KeyOf(JobEntry entry) {
        entry.settings.status = JobStatus::kWaiting;
        entry.ForgetFile();
        entry.Frame().hasOwnName = 0;
        entry.Frame().outputName = {};
        entry.thumbnail = nullptr;
        entry.settings.previewCopy = {};
        StoredJob job;
        job.entries.push_back(std::move(entry));
        const auto bytes = EncodeEntries(job);
        return std::to_string(std::hash<std::string>()({bytes.begin(), bytes.end()}));
    }
    // Else the program has still to adjust it, which the main window does when the entry is opened.
    static bool IsFinal(const JobEntry& entry) {
        const JobEntrySettings& settings = entry.settings;
        const bool isMeasured = settings.frame.filmMask != kUnmeasuredFilmMask ||
                                settings.preferences.filmBase != std::array<uint8_t, 8>{};
        const bool isSeen =
            !settings.extras.isNegative ||
            (isMeasured && settings.frame.filmChannelFactors != kUnmeasuredFilmFactors);
        return !settings.extras.adjusts && !settings.findsFrame && isSeen;
    }
    // Its path.
    std::string DeliverAlone() const {
        const std::string path = File("alone" + m_name + ".tif");
        const WriteResult result = WriteFrame(CurrentFrame(), OutputType::Tiff, path);
        EXPECT_EQ(result.outcome, WriteResult::kWritten) << result.problem << m_steps;
        return path;
    }
    void Remember(const JobEntry& entry, const std::string& file) const {
        std::filesystem::copy_file(file, Known(KeyOf(entry)),
                                   std::filesystem::copy_options::overwrite_existing);
    }
    std::string Known(const std::string& key) const { return File("known/" + key + ".tif"); }
    // Runs a copy of the job that holds just this entry, so neither the status nor the output of
    // the real one changes. kAgain plans the entry even if it is done, which plan.front() relies
    // on.
    std::string RunAlone(const JobEntry& entry) const {
        Job job = *gJob;
        job.entries = {entry};
        job.output.type = OutputType::Tiff;
        job.output.path = File("alone/" + m_name);
        const std::vector<PlannedFile> plan = PlanJob(job, {0}, Written::kAgain);
        EXPECT_TRUE(RunJobEntries(
            job, plan, {.failed = [](const std::string& problem) { ADD_FAILURE() << problem; }}));
        return plan.front().path;
    }
    // Images are stored under the key the entry had before anything opened it, since RunJob looks
    // them up by that key. An entry still to be adjusted is delivered anew each time; a final one
    // is skipped once its image is known.
    void DeliverUnknown(const EntryChoice& entries) {
        for (const size_t place : entries) {
            const JobEntry before = gJob->entries[place];
            if (!IsFinal(before)) {  // goes by the options of the day
                Remember(before, RunAlone(before));
                continue;
            }
            if (std::filesystem::exists(Known(KeyOf(before)))) continue;
            ASSERT_TRUE(StartEditingEntry(place)) << m_steps;
            Remember(before, DeliverAlone());
            AskAndEndEditing();
        }
    }

    // --- Each entry and its file -----------------------------------------------------------------

    // A name that the entry keeps wherever it goes, in a field that older versions have used.
    // Copies get one of their own.
    void NameEntries() {
        std::set<std::string> names;
        // Copies arrive with the name of their original. The first in the list keeps it and the
        // later ones get new numbers, so an original has to stand before its copies.
        for (JobEntry& entry : gJob->entries) {
            auto& name = entry.settings.previewCopy;
            if (LoadText(name).empty() || names.contains(LoadText(name)))
                StoreText(name, "entry " + std::to_string(++m_named));
            names.insert(LoadText(name));
        }
        // Others may have the files of those that were deleted.
        std::erase_if(m_files, [&](const auto& file) { return !names.contains(file.second); });
    }
    // Fails if another entry owns the path or if this one owns a second path. The contents are
    // read anew, for ExpectFinishedFiles to compare after later steps.
    void ExpectOwnFile(const std::string& path, const JobEntry& entry) {
        const std::string name = LoadText(entry.settings.previewCopy);
        const auto [file, isNew] = m_files.insert({path, name});
        EXPECT_EQ(file->second, name)
            << path << " is that of another one. seed " << m_seed << m_steps;
        const auto count =
            std::ranges::count(m_files, name, [](const auto& f) { return f.second; });
        EXPECT_EQ(count, 1) << path << " is a second file. seed " << m_seed << m_steps;
        m_contents[path] = test::ReadUndated(path);
    }
    // Whatever has happened since they were written.
    void ExpectFinishedFiles() {
        // An entry that is done must own a file with the contents it was last written with; one
        // that waits is left out, since its file may have gone to another.
        for (const JobEntry& entry : gJob->entries) {
            if (entry.Status() != JobStatus::kDone) continue;
            const std::string name = LoadText(entry.settings.previewCopy);
            const auto file =
                std::ranges::find(m_files, name, [](const auto& f) { return f.second; });
            ASSERT_NE(file, m_files.end()) << name << " has no file. seed " << m_seed << m_steps;
            EXPECT_TRUE(test::ReadUndated(file->first) == m_contents[file->first])
                << file->first << " of " << name << " is another image. seed " << m_seed << m_steps;
        }
        for (const auto& [path, contents] : m_originals)
            EXPECT_TRUE(ReadWholeFile(path) == contents) << path << " seed " << m_seed << m_steps;
    }
    // The entries may get other files from now on.
    void ForgetFiles(const EntryChoice& entries) {
        for (const size_t place : entries) {
            const std::string name = LoadText(gJob->entries[place].settings.previewCopy);
            std::erase_if(m_files, [&](const auto& file) { return file.second == name; });
        }
    }

    // --- Steps -----------------------------------------------------------------------------------

    // Entries keep those that were in force when they were added or edited.
    void ChangeOptions() {
        GeneralSettings& settings = WritableGeneralSettings();
        settings.generalGammaR = settings.generalGammaT = 1 + Pick(12) / 10.0;
        settings.cmsRenderingIntent = static_cast<uint16_t>(Pick(2));
        settings.specialColourFilter = static_cast<uint8_t>(Pick(3));
        SetupColorTransforms();
    }

    void ChangeFrame() {
        FrameSettings& frame = CurrentFrame();
        frame.lockPixelDimension = 0;
        const int what = Pick(12);
        Note("  change " + std::to_string(what));
        switch (what) {
            case 0:
                frame.toneBlocks[kRedTone].maximumOutput = static_cast<uint8_t>(90 + Pick(160));
                break;
            case 1:
                frame.toneBlocks[kGreenTone].contrast = static_cast<int16_t>(Pick(60) - 30);
                break;
            case 2: {
                const double width = gCurrentImage.width, height = gCurrentImage.height;
                // In tenths of the image: it begins at 4 at most and is 4 long at most, so it ends
                // at 8 and stays inside. On a width of 240, a draw of 3 and a length of 2 give 72
                // to 120.
                frame.frameRect = {width * Pick(5) / 10, height * Pick(5) / 10,
                                   width * (2 + Pick(3)) / 10, height * (2 + Pick(3)) / 10};
                frame.unrotatedRect = frame.rotationBaseRect = frame.frameRect;
                break;
            }
            case 3:
                frame.scaleX = frame.scaleY = static_cast<float>(40 + Pick(80));
                break;
            case 4:
                SetFrameOrientation(frame, {Pick(2) == 0, Pick(2) == 0, Pick(4)});
                break;
            case 5:
                frame.sharpenMode = static_cast<uint8_t>(Pick(2));
                break;
            case 6:
                frame.imageKind = frame.imageKind == kColorImageKind ? 0 : frame.imageKind;
                break;
            case 7:
                frame.colorLayerCount = 1;
                frame.colorLayers[0].sixColorTable[Pick(36)] = static_cast<int8_t>(Pick(80) - 40);
                break;
            case 8:
                RunCommand(kRotateCommand);
                break;
            case 9:
                RunCommand(kAutoAdjustCommand);
                break;
            case 10:
                SetNegativeMode(Pick(2) == 0);
                break;
            default:
                ChangeOptions();
        }
        RefreshPreviewFromStore();  // measures the film where the frame lies now
        test::Pump();               // the frame of a new negative is adjusted
    }

    // The image alone is written before the frame goes into the job, from the same state of the
    // main window. If the entry has still to be adjusted the image isn't kept, and DeliverUnknown
    // makes one before a run.
    void AddFrame() {
        const int picture = Pick(kPictures);
        Note("add a frame of " + Picture(picture));
        ASSERT_EQ(OpenPicture(Picture(picture)), SwitchResult::kSwitched) << m_steps;
        test::Pump();
        for (int i = Pick(4); i > 0; --i) ChangeFrame();
        const std::string file = DeliverAlone();
        const size_t before = gJob->entries.size();
        Press(kAddFrame);
        ASSERT_EQ(gJob->entries.size(), before + 1) << m_steps;
        if (IsFinal(gJob->entries.back())) Remember(gJob->entries.back(), file);
    }

    void AddFiles() {
        const std::string first = Picture(Pick(kPictures)), second = Picture(Pick(kPictures));
        Note("add files " + first + ", " + second);
        EXPECT_TRUE(AddDroppedToJob(GetJobWindow(), {.files = {first, second}}, *gJob));
        RefreshJobWindow();
    }

    // With `copies`, settings of the edited entry go to the chosen ones, in groups that Answer
    // draws. One time in four the edit is thrown away at the end, and the answer for that is set
    // before the second press.
    void Edit(bool copies) {
        const EntryChoice chosen = PickEntries(copies ? 3 : 1);
        const size_t edited = chosen.front();
        const bool keeps = Pick(4) != 0;
        Note("edit " + std::to_string(edited) + (copies ? " and copy" : "") +
             (keeps ? "" : ", for nothing"));
        Select({edited});
        Press(kEditEntry);
        test::Pump();
        ASSERT_EQ(GetEditedEntry(), edited) << test::LastAlert() << m_steps;
        for (int i = Pick(4); i > 0; --i) ChangeFrame();
        if (copies && chosen.size() > 1) {
            Select(chosen);
            Press(kCopySettings);
        }
        test::AnswerAlert(keeps ? IDYES : IDNO);
        Press(kEditEntry);
        EXPECT_FALSE(IsEditingJobEntry()) << m_steps;
    }

    void ChangeOutput(HWND dialog) {
        using namespace dialogs::output_settings;
        const int what = Pick(6);
        Note("  output " + std::to_string(what));
        if (what == 0) test::TypeInto(dialog, kNamePart1, Pick(2) == 0 ? "Pict" : "Box");
        if (what == 1) test::TypeInto(dialog, kStartIndex, std::to_string(Pick(9)).c_str());
        if (what == 2) test::ClickItem(dialog, kRestartsIndex);
        if (what == 3) test::ClickItem(dialog, kIgnoresNames);
        if (what == 4) test::ChooseEntry(dialog, kType, 1 + Pick(2));
        if (what == 5) {
            test::AnswerFile({Folder(Pick(2))});
            test::ClickItem(dialog, kChooseFolder);
        }
    }
    // The second folder is that of the originals. A print named after its picture could land on it
    // there, which the check of m_originals would show.
    std::string Folder(int number) const {
        return number == 0 ? File("out" + m_name) : File("pictures");
    }
    void ChooseOutput() {
        Note("choose an output");
        const JobOutput before = gJob->output;
        Press(kOutputSettings);
        // KeepsFiles tells whether finished entries stay with their files under the new output; if
        // not, all owners are forgotten, for the next run may choose other paths.
        if (!KeepsFiles(before, gJob->output)) ForgetFiles(ChooseAllEntries(*gJob));
    }
    void ResetStatus() {
        const EntryChoice chosen = PickEntries(1 + Pick(4));
        Note("reset " + std::to_string(chosen.size()) + " entries");
        Select(chosen);
        SendCommand(GetJobWindow(), kResetStatusCommand);
        ForgetFiles(chosen);  // they get new names where others were chosen
    }

    void Reorder() {
        const HWND list = GetDlgItem(GetJobWindow(), kEntries);
        const size_t before = gJob->entries.size();
        const bool copies = Pick(3) == 0;
        const EntryChoice chosen = PickEntries(1 + Pick(2));
        Select(chosen);
        Note(std::string(copies ? "copy" : "cut") + " and paste");
        // Running in between needs entries that are left after cutting. The owners of the cut ones
        // are forgotten for that time, as the others may take their files.
        const bool runsBetween = !copies && before > chosen.size() && Pick(3) == 0;
        const auto files = m_files;
        if (runsBetween) ForgetFiles(chosen);  // others may get them
        test::Key(list, copies ? 'C' : 'X', MK_CONTROL);
        const int runs = m_runs;
        if (runsBetween) RunJob(false);
        // RunJob counts only runs that had something to do. Where none did, nobody took a file and
        // the owners are as before.
        if (m_runs == runs) m_files = files;
        // Copies are pasted with all entries selected: NameEntries leaves a shared name to the
        // first in the list, and that has to be the original.
        if (!gJob->entries.empty()) Select(copies ? ChooseAllEntries(*gJob) : PickEntries(1));
        test::Key(list, 'V', MK_CONTROL);
        EXPECT_EQ(gJob->entries.size(), before + (copies ? chosen.size() : 0)) << m_steps;
    }

    // As on the light table: one gets a title, two exchange their names, or one is deleted and
    // another one gets its name.
    void RenameFiles() {
        std::vector<std::string> paths;
        for (const auto& [path, owner] : m_files) paths.push_back(path);
        if (paths.size() < 2) return;
        std::ranges::shuffle(paths, m_random);
        // 0 gives a new title, 1 exchanges two names, and 2 takes the name of a second file, which
        // is lost. Names with different extensions are left alone, as renaming doesn't change the
        // format.
        const int what = Pick(3);
        const std::string from = paths[0], extension = std::filesystem::path(from).extension();
        const std::string title = "Title " + std::to_string(++m_named) + extension;
        const std::string to =
            what == 0 ? std::filesystem::path(from).replace_filename(title).string() : paths[1];
        if (!to.ends_with(extension)) return;
        const bool isSaved = Pick(2) == 0;
        Note("rename " + from + " to " + to + (what == 1 ? " and back" : "") +
             (isSaved ? ", in the saved job" : ""));
        if (isSaved) {
            ASSERT_TRUE(SaveJob(*gJob, "Walk" + m_name)) << m_steps;
        }
        std::vector<RenamedFile> renamed{{from, to}};
        if (what == 1) {
            renamed.push_back({to, from});
            // An exchange needs a third name: `to` goes aside, `from` takes its place, and the one
            // aside becomes `from`.
            std::filesystem::rename(to, File("aside"));
        }
        std::filesystem::rename(from, to);
        if (what == 1) std::filesystem::rename(File("aside"), from);
        // With A owned by 1 and B by 2, moving A to B gives B to 1; A is then erased and 2 owns
        // nothing. ExpectFinishedFiles therefore demands that 2 no longer counts as done. For a
        // title, the new path starts out empty and is filled by the swap.
        std::swap(m_files[from], m_files[to]);
        std::swap(m_contents[from], m_contents[to]);
        if (what != 1) m_files.erase(from);
        FollowRenamedFiles(renamed);
        // Shows the job as it was stored before the renaming, so the new names must have reached
        // the stored one too.
        if (isSaved) ShowJob(OpenJob("Walk" + m_name));
        ExpectFinishedFiles();
    }

    // Whoever presses Stop doesn't wait for a good moment.
    void RunJob(bool stops) {
        const EntryChoice chosen =
            Pick(2) == 0 ? ChooseAllEntries(*gJob) : PickEntries(1 + Pick(4));
        // Comes before the run and before another picture is opened, since it edits entries in the
        // main window. Its ASSERTs leave only that helper, hence the check that follows.
        DeliverUnknown(chosen);
        if (HasFatalFailure()) return;
        // Somebody else may look on.
        if (Pick(3) == 0) {
            ASSERT_EQ(OpenPicture(Picture(Pick(kPictures))), SwitchResult::kSwitched) << m_steps;
        }
        Select(chosen);
        const std::vector<PlannedFile> plan = PlanJob(*gJob, chosen);
        Note("run " + std::to_string(plan.size()) + " entries" + (stops ? " and stop" : ""));
        // Leaves before m_runs is counted, which Reorder goes by.
        if (plan.empty()) return;
        ++m_runs;
        std::vector<std::string> keys;
        // Taken before Start, to match the keys under which DeliverUnknown stored the images.
        for (const PlannedFile& file : plan) keys.push_back(KeyOf(gJob->entries[file.entry]));
        std::jthread stop;
        if (stops) {
            // The time is drawn here and not in the thread, so m_random is used by one thread only
            // and the draws keep their order.
            stop = std::jthread([time = std::chrono::milliseconds(Pick(400))] {
                std::this_thread::sleep_for(time);
                SetProgressAborted(true);
            });
        }
        Press(kStart);
        // Waits for the thread before the flag is cleared; otherwise a late one would set it again
        // and stop the next run.
        if (stops) stop.join();
        SetProgressAborted(false);
        for (size_t i = 0; i < plan.size(); ++i) {
            const JobEntry& entry = gJob->entries[plan[i].entry];
            // A stopped run may leave entries waiting, but none as running or failed. Those that
            // are done are checked like those of a full run.
            EXPECT_NE(entry.Status(), JobStatus::kRunning) << m_steps;
            EXPECT_NE(entry.Status(), JobStatus::kFailed) << test::LastAlert() << m_steps;
            if (!stops) {
                EXPECT_EQ(entry.Status(), JobStatus::kDone) << m_steps;
            }
            if (entry.Status() != JobStatus::kDone) continue;
            ExpectFile(plan[i].path, keys[i], entry);
            ExpectOwnFile(plan[i].path, entry);
        }
        ExpectFinishedFiles();
    }
    // Mean distance of the samples; pictures of different sizes count as 255, above each
    // tolerance. In a picture of 2 by 1 pixels one sample that is 12 off gives 12 / 6 = 2.
    static double Difference(const test::PlainPicture& a, const test::PlainPicture& b) {
        if (a.width != b.width || a.height != b.height) return 255;
        double sum = 0;
        for (size_t c = 0; c < 3; ++c) {
            for (size_t i = 0; i < a.planes[c].size(); ++i)
                sum += std::abs(a.planes[c][i] - b.planes[c][i]);
        }
        return sum / (3.0 * a.width * a.height);
    }
    void ExpectFile(const std::string& path, const std::string& key, const JobEntry& entry) {
        const std::string known = Known(key);
        if (!std::filesystem::exists(known)) return;
        // Only real comparisons count, so that the test can't pass without any.
        ++m_compared;
        const test::PlainPicture file = test::ReadPlainPicture(path);
        const double difference = Difference(file, test::ReadPlainPicture(known));
        // Film is measured on the preview or on the file.
        double tolerance = entry.settings.extras.isNegative ? 2 : 0;
        // These pictures are full of details, of which JPEG files lose much.
        if (path.ends_with(".jpg")) tolerance = 20;
        if (difference <= tolerance) return;
        ADD_FAILURE() << path << " of " << entry.path << " (" << entry.OwnName()
                      << ") is another image than alone, by " << difference << ". seed " << m_seed
                      << m_steps;
    }

    // Below three entries a frame is added, so the other steps can rely on some being there. Of 19
    // draws, 3 add a frame and 3 run the job, about half of these with a stop.
    void Step() {
        if (gJob->entries.size() < 3) return AddFrame();
        switch (Pick(19)) {
            case 0:
            case 1:
            case 2:
                return AddFrame();
            case 3:
                return AddFiles();
            case 4:
            case 5:
                return Edit(false);
            case 6:
                return Edit(true);
            case 7:
                return Reorder();
            case 8:
                Note("delete entries");
                Select(PickEntries(gJob->entries.size() > 12 ? 6 : 1));
                test::AnswerAlert(IDYES);
                return Press(kDeleteEntries);
            case 9:
                Note("reset, with other options");
                ChangeOptions();
                // The owners are not forgotten here: set back this way, entries have to write the
                // same files again, with the options they were added or edited with.
                for (JobEntry& entry : gJob->entries) entry.settings.status = JobStatus::kWaiting;
                return;
            case 10: {
                Note("save and open");
                ASSERT_TRUE(SaveJob(*gJob, "Walk" + m_name));
                auto job = OpenJob("Walk" + m_name);
                ASSERT_TRUE(job) << m_steps;
                return ShowJob(std::move(job));
            }
            case 11:
            case 12:
                return ChooseOutput();
            case 13:
                return ResetStatus();
            case 14:
            case 15:
                return RenameFiles();
            default:
                return RunJob(Pick(2) == 0);
        }
    }

    // --- After a crash ---------------------------------------------------------------------------

    std::string StateOfJob() const {
        std::string state;
        // Keys in the order of the list, so another order, number or setting makes another state;
        // names and status don't.
        for (const JobEntry& entry : gJob->entries) state += KeyOf(entry) + " ";
        return state;
    }
    void NoteState() const {
        // Opened and closed for each line, so that none is left in a buffer when the test is
        // killed.
        std::ofstream(File("states" + m_name), std::ios::app)
            << std::time(nullptr) << " " << StateOfJob() << "\n";
    }
    void ExpectWholeFiles() {
        for (const FolderEntry& entry : ListFolder(File("out" + m_name))) {
            const test::PlainPicture picture =
                test::ReadPlainPicture(File("out" + m_name + "/" + entry.name));
            EXPECT_GT(picture.width, 0) << entry.name;
        }
    }
    // The job is as it was a few seconds before the end.
    void ExpectKeptJob() {
        if (std::getenv("QM_JOB_LOOSE")) return ExpectWholeFiles();
        std::ifstream states(File("states" + m_name));
        std::vector<std::pair<long, std::string>> lines;
        for (std::string line; std::getline(states, line);) {
            // A line "100 7 9 " gives the time 100 and the state "7 9 ", with the last space that
            // StateOfJob puts there too.
            const size_t space = line.find(' ');
            lines.push_back({std::atol(line.c_str()), line.substr(space + 1)});
        }
        // The file is removed when a walk ends, so without lines there is nothing to go on from.
        if (lines.empty()) return;
        if (gJob->entries.empty()) {
            auto saved = OpenJob("Walk" + m_name);
            if (saved) ShowJob(std::move(saved));
        }
        // Searched from the end, so that the latest equal state counts. If the last line is of
        // second 130 and the match of 120, ten seconds are lost, which is under the limit of 15.
        const auto found =
            std::find_if(lines.rbegin(), lines.rend(),
                         [state = StateOfJob()](const auto& line) { return line.second == state; });
        ASSERT_TRUE(found != lines.rend()) << "another job than any before: " << StateOfJob();
        const long lost = found == lines.rbegin() ? 0 : lines.back().first - found->first;
        Note("go on after a crash with " + std::to_string(gJob->entries.size()) + " entries, " +
             std::to_string(lost) + " s old");
        EXPECT_LT(lost, 15);
        ExpectWholeFiles();
    }

    // Declared before m_random, which is made from it; members are initialised in this order.
    const int m_seed = ReadNumber("QM_JOB_SEED", 1);
    // Tells walks apart that share a folder: it is part of the names of their output, states and
    // saved job.
    const std::string m_name = std::getenv("QM_JOB_NAME") ? std::getenv("QM_JOB_NAME") : "";
    std::string m_folder;
    std::vector<std::unique_ptr<test::Variable>> m_variables;
    std::mt19937 m_random{static_cast<unsigned>(m_seed)};
    std::string m_steps;
    int m_compared = 0, m_runs = 0;
    std::map<std::string, std::string> m_files;  // and whose they are
    std::map<std::string, std::string> m_contents;
    std::map<std::string, std::optional<std::vector<uint8_t>>> m_originals;
    int m_named = 0;
};

TEST_F(JobWalk, WritesWhatEachEntryGivesAlone) {
    TakePictures();
    std::filesystem::create_directories(File("out" + m_name));
    RunSession([this](HWND) {
        test::WhenModal([this](HWND dialog) { Answer(dialog); });
        RunCommand(kJobsCommand);
        test::Pump();
        ASSERT_TRUE(gJob);
        for (int i = 0; i < kPictures; ++i) m_originals[Picture(i)] = ReadWholeFile(Picture(i));
        if (gJob->entries.empty()) {
            // Each day begins with another way to name files.
            gJob->output = {Folder(0) + "/Pict", OutputType::Tiff, {}};
            // Odd seeds restart the numbers, and seeds divisible by 3 use the names of the frames:
            // seed 1 restarts and ignores names, seed 6 does neither. A job that is carried on
            // keeps its output.
            gJob->output.options.resetPerBatch = m_seed % 2;
            gJob->output.options.ignoreFrameNames = m_seed % 3 != 0;
        }
        ExpectKeptJob();
        const int steps = ReadNumber("QM_JOB_STEPS", 25);
        // Ends at the first failure, so that the failing step is the last one noted.
        for (int i = 0; i < steps && !HasFailure(); ++i) {
            Step();
            test::Pump();
            // Must follow each step, since a copy that still has the name of its original would
            // look like the owner of its file.
            NameEntries();
            NoteState();
        }
        if (!HasFatalFailure()) RunJob(false);
        EXPECT_GT(m_compared, 0) << m_steps;
        std::filesystem::remove(File("states" + m_name));
        gJob->isModified = false;
        // Answer has left a handler for a dialog that never comes.
        test::ForgetInput();
    });
}

}  // namespace
}  // namespace qm
