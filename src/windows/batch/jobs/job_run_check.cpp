#include "windows/batch/jobs/job_run_check.h"

#include <algorithm>
#include <iterator>

#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_with_files.h"
#include "engine/batch/save_frames.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"

namespace qm {
namespace {

enum Text {
    kReplacesSource = 148,
    kReplaceDocuments = 502,
    kOtherType = 1629,
    kSaveAsTiff = 1630,
};

bool AskForTiff(HWND owner, int obstacle) {
    const std::string text = LoadString(kOtherType) + "\n" + LoadString(kNoteTitle) + ":\n" +
                             LoadString(obstacle) + "\n\n" + LoadString(kSaveAsTiff);
    return Confirm(owner, text);
}

}  // namespace

void AskAboutChangedPictures(HWND owner, const std::vector<PlannedJob>& jobs) {
    std::vector<std::string> changed;
    for (const auto& [job, plan] : jobs)
        std::ranges::move(FindChangedPictures(job, EntriesOf(plan)), std::back_inserter(changed));
    if (changed.empty()) return;
    const bool areWanted = MayUseChangedPictures(owner, changed);
    for (const auto& [job, plan] : jobs) {
        if (areWanted) TakeChangedPictures(changed, job);
        if (!areWanted) plan = PlanWithout(changed, job, plan);
    }
}

bool ConfirmJobRun(HWND owner, const JobProblems& problems) {
    if (problems.isDiskAway) {
        ShowWarning(kDiskAwayProblem);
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
