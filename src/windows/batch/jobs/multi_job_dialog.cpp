#include "windows/batch/jobs/multi_job_dialog.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/multi_job.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/name_order.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/image/progress.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_menu.h"
#include "windows/batch/jobs/job_run_check.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/notices/progress_window.h"

namespace qm {
using namespace dialogs::multi_job;
namespace {

constexpr int kSameFiles = 151, kAllHaveRun = 62493;  // texts

struct OpenedJob {
    Job job;
    std::vector<PlannedFile> plan;
};

JobProblems FindProblems(const std::vector<OpenedJob>& jobs) {
    JobProblems all;
    // No job may replace a picture that another one is made from either.
    OriginalFiles originals;
    for (const OpenedJob& opened : jobs) originals.Add(opened.job);
    for (const OpenedJob& opened : jobs) {
        const JobProblems own = FindJobProblems(originals, opened.plan);
        if (own.obstacle != 0) all.obstacle = own.obstacle;
        all.replacedFiles.insert(all.replacedFiles.end(), own.replacedFiles.begin(),
                                 own.replacedFiles.end());
        all.isDiskAway |= own.isDiskAway;
        if (!own.missingFolder.empty()) all.missingFolder = own.missingFolder;
        all.replacesSource |= own.replacesSource;
    }
    return all;
}

bool HaveSameFiles(const std::vector<OpenedJob>& jobs) {
    std::set<std::wstring> paths;
    for (const OpenedJob& job : jobs) {
        std::set<std::wstring> own;
        for (const PlannedFile& file : job.plan) {
            for (const std::string& path : GetPathsOf(file)) own.insert(FoldName(path));
        }
        for (const std::wstring& path : own) {
            if (!paths.insert(path).second) return true;
        }
    }
    return false;
}

class MultiJobDialog : public DialogPanelBase {
 public:
    explicit MultiJobDialog(HWND owner) : DialogPanelBase(owner, kDialog) {
        RememberPlace(DialogPlace::kMultiJob);
    }

 private:
    bool OnInitDialog() override {
        LetMouseThroughProgress(m_window);
        for (const std::string& name : ScanJobsFolder()) AddLine(m_window, kJobs, name);
        SetItemCheck(m_window, kResetsStatus, true);
        ShowButtons();
        return true;
    }

    std::vector<int> Selection() const { return SelectedLines(m_window, kJobs); }
    std::string NameOf(int line) const { return GetLineText(m_window, kJobs, line); }
    void ShowButtons() {
        EnableItem(m_window, kStart, !m_isRunning && !Selection().empty());
        EnableItem(m_window, kStop, m_isRunning);
        EnableItem(m_window, kResetsStatus, !m_isRunning);
        EnableItem(m_window, IDCANCEL, !m_isRunning);
    }

    bool OnCommand(int control, int) override {
        switch (control) {
            case kJobs:
                ShowButtons();
                return true;
            case kSelectAllCommand:
                SelectAllLines(m_window, kJobs);
                ShowButtons();
                return true;
            case kStart:
                Start();
                return true;
            case kStop:
                m_isRunning = false;
                SetProgressAborted(true);
                return true;
            case IDCANCEL:
            case kCloseCommand:
                return m_isRunning;  // not while it runs
            default:
                return false;
        }
    }

    void Start() {
        const std::vector<int> lines = Selection();
        if (m_isRunning || lines.empty() || !ConfirmJobSaving()) return;
        const std::string former = gJob && gJob->isSaved ? gJob->name : std::string();
        std::vector<std::string> names;
        for (const int line : lines) names.push_back(NameOf(line));
        RunAll(names, lines);
        if (former.empty() || !Open(former)) ShowJob(std::nullopt);
        ShowButtons();
    }

