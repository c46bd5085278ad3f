#include "windows/main/main_commands.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/scoped_value.h"
#include "engine/batch/output_check.h"
#include "engine/batch/save_frames.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/stored_work.h"
#include "engine/host/host_session.h"
#include "engine/image/progress.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/preview/preview.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/host_identity.h"
#include "engine/session/preview_parameters.h"
#include "engine/session/session_settings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_files.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_job.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/dialog.h"
#include "platform/services.h"
#include "windows/batch/choose_output_file.h"
#include "windows/batch/hot_folder_window.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/calibration/calibration_dialog.h"
#include "windows/frames/frame_mouse.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/own_windows.h"
#include "windows/lighttable/full_screen_view.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_dialog.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/frame_menus.h"
#include "windows/main/preview/preview_clicks.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/main/preview/shown_preview.h"
#include "windows/main/tool_column.h"
#include "windows/print/simple_print.h"
#include "windows/retouch/cloning_dialog.h"
#include "windows/retouch/dust_dialog.h"
#include "windows/retouch/red_eye_dialog.h"
#include "windows/tone/contrast_dialog.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

constexpr int kDeleteAllQuestion = 505, kPictureChanged = 60366, kProcessingText = 16028;  // texts

void ShowTurnedPreview() {
    UpdateFrameSource();
    DeleteDustScratchTempFiles();
    TheSessionView().OrientationChanged();
    TheSessionView().FrameChanged();
}

// When frames were placed on another picture than the file holds now. The preview may have followed
// the file already, for a tool that shows it.
bool ShowChangedPicture() {
    const bool isChanged = IsCurrentImageChanged();
    if (isChanged) {
        ReadPreview();
        if (!IsEditingJobEntry() && TakeOverWaitingTurn()) ShowTurnedPreview();
    }
    const bool isElsewhere = HaveFramesLostTheirPlace(gSessionFile, DescribeFramedPicture()) &&
                             FitStoredFrames(gSessionFile, DescribeFramedPicture());
    if (!isChanged && !isElsewhere) return false;
    ShowWarning(kPictureChanged);
    return true;
}

// But for what other units and a changed resolution round.
bool IsSamePlace(const DoubleRect& a, const DoubleRect& b) {
    constexpr double kSlack = 1e-4;  // inches
    return std::abs(a.x - b.x) < kSlack && std::abs(a.y - b.y) < kSlack &&
           std::abs(a.width - b.width) < kSlack && std::abs(a.height - b.height) < kSlack;
}

}  // namespace

void ChooseImage() { SwitchMode({}); }

void OpenImage() {
    if (IsEditingJobEntry()) {
        DeletePreviewFiles();
        return ReadPreviewFromFile();
    }
    // With Alt the button does what it doesn't do without.
    const bool isZoomed = IsPreviewZoomed();
    if (IsKeyDown(VK_ALT) == isZoomed) {
        ChooseImage();
    } else if (isZoomed) {
        ZoomToCurrentFrame();
    } else {
        DeletePreviewFiles();
        ReadPreviewFromFile();
    }
}

void ReadNewImage() {
    if (!IsEditingJobEntry() && TakeOverWaitingTurn()) ShowTurnedPreview();
    const bool isNew = gCurrentImage.needsPreview || !HasPreview();
    if (isNew) ReadPreview();
    if (!HasPreview()) LeaveUnreadablePicture();
    if (!HasPreview()) return;
    DropOldestImages();
    if (isNew) FlowGuideImageRead();
}

