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
    kRunWithoutThem = 62932,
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

// Entries whose pictures aren't found leave the plans. False when nothing is to run then.
bool FindPictures(HWND owner, const std::vector<PlannedJob>& jobs,
                  const std::vector<std::string>& others) {
    const AskForPicture ask = AskForMissingPictures(owner);
    bool isComplete = true, isEmpty = true;
    for (const auto& [job, plan] : jobs) {
        EntryChoice entries = EntriesOf(plan);
        isComplete &= FindMovedPictures(job, entries, ask, others);
        plan = PlanJob(job, entries, Written::kAgain);
        isEmpty &= plan.empty();
    }
    return !isEmpty && (isComplete || Confirm(owner, kRunWithoutThem));
}

// Pictures that may be others by now, each once.
bool AskAboutChangedPictures(HWND owner, const std::vector<PlannedJob>& jobs) {
    std::vector<std::string> others;
    const auto changed =
        FindInJobs(owner, jobs, [&](const Job& job, const auto& plan, const auto& progress) {
            return FindChangedPictures(job, EntriesOf(plan), progress, &others);
        });
    if (!changed) return false;
    if (MayUseChangedPictures(owner, *changed)) {
        for (const auto& [job, plan] : jobs) TakeChangedPictures(*changed, job);
    } else {
        std::ranges::copy(*changed, std::back_inserter(others));
    }
    if (others.empty()) return true;
    // A scanner or a camera may have used their names again, and they are in an archive by now.
    // Nobody knows yet what is found there.
    return FindPictures(owner, jobs, others) && AskAboutChangedPictures(owner, jobs);
}

}  // namespace

bool FindJobPictures(HWND owner, const std::vector<PlannedJob>& jobs) {
    return FindPictures(owner, jobs, {}) && AskAboutChangedPictures(owner, jobs);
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