    void RunAll(const std::vector<std::string>& names, const std::vector<int>& lines) {
        const ScopedValue running(m_isRunning, true);
        ShowButtons();
        SetProgressAborted(false);
        std::vector<OpenedJob> jobs = OpenJobs(names);
        if (jobs.empty() || HaveAllRun(jobs)) return;
        std::vector<PlannedJob> planned;
        for (auto& [job, plan] : jobs) planned.push_back({job, plan});
        if (!FindJobPictures(m_window, planned)) return;
        const bool sharesFiles = HaveSameFiles(jobs);
        if (!MayRun(jobs, planned, sharesFiles)) return;
        SetHelpLine("");
        for (size_t i = 0; i < jobs.size() && m_isRunning && RunOne(jobs[i], sharesFiles); ++i) {
            RemoveFromSelection(m_window, kJobs, lines[i]);
            UpdateWindow(m_window);
            // Stop may have been pressed between two jobs.
            LetWindowAnswer(m_window);
        }
        ShowJobFailures(std::exchange(m_problems, {}));
    }

    // Nothing when one of them can't be opened.
    std::vector<OpenedJob> OpenJobs(const std::vector<std::string>& names) {
        std::vector<OpenedJob> jobs;
        std::map<std::string, int16_t> lastNumbers;  // of each series
        for (const std::string& name : names) {
            if (!Open(name)) return {};
            int16_t& counter = gJob->output.options.counterOffset;
            int16_t& last = lastNumbers.try_emplace(GetSeries(gJob->output), counter).first->second;
            last = counter = std::max(last, counter);
            jobs.push_back(
                {*gJob, PlanJob(*gJob, ChooseAllEntries(*gJob),
                                IsItemChecked(m_window, kResetsStatus) ? Written::kAgain
                                                                       : Written::kLeft)});
            for (const PlannedFile& file : jobs.back().plan)
                last = std::max(last, static_cast<int16_t>(file.lastNumber));
        }
        return jobs;
    }

    bool Open(const std::string& name) {
        auto job = OpenSoundJob(name);
        if (!job) return false;
        ShowJob(std::move(job));
        return true;
    }

    bool HaveAllRun(const std::vector<OpenedJob>& jobs) {
        if (std::ranges::any_of(jobs, [](const OpenedJob& job) { return !job.plan.empty(); }))
            return false;
        ShowNothingToRun(m_window, kAllHaveRun, GetItemText(m_window, kResetsStatus));
        return true;
    }

    // Everything that a person must decide is asked before the first file is written, each question
    // once.
    bool MayRun(const std::vector<OpenedJob>& jobs, const std::vector<PlannedJob>& planned,
                bool sharesFiles) {
        if (!ConfirmJobRun(m_window, FindProblems(jobs))) return false;
        if (!MayReplaceResults(m_window, planned) || (sharesFiles && !Confirm(kSameFiles)))
            return false;
        OutputNotes notes;
        for (const auto& [job, plan] : jobs) notes.Add(FindJobNotes(job, plan));
        ShowOutputNotes(notes);
        return true;
    }

    bool RunOne(const OpenedJob& planned, bool sharesFiles) {
        const std::string& name = planned.job.name;
        ShowJob(planned.job);
        // In albums, what an earlier job has written keeps its name.
        const std::vector<PlannedFile> plan =
            sharesFiles ? PlanJob(*gJob, EntriesOf(planned.plan), Written::kAgain) : planned.plan;
        for (const PlannedFile& file : plan)
            gJob->entries[file.entry].settings.status = JobStatus::kWaiting;
        // What became of the entries isn't worth the changes that another run has saved.
        const auto save = [&] { return HasNewerFile(*gJob) || SaveJob(*gJob, name); };
        std::ranges::move(RunPlannedFiles(plan, save), std::back_inserter(m_problems));
        if (!save()) {
            ShowJobNotSaved(name);
            return false;
        }
        return !IsProgressAborted();
    }

    bool m_isRunning = false;
    std::vector<std::string> m_problems;  // of all jobs
};

}  // namespace

void RunMultiJobDialog(HWND owner) { MultiJobDialog(owner).Run(); }

}  // namespace qm
