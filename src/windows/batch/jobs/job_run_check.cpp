#include "windows/batch/jobs/job_run_check.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_with_files.h"
#include "engine/batch/save_frames.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/batch/jobs/missing_picture_dialog.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/notices/trash.h"

namespace qm {
namespace {

enum Text {
    kReplacesSource = 148,
    kReplaceDocuments = 502,
    kOtherType = 1629,
    kSaveAsTiff = 1630,
    kNoFolder = 62401,
};

bool AskForTiff(HWND owner, int obstacle) {
    const std::string text = LoadString(kOtherType) + "\n" + LoadString(kNoteTitle) + ":\n" +
                             LoadString(obstacle) + "\n\n" + LoadString(kSaveAsTiff);
    return Confirm(owner, text);
}

// What `find` answers for all jobs. Nothing when the person stopped it.
template <class Find>
std::optional<std::vector<std::string>> FindInJobs(HWND owner, const std::vector<PlannedJob>& jobs,
                                                   const Find& find) {
    constexpr int kBatchText = 16057;
    LateProgress progress(owner, kBatchText);
    std::vector<std::string> found;
    for (const auto& [job, plan] : jobs) {
        std::ranges::move(find(job, plan, progress.Report()), std::back_inserter(found));
        if (progress.IsCancelled()) return std::nullopt;
    }
    return found;
}

}  // namespace

bool AskAboutChangedPictures(HWND owner, const std::vector<PlannedJob>& jobs) {
    const auto found =
        FindInJobs(owner, jobs, [](const Job& job, const auto& plan, const auto& progress) {
            return FindChangedPictures(job, EntriesOf(plan), progress);
        });
    if (!found) return false;
    const std::vector<std::string>& changed = *found;
    if (changed.empty()) return true;
    if (MayUseChangedPictures(owner, changed)) {
        for (const auto& [job, plan] : jobs) TakeChangedPictures(changed, job);
        return true;
    }
    // A scanner may have used their names again, and they are in an archive by now.
    const auto ask = [&](const std::string& path) { return RunMissingFileDialog(owner, path); };
    for (const auto& [job, plan] : jobs) {
        EntryChoice entries = EntriesOf(plan);
        FindMovedPictures(job, entries, ask, changed);
        plan = PlanWithout(changed, job, std::move(entries));
    }
    return AskAboutChangedPictures(owner, jobs);  // nobody knows yet what was found
}

bool MayReplaceResults(HWND owner, const std::vector<PlannedJob>& jobs) {
    const auto replaced = FindInJobs(owner, jobs, FindReplacedPhotographs);
    return replaced && MayReplacePhotographs(*replaced);
}

bool ConfirmJobRun(HWND owner, const JobProblems& problems) {
    if (problems.isDiskAway) {
        ShowWarning(kDiskAwayProblem);
        return false;
    }
    if (!problems.missingFolder.empty()) {
        ShowWarning(LoadString(kNoFolder) + "\n" + problems.missingFolder);
        return false;
    }
    if (problems.obstacle != 0 && !AskForTiff(owner, problems.obstacle)) return false;
    if (problems.replacesSource) {
        ShowWarning(kReplacesSource);
        return false;
    }
    constexpr int kReplace = 2;
    return problems.replacedFiles.empty() ||
           RunCustomAlert(owner, AlertIcon::Question,
                          TextWithFileNames(kReplaceDocuments, problems.replacedFiles), "",
                          AlertButtons::CancelReplace) == kReplace;
}

void ShowJobFailures(const std::vector<std::string>& problems) {
    if (!problems.empty()) ShowError(JoinProblems(problems));
}

void ShowNothingToRun(HWND owner, int textId, const std::string& reset) {
    MessageBox(owner, FillText(LoadString(textId), {reset}), LoadString(kNoteTitle),
               MB_OK | MB_ICONINFORMATION);
}

}  // namespace qm