void ProcessFrames() {
    if (IsEditingJobEntry()) return WriteBackEditedEntry();
    if (ShowChangedPicture()) return;
    GuardClonedPixels();
    const bool savesFiles = gGeneralSettings.saveFileToFile != 0;
    // First: nobody names files that can't be made.
    if (!CheckOutputBeforeBatch()) return;
    if (savesFiles && !ChooseOutputFile(GetActiveWindow())) return;
    ShowOutputNotes(FindSessionNotes());
    WritePreviewParamRecord(gSessionFile, DescribePreview());
    if (!savesFiles) {
        // The frames of a batch come from the store: without it nothing could be delivered.
        const bool needsStore = gGeneralSettings.saveFileBatch && gFrameList.size() > 1;
        if (SaveJobBeforeExit() && (needsStore ? SaveSession() : SaveSessionBeforeExit()))
            CloseMainDialog(AfterMainDialog::kDelivery);
        return;
    }
    const BusyTime busy(MainBusy::kOutput);
    SetHelpLine("");
    UpdateOwnWindows();
    // So that nothing is lost if the program or the computer stops during a long run.
    SaveSession();
    const SaveSummary summary = SaveImage();
    if (gGeneralSettings.generalLaunchViewer && !gGeneralSettings.saveFileBatch &&
        IsOwnHostApplication() && !summary.paths.empty()) {
        OpenDocument(summary.paths.back());
    }
    if (!summary.isStopped && ReadSaveToAlbumFlag()) {
        PostCommand(GetMainWindow(), kLightTableCommand);
    }
}

void PrintFrame() {
    if (ShowChangedPicture()) return;
    GuardClonedPixels();
    const BusyTime busy(MainBusy::kOutput);
    RunSimplePrint(GetMainWindow());
}

void QuitMainWindow() {
    if (IsJobRunning()) return;
    if (IsEditingJobEntry()) return AskAndEndEditing();
    if (SaveJobBeforeExit() && SaveSessionBeforeExit()) CloseMainDialog();
}

void RunHotFolders() {
    const std::optional<HotFolderDialog> dialog = GetHotFolderDialog();
    RunHotFolderWindow({}, dialog ? &*dialog : nullptr);
}

void OpenHotFolderWindow() {
    // The others come back whatever happens: without windows nobody could end the program.
    struct Hidden {
        Hidden() {
            for (const HWND window : CollectOwnWindows()) {
                if (IsWindowVisible(window)) windows.push_back(window);
            }
            for (const HWND window : windows) ShowWindow(window, SW_HIDE);
        }
        ~Hidden() { ShowOwnWindowsAgain(windows); }
        Hidden(const Hidden&) = delete;
        Hidden& operator=(const Hidden&) = delete;
        std::vector<HWND> windows;
    };
    const Hidden hidden;
    RunHotFolders();
}

void RotatePreview() {
    SaveFrameSnapshot();
    const OrientationChoice before = GetPreviewOrientation();
    // Under one mirror a turn of the picture looks like one the other way.
    const bool isMirrored = before.mirrorH != before.mirrorV;
    const int turns = IsKeyDown(VK_SHIFT) != isMirrored ? 3 : 1;
    for (int i = 0; i < turns; ++i) AdvancePreviewRotation();
    TurnFrames(gFrameList, before, GetPreviewOrientation());
    ShowTurnedPreview();
}

void MirrorPreviewByClick() {
    SaveFrameSnapshot();
    const OrientationChoice before = GetPreviewOrientation();
    if (IsOnUpperHalf(kMirrorCommand)) {
        TogglePreviewMirrorH();
    } else {
        TogglePreviewMirrorV();
    }
    const OrientationChoice& choice = GetPreviewOrientation();
    if (choice.mirrorH && choice.mirrorV) {
        SetPreviewOrientation({false, false, (choice.rotation + 2) % 4});
    }
    TurnFrames(gFrameList, before, GetPreviewOrientation());
    ShowTurnedPreview();
}

void UseExtremePointsIcon() {
    if (IsOnRightHalf(kExtremePointsCommand)) return ChooseFrameOrder();
    if (IsKeyDown(VK_SHIFT)) PlaceExtremePoint(IsOnUpperHalf(kExtremePointsCommand));
}

std::string GetIntroductionKey() { return IsBasicMode() ? "MovieBasicDialog" : "MovieMain"; }

void ShowIntroduction() {
    const HelpTopic topic{HelpKind::kMovie, GetIntroductionKey()};
    ShowHelpMenu({&topic, 1}, GetCursorPos(), GetActiveWindow());
}

void ShowQuickHelp() {
    constexpr int kQuickStart = 62674;
    const HelpTopic topic{HelpKind::kDocument, "GuideGuide", kQuickStart};
    ShowHelpMenu({&topic, 1}, GetCursorPos(), GetActiveWindow());
}

