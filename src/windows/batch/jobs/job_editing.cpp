#include "windows/batch/jobs/job_editing.h"

#include <memory>
#include <utility>

#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/selection_masks.h"
#include "engine/image/image_error.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/lent_session.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_thumbnails.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

constexpr int kCaption = 1607, kSaveChanges = 1608, kRedEyesNotKept = 62416;  // texts

struct Editing {
    size_t entry = 0;
    JobEntry start;  // as the session has it without a change
    std::unique_ptr<LentSession> loan;
    bool isSamePicture = true;  // false until the frame is saved for another one of its name
};
std::optional<Editing> gEditing;

void TellWindows() {
    SessionView& view = TheSessionView();
    view.ImageChanged();
    view.SettingsChanged();
    view.FrameListChanged();
    OpenFixedPipetteDialog();  // each picture has its own
}

// False when the person goes on with the entry.
bool AskToWriteBack() {
    if (HasSameSettings(GetEditedState(), gEditing->start)) return true;
    // Who logs out can't be asked.
    const SaveAnswer answer = IsQuitting()
                                  ? SaveAnswer::kSave
                                  : AskToSave(GetJobWindow(), kCaption, LoadString(kSaveChanges));
    if (answer == SaveAnswer::kSave) WriteBackEditedEntry();
    return answer != SaveAnswer::kCancel;
}

// What a dropped picture is still to get is done where the person sees it.
void StartAutomaticWork(const JobEntry& entry) {
    const bool finds = entry.settings.findsFrame, adjusts = entry.settings.extras.adjusts;
    if (entry.kind != JobEntryKind::kDroppedFile || !HasPreview() || (!finds && !adjusts)) return;
    PostCommand(GetMainWindow(), !finds    ? kAutoAdjustCommand
                                 : adjusts ? kFindAndAdjustFramesOfJobCommand
                                           : kFindFramesOfJobCommand);
    if (finds) WritableGeneralSettings().autoFrameWithADF = 0;
    if (adjusts) WritableGeneralSettings().autoWithADF = 0;
}

void GiveMainWindowBack() {
    EndEditingEntry();
    TellWindows();
    ShowCurrentImage();
    StartJobThumbnailWorker(*gJob);  // a picture may have been cropped since it had its own
    RefreshJobWindow();
}

// The session must be lent already. `fit`: whether the frame lies where it was made.
ImageError LoadEntryIntoSession(JobEntry& entry, LentSession& loan, ImageError& fit) {
    const std::string path = entry.HasFile() ? entry.path : loan.OwnPicture();
    if (const ImageError result = loan.Open(path); result != kNoImageError) return result;
    fit = MakeEntryCurrent(entry);
    WritableGeneralSettings().saveFileBatch = 0;
    ForgetFrameSnapshots();
    return kNoImageError;
}

}  // namespace

bool IsEditingJobEntry() { return gEditing.has_value(); }

std::optional<size_t> GetEditedEntry() {
    return gEditing ? std::optional(gEditing->entry) : std::nullopt;
}

JobEntry GetEditedState() {
    JobEntry state = gJob->entries[gEditing->entry];
    TakeSessionIntoEntry(state, CurrentFrame());
    return state;
}

void WriteBackEditedEntry() {
    JobEntry& entry = gJob->entries[gEditing->entry];
    const std::string name = entry.OwnName();
    entry = GetEditedState();
    if (entry.OwnName() != name && !gJob->output.options.ignoreFrameNames) entry.ForgetFile();
    // By now somebody has looked at it, and may have chosen its profile.
    if (entry.kind == JobEntryKind::kDroppedFile) entry.kind = JobEntryKind::kFile;
    // A file that was written before is out of date.
    if (!gEditing->isSamePicture || !HasSameSettings(entry, gEditing->start))
        entry.settings.status = JobStatus::kWaiting;
    gEditing->isSamePicture = true;
    const std::string redEyes = LoadText(entry.Frame().redEyeName);
    if (!redEyes.empty() && !gEditing->loan->KeepRecord(kRedEyeType, redEyes))
        ShowAlert(kCaption, kRedEyesNotKept);
    RenderThumbnailFromPreview(entry);
    gEditing->start = entry;
    gJob->isModified = true;
    RefreshJobWindow();
}

bool StartEditingEntry(size_t index) {
    JobEntry& entry = gJob->entries[index];
    const bool isNumbered = !entry.HasFile() && entry.kind != JobEntryKind::kOpenPicture;
    if (isNumbered) return false;
    if (gEditing && !AskToWriteBack()) return false;
    const std::vector<std::string> changed = FindChangedPictures(*gJob, {index});
    if (!changed.empty() && MayUseChangedPictures(GetJobWindow(), changed))
        TakeChangedPictures(changed, *gJob);
    std::unique_ptr<LentSession> newLoan;
    if (!gEditing) newLoan = std::make_unique<LentSession>(LentSession::kShown);
    ImageError result = kNoImageError, fit = kNoImageError;
    try {
        result = LoadEntryIntoSession(entry, gEditing ? *gEditing->loan : *newLoan, fit);
    } catch (...) {
        // The session may be that of neither entry.
        if (gEditing) GiveMainWindowBack();
        throw;
    }
    if (result != kNoImageError) {
        newLoan.reset();  // the person's picture stands behind the message
        ShowImageError(entry.path, result);
        return false;
    }
    if (gEditing) newLoan = std::move(gEditing->loan);
    gEditing = Editing{index, {}, std::move(newLoan), fit == kNoImageError};
    TellWindows();
    ShowCurrentImage();
    gEditing->start = GetEditedState();
    StartAutomaticWork(entry);
    RefreshJobWindow();
    if (fit != kNoImageError) ShowImageError(entry.path, fit);
    return true;
}

void EndEditingEntry() {
    if (!gEditing) return;
    if (IsQuitting()) AskToWriteBack();
    const GeneralSettings now = gGeneralSettings;
    gEditing.reset();
    WritableGeneralSettings() = RestoreEntryPreferences(gGeneralSettings, now);
    SetupColorTransforms();
}

void AskAndEndEditing() {
    if (gEditing && AskToWriteBack()) GiveMainWindowBack();
}

}  // namespace qm
