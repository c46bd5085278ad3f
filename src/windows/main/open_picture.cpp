#include "windows/main/open_picture.h"

#include <filesystem>
#include <system_error>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/retouching.h"
#include "engine/frames/stored_work.h"
#include "engine/host/host_session.h"
#include "engine/image/orientation_choice.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/preview/preview.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/picture_choices.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/base/files.h"
#include "windows/batch/file_dialogs.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/lighttable/picture_sources.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/shown_preview.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

void ShowNewPicture() {
    ShowPictureSettingsPanel();
    ResizePreviewArea();
    ReadPreview();
}

// Beside the open picture.
std::string StartFolder() {
    const std::string folder = SplitPath(gCurrentImage.path).folder;
    const bool isSample = folder == GetProductDataFolder();
    if (!folder.empty() && !isSample) return folder;
    std::error_code error;
    const std::string current = std::filesystem::current_path(error).string();
    return error ? "/" : current + "/";
}

// Empty when the person cancels, or chooses the picture that is open.
std::string ChooseOtherPicture() {
    const std::string chosen = ChooseImageFile(GetMainWindow(), StartFolder());
    const bool isOpen =
        AreSameFile(chosen, gCurrentImage.path) && HasPreview() && !IsCurrentImageChanged();
    return isOpen ? "" : chosen;
}

// What the next picture may take over.
struct LeftPicture {
    std::string path = gCurrentImage.path;
    bool hadPreview = HasPreview();
    FrameSettings frame = CurrentFrame();
    PictureChoices choices = PictureChoices::Present();
    FramedPicture picture = gFrameSource.picture;
    std::optional<DevelopPreset> development =
        gCurrentImage.isRawCameraKnown ? std::optional(CaptureDevelopValues()) : std::nullopt;
    bool wasTurnedByHand =
        GetFrameOrientation(CurrentFrame()) != ReduceOrientation(gCurrentImage.upright);
};

// False when the work can't be stored: the person was told, and can make room on the disk while it
// is still here.
bool LeavePicture() {
    if (!SaveSession() && gSessionFile.IsOpen()) return false;
    SaveMainWindowSize(CurrentPreviewView());
    gSessionFile.Close();
    return true;
}

void OpenItsSession(bool isFromAlbum) {
    // The next question about a profile begins with the answer to this one.
    SaveGeneralPreferences(HostPreferenceContext());
    SetActivePreviewTool(PreviewTool::kFrames);
    ClearFixedPipettes();
    OpenFixedPipetteDialog();
    FreePreviewBuffers();
    OpenPictureStore();
    SetOriginalKind(ReadKindOfPicture(gSessionFile));
    WriteSaveToAlbumFlag(isFromAlbum);
}

// Its own frames, or a first one, which may have the settings of the picture before.
void LoadItsFrames(const LeftPicture& left) {
    LoadImageOrientation();
    const bool keepsSettings = gGeneralSettings.generalKeepSetting != 0;
    FrameList stored;
    const bool hasFrames = LoadFrameList(stored, gSessionFile, GetFrameListType(gOriginalKind), {},
                                         gFrameSource, gGeneralSettings.saveFileToFile != 0);
    // Cameras note for each picture how it stands.
    if (keepsSettings && !hasFrames && left.wasTurnedByHand) {
        SetPreviewOrientation(GetFrameOrientationChoice(left.frame));
    }
    UpdateFrameSource();
    const FrameList kept = BringToPicture({left.frame}, left.picture, gFrameSource);
    InitSessionSettings(HostPreferenceContext(), keepsSettings ? &kept.front() : nullptr);
    ForgetMissingRetouching(gFrameList);
    if (keepsSettings && !hasFrames) {
        left.choices.ComeAlong();
        if (left.development) ApplyDevelopPreset(*left.development);
        ForgetFrameSnapshots();
    }
    TakeOverWaitingTurn();
}

SwitchResult Switch(const ModeSwitch& request) {
    // Until there is another one that can be opened, nothing happens to the one that is open.
    const std::string wanted = request.path.empty() ? ChooseOtherPicture() : request.path;
    if (wanted.empty()) return SwitchResult::kKept;
    if (!CheckImageFile(wanted)) return SwitchResult::kFailed;
    const LeftPicture left;
    if (!LeavePicture()) return SwitchResult::kFailed;
    if (SourceStartSession({}, {.path = wanted, .mayAsk = true}) == SourceStart::kFailed) {
        // There is no room for it in the list, which has lost its current entry.
        const int16_t index = FindSourceListEntry(left.path);
        if (index > 0) WritableSourceList().currentIndex = index;
        OpenPictureStore();
        if (!HasPreview()) ShowCurrentImage();  // a question about the other one was shown
        return SwitchResult::kFailed;
    }
    OpenItsSession(request.isFromAlbum);
    LoadItsFrames(left);
    TheSessionView().ImageChanged();
    ShowNewPicture();
    if (HasPreview() || !left.hadPreview) return SwitchResult::kSwitched;
    LeaveUnreadablePicture();
    return SwitchResult::kFailed;
}

}  // namespace

SwitchResult SwitchMode(const ModeSwitch& request) {
    // The picture belongs to the edited entry of a job.
    if (IsEditingJobEntry()) return SwitchResult::kFailed;
    const SwitchResult result = Switch(request);
    switch (result) {
        case SwitchResult::kFailed:
            ResetFlowGuide();
            break;
        case SwitchResult::kKept:
            ResumeFlowGuide();
            break;
        case SwitchResult::kSwitched:
            DropOldestImages();
            FlowGuideImageRead();
            break;
    }
    return result;
}

SwitchResult OpenPicture(const std::string& path) {
    return SwitchMode({.path = path, .isFromAlbum = IsPathInAlbums(path)});
}

bool TakeOverWaitingTurn() {
    std::optional<Orientation> turn = TakeWaitingTurn(gCurrentImage.path);
    if (TakeTurnOfFile() && !turn) turn = ReduceOrientation(gCurrentImage.upright);
    if (!turn || *turn == CurrentOrientation()) return false;
    const OrientationChoice before = GetPreviewOrientation();
    SetPreviewOrientation(ChooseOrientation(*turn));
    UpdateFrameSource();
    TurnFrames(gFrameList, before, GetPreviewOrientation());
    TurnFrameSnapshots(GetPreviewOrientation());
    return true;
}

void LeaveUnreadablePicture() {
    const std::string unreadable = gCurrentImage.path;
    const bool isNew = CountResources(gSessionFile, GetFrameListType(gOriginalKind)) == 0;
    std::string former;
    for (const SourceListEntry& entry : gSourceList.entries) {
        const std::string path = GetRecentImagePath(entry.index);
        if (!path.empty() && path != unreadable) former = path;
    }
    if (former.empty() || Switch({.path = former}) != SwitchResult::kSwitched || !isNew) return;
    RemoveRecentImage(FindSourceListEntry(unreadable));
}

}  // namespace qm
