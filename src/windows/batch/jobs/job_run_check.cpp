#include "windows/batch/jobs/job_run_check.h"

#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/notices/alert_dialogs.h"

namespace qm {
namespace {

constexpr int kReplaceDocuments = 502, kReplacesSource = 148, kOtherType = 1629,
              kSaveAsTiff = 1630;  // texts

bool AskForTiff(HWND owner, int obstacle) {
    const std::string text = LoadString(kOtherType) + "\n" + LoadString(kNoteTitle) + ":\n" +
                             LoadString(obstacle) + "\n\n" + LoadString(kSaveAsTiff);
    return MessageBox(owner, text, LoadString(kWarningTitle), MB_OKCANCEL | MB_ICONINFORMATION) ==
           IDOK;
}

}  // namespace

bool ConfirmJobRun(HWND owner, const JobProblems& problems) {
    if (problems.obstacle != 0 && !AskForTiff(owner, problems.obstacle)) return false;
    if (problems.replacesSource) {
        ShowWarning(kReplacesSource);
        return false;
    }
    return !problems.replacesFiles || Confirm(kReplaceDocuments);
}

}  // namespace qm
