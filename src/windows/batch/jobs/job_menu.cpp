#include "windows/batch/jobs/job_menu.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/batch/jobs/missing_picture_dialog.h"
#include "windows/batch/jobs/multi_job_dialog.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
namespace {

enum Command {
    kClose = 40010,
    kNew = 40022,
    kSave = 40023,
    kSaveAs = 40024,
    kMultiJob = 40025,
    // The job's place in the list is added to these.
    kOpen = 10001,
    kDelete = 20001,
    kDeleteAll = 20000,
};
enum Text {
    kCaption = 1607,
    kSaveAsPrompt = 1618,
    kReplaceJob = 1619,
    kNoJob = 1620,
    kHasChanged = 1621,
    kAllJobs = 1622,
    kDeleteAllJobs = 1623,
    kDeleteJob = 1625,
    kCannotDelete = 61905,
    kCannotSave = 62411,
    kCannotOpen = 62412,
    kNameTooLong = 62413,
    kNewText = 62420,
    kOpenText = 62421,
    kCloseText = 62422,
    kSaveText = 62423,
    kSaveAsText = 62424,
    kDeleteText = 62425,
    kMultiJobText = 62426,
};

bool IsOpen(const std::string& name) { return gJob && gJob->isSaved && gJob->name == name; }

// --- Saving ------------------------------------------------------------------------------------

bool MayReplaceJob(const std::string& name) {
    return Confirm(GetJobWindow(), LoadString(kReplaceJob) + "\n\n" + name);
}

std::optional<std::string> AskForJobName() {
    std::string name = gJob->name;
    for (;;) {
        const auto typed = PromptForName(GetJobWindow(), name, kSaveAsPrompt);
        if (!typed) return std::nullopt;
        name = *typed;
        if (!IsJobName(name)) {
            ShowWarning(kNameTooLong);
        } else if (IsOpen(name) || !JobExists(name) || MayReplaceJob(name)) {
            return name;
        }
    }
}

bool Save(bool asksForName) {
    std::optional<std::string> name = gJob->name;
    if (asksForName || !gJob->isSaved) name = AskForJobName();
    if (!name) return false;
    if (name == gJob->name && HasNewerFile(*gJob) && !MayReplaceJob(*name)) return false;
    if (!SaveJob(*gJob, *name)) {
        ShowJobNotSaved(*name);
        return false;
    }
    RefreshJobWindow();
    return true;
}

// --- Opening and deleting ----------------------------------------------------------------------

void OpenSavedJob(const std::string& name) {
    if (!ConfirmJobSaving()) return;
    auto job = OpenSoundJob(name);
    if (!job) return;
    EntryChoice entries = ChooseAllEntries(*job);
    if (FindMovedPictures(*job, entries, AskForMissingPictures(GetJobWindow())))
        ShowJob(std::move(job));
}

void DeleteSavedJobs(const std::vector<std::string>& names, const std::string& question) {
    if (!Confirm(GetJobWindow(), question)) return;
    std::string kept;
    for (const std::string& name : names) {
        const bool isOpen = IsOpen(name);
        if (!DeleteJob(name)) {
            kept += "\n" + name;
        } else if (isOpen) {
            ShowJob(std::nullopt);
        }
    }
    if (!kept.empty()) ShowWarning(LoadString(kCannotDelete) + kept);
}

// --- The menu ----------------------------------------------------------------------------------

// Another job would take the picture away from these.
bool MayChangeJob() { return !IsJobRunning() && !IsEditingJobEntry(); }

int ChooseFromJobMenu(int button, const std::vector<std::string>& jobs) {
    const bool isFree = MayChangeJob();
    const bool hasJob = isFree && gJob;
    PopupMenu open, remove;
    if (jobs.empty()) {
        for (PopupMenu* const menu : {&open, &remove}) menu->Add(0, kNoJob, {.isEnabled = false});
    } else {
        remove.Add(kDeleteAll, kAllJobs);
        remove.AddLine();
    }
    for (size_t i = 0; i < jobs.size(); ++i) {
        open.Add(kOpen + static_cast<int>(i), jobs[i], {.isChecked = IsOpen(jobs[i])});
        remove.Add(kDelete + static_cast<int>(i), jobs[i], {});
    }
    PopupMenu menu;
    menu.Add(kNew, kNewText, {.isEnabled = isFree, .key = "Ctrl+N"});
    menu.AddMenu(open, kOpenText, isFree);
    menu.AddLine();
    menu.Add(kClose, kCloseText, {.isEnabled = hasJob});
    menu.Add(kSave, kSaveText, {.isEnabled = hasJob, .key = "Ctrl+S"});
    menu.Add(kSaveAs, kSaveAsText, {.isEnabled = hasJob});
    menu.AddLine();
    menu.AddMenu(remove, kDeleteText, isFree);
    menu.AddLine();
    menu.Add(kMultiJob, kMultiJobText, {.isEnabled = isFree});
    return menu.ChooseBelow(GetJobWindow(), button);
}

}  // namespace

void RunJobMenu(int button) {
    const std::vector<std::string> jobs = ScanJobsFolder();
    const int command = ChooseFromJobMenu(button, jobs);
    if (!MayChangeJob()) return;
    switch (command) {
        case 0:
            return;
        case kNew:
            return StartNewJob();
        case kClose:
            if (ConfirmJobSaving()) ShowJob(std::nullopt);
            return;
        case kSave:
            return SaveOpenJob();
        case kSaveAs:
            if (gJob) Save(true);
            return;
        case kMultiJob:
            return RunMultiJobDialog(GetJobWindow());
        case kDeleteAll:
            return DeleteSavedJobs(jobs, LoadString(kDeleteAllJobs));
        default:
            break;
    }
    if (command < kDeleteAll) return OpenSavedJob(jobs[command - kOpen]);
    const std::string& name = jobs[command - kDelete];
    DeleteSavedJobs({name}, FillText(LoadString(kDeleteJob), {name}));
}

void StartNewJob() {
    if (MayChangeJob() && ConfirmJobSaving()) ShowJob(MakeNewJob());
}

void SaveOpenJob() {
    if (MayChangeJob() && gJob) Save(false);
}

std::optional<Job> OpenSoundJob(const std::string& name) {
    auto job = OpenJob(name);
    if (job) return job;
    // A damaged file says nothing more.
    const std::string obstacle = DescribeCopyObstacle({FindJobFile(name)}, "");
    ShowWarning(LoadString(kCannotOpen) + "\n" + name + (obstacle.empty() ? "" : "\n\n") +
                obstacle);
    return job;
}

void ShowJobNotSaved(const std::string& name) {
    const std::string text = LoadString(kCannotSave) + "\n" + name;
    ShowWarning(TextWithWriteObstacle(text, CreateJobsFolder().value_or("")));
}

bool ConfirmJobSaving() {
    if (!gJob || !gJob->isModified) return true;
    const SaveAnswer answer =
        AskToSave(GetJobWindow(), kCaption, FillText(LoadString(kHasChanged), {gJob->name}));
    return answer == SaveAnswer::kThrowAway || (answer == SaveAnswer::kSave && Save(false));
}

void KeepJob() {
    if (!gJob || !gJob->isModified) return;
    const bool isOwn = gJob->isSaved && !HasNewerFile(*gJob);
    std::string name = gJob->name;
    while (!isOwn && JobExists(name)) name += "+";
    if (!SaveJob(*gJob, name)) GetErrorLog().WriteErrorLog("KeepJob failed: " + name);
}

}  // namespace qm
