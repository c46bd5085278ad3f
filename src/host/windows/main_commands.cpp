#include "host/windows/main_commands.h"

#include <algorithm>

#include "base/alerts.h"
#include "base/file_names.h"
#include "batch/output_check.h"
#include "batch/windows/choose_output_file.h"
#include "frames/frame_defaults.h"
#include "frames/frame_list.h"
#include "frames/frame_snapshots.h"
#include "frames/frame_source.h"
#include "frames/windows/frame_mouse.h"
#include "frames/windows/frame_overlay.h"
#include "host/host_identity.h"
#include "host/host_session.h"
#include "host/preview_parameters.h"
#include "host/save_frames.h"
#include "host/windows/main_dialog.h"
#include "host/windows/mode_switch.h"
#include "host/windows/preview_area.h"
#include "host/windows/preview_clicks.h"
#include "host/windows/preview_zoom.h"
#include "host/windows/tool_column.h"
#include "pipeline/current_image.h"
#include "pipeline/preview.h"
#include "pipeline/session_view.h"
#include "pipeline/source_session.h"
#include "platform/dialog.h"
#include "platform/services.h"
#include "settings/session_stores.h"
#include "support/preview_files.h"
#include "tone/fixed_pipettes.h"
#include "tone/windows/contrast_dialog.h"
#include "ui/windows/alert_dialogs.h"
#include "ui/windows/main_window.h"
#include "ui/windows/own_windows.h"
#include "ui/windows/window_places.h"

namespace qm {
namespace {

constexpr int kWarningCaption = 500, kDeleteAllQuestion = 505, kPictureChanged = 60366;  // texts
constexpr int kMirrorTool = 1207;

// The preview stood as `before`. Frames that stood like it go on doing so, the current one in any
// case; others have been turned by themselves.
void TakeOverOrientation(const OrientationChoice& before) {
    const auto follow = [&](FrameSettings& frame) {
        if (GetFrameOrientationChoice(frame) == before || &frame == &CurrentFrame()) {
            SetFrameOrientation(frame, GetPreviewOrientation());
        }
    };
    std::ranges::for_each(gFrameList, follow);
    ChangeFrameSnapshot(follow);  // the preview stays as it is when something else is undone
    UpdateFrameSource();
    DeleteDustScratchTempFiles();
    TheSessionView().OrientationChanged();
    TheSessionView().FrameChanged();
}

// Whether JPEG files will be written that have more than 8 bits a sample.
bool MakesDeepJpegs() {
    const auto isDeep = [](const FrameSettings& frame) { return frame.bitsPerChannel > 8; };
    return gGeneralSettings.saveFileFileFormat == static_cast<int32_t>(OutputType::Jpeg) &&
           (gGeneralSettings.saveFileBatch ? std::ranges::any_of(gFrameList, isDeep)
                                           : isDeep(CurrentFrame()));
}

void StartAfresh() {
    FrameSettings frame;
    LoadDefaultFrameSettings(frame, true, gGeneralSettings, gFrameSource);
    NameAfterPicture(frame, gFrameSource);
    CurrentFrame() = frame;
    ClearFixedPipettes();
    DeleteAllPreviewFiles(true, true);
    SaveFrameSnapshot();
    TheSessionView().FrameListChanged();
    ReadPreview(true);
}

}  // namespace

void OpenImage() {
    // With Alt the button does what it doesn't do without.
    const bool isZoomed = IsPreviewZoomed();
    if (IsKeyDown(VK_MENU) == isZoomed) {
        SwitchMode({{.index = kChooseImageFile}});
    } else if (isZoomed) {
        ZoomToCurrentFrame();
    } else {
        DeletePreviewFiles();
        ReadPreview(true);
    }
}

void ReadNewImage() {
    if (gCurrentImage.needsPreview || !HasPreview()) ReadPreview(gCurrentImage.needsPreview);
}

void ProcessFrames() {
    // Frames were placed on another picture than the file holds now.
    if (IsCurrentImageChanged()) {
        ReadPreview(false);
        ShowAlert(kWarningCaption, kPictureChanged);
        return;
    }
    const bool savesFiles = gGeneralSettings.saveFileToFile != 0;
    if (savesFiles && !ChooseOutputFile(GetActiveWindow())) return;
    if (!CheckOutputBeforeBatch()) return;
    WritePreviewParamRecord(gSessionFile, DescribePreview());
    if (!savesFiles) {
        CloseMainDialog(true);
        return;
    }
    const BusyTime busy(MainBusy::kOutput);
    UpdateOwnWindows();
    // So that nothing is lost if the program or the computer stops during a long run.
    SaveSession();
    if (MakesDeepJpegs()) ShowDeepJpegNotice();
    const SaveSummary summary = SaveImage();
    if (gGeneralSettings.generalLaunchViewer && !gGeneralSettings.saveFileBatch &&
        IsOwnHostApplication() && !summary.paths.empty()) {
        OpenDocument(summary.paths.back());
    }
}

void QuitMainWindow() { CloseMainDialog(false); }

void RotatePreview() {
    const OrientationChoice before = GetPreviewOrientation();
    // Under one mirror a turn of the picture looks like one the other way.
    const bool isMirrored = before.mirrorH != before.mirrorV;
    const int turns = IsKeyDown(VK_SHIFT) != isMirrored ? 3 : 1;
    for (int i = 0; i < turns; ++i) AdvancePreviewRotation();
    TakeOverOrientation(before);
}

void MirrorPreviewByClick() {
    const OrientationChoice before = GetPreviewOrientation();
    if (IsOnUpperHalf(kMirrorTool)) {
        TogglePreviewMirrorH();
    } else {
        TogglePreviewMirrorV();
    }
    const OrientationChoice& choice = GetPreviewOrientation();
    if (choice.mirrorH && choice.mirrorV) {
        SetPreviewOrientation({false, false, (choice.rotation + 2) % 4});
    }
    TakeOverOrientation(before);
}

void PlaceExtremePointByClick() {
    if (IsKeyDown(VK_SHIFT)) PlaceExtremePoint(IsOnUpperHalf(kExtremesTool));
}

void DeleteFrame() {
    if (gFrameList.size() > 1) {
        DeleteCurrentFrame();
    } else if (!IsPreviewZoomed() &&
               ShowAlert(kWarningCaption, kDeleteAllQuestion, true) == kAlertYes) {
        StartAfresh();
    }
}

void OptimiseContrast() {
    const FrameSettings& frame = CurrentFrame();
    if (frame.bitsPerChannel == 16 && frame.hdrOutput) return;
    if (HasPreview()) {
        RunContrastOptimisationDialog(GetMainWindow());
    } else {
        MessageBeep();
    }
}

}  // namespace qm