void StartAfresh() {
    SaveFrameSnapshot();
    FrameSettings frame;
    LoadDefaultFrameSettings(frame);
    NameAfterPicture(frame, gFrameSource);
    gFrameList = {frame};
    ClearFixedPipettes();
    OpenFixedPipetteDialog();
    DeleteAllPreviewFiles();
    TheSessionView().FrameListChanged();
    ReadPreviewFromFile();
}

void DeleteFrame() {
    if (ShowWholeFor(CurrentFrame())) return;
    if (gFrameList.size() > 1) {
        DeleteCurrentFrame();
    } else if (!IsPreviewZoomed() && Confirm(kDeleteAllQuestion)) {
        StartAfresh();
    }
}

void OptimiseContrast() {
    if (IsUnprocessed(CurrentFrame())) return;
    RunContrastOptimisationDialog(GetMainWindow());
}

void CorrectRedEyes() {
    const FrameSettings& frame = CurrentFrame();
    if (frame.redEyeName[0] == 0 && !gGeneralSettings.dontWarnNoRedEye) {
        constexpr int kMarkEyes = 181;
        bool isUnderstood = false;
        RunWarningDialog(GetMainWindow(), {.messageId = kMarkEyes}, isUnderstood);
        WritableGeneralSettings().dontWarnNoRedEye = isUnderstood;
    }
    RunRedEyeDialog(GetMainWindow());
}

void ClonePixels() { RunPixelCloningDialog(GetMainWindow()); }

void GuardClonedPixels() {
    constexpr int kDeletesCloning = 43101;
    static bool isAsking = false;
    FrameSettings& frame = CurrentFrame();
    if (isAsking || gToolDialogOpen || !HasCloning(frame) || IsKeyDown(VK_LBUTTON)) return;
    const auto retouched = FindClonedFrame(frame);
    if (!retouched || IsSamePlace(*retouched, frame.frameRect)) return;
    // Another program may have cropped or turned the picture: then the frame can't go back.
    DoubleRect inside = *retouched;
    ClampFrameRect(inside, gFrameSource.preview.imageWidth, gFrameSource.preview.imageHeight);
    if (!IsSamePlace(*retouched, inside)) return;
    const ScopedValue asking(isAsking, true);
    if (Confirm(kDeletesCloning)) {
        ForgetCloning(frame);
    } else {
        const FrameSettings& before = FrameSnapshot();
        PlaceFrame(frame, *retouched);
        if (IsSamePlace(before.frameRect, *retouched)) {
            frame.frameRect = before.frameRect;
            frame.unrotatedRect = before.unrotatedRect;
            frame.rotationBaseRect = before.rotationBaseRect;
            frame.fineRotation = before.fineRotation;
        }
    }
    ShowChangedFrames();
}

void ShowFrameOnFullScreen() {
    if (ShowChangedPicture()) return;
    GuardClonedPixels();
    const std::optional<std::string> folder = EnsureTempFolder();
    if (!folder) return ShowError(GetImageErrorReason(kReadDiskFull));
    const std::string path = *folder + "/full-screen.tif";
    {
        const BusyTime busy(MainBusy::kOutput);
        std::optional<ProgressScope> progress(std::in_place, kProcessingText);
        const WriteResult written = WriteFrame(CurrentFrame(), OutputType::Tiff, path);
        progress.reset();
        if (written.outcome == WriteResult::kFailed) ShowError(written.problem);
        if (written.outcome != WriteResult::kWritten) return;
    }
    ShowFullScreen(GetMainWindow(), {path, {}},
                   {.size = static_cast<FullScreenSize>(
                        std::clamp(gGeneralSettings.specialFSPreviewType, 1, 3))});
    unlink(path.c_str());
}

void SwitchDustMode() {
    if (CurrentFrame().hdrInfrared) return;
    SaveFrameSnapshot();
    CurrentFrame().dustMode = NextDustRemovalMode(CurrentFrame(), gCurrentImage.hasInfrared);
    TheSessionView().FrameChanged();
    // Silver keeps infrared light back as dust does.
    if (CurrentFrame().dustMode == kAutomaticInfraredDust) ShowInfraredNegativeWarning();
}

void CorrectDust() { RunDustScratchDialog(GetMainWindow()); }

void MakeCalibration() {
    RunIt8CalibrationDialog(GetMainWindow());
    TheSessionView().FrameChanged();
}

}  // namespace qm
