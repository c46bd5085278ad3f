#include "windows/calibration/calibration_dialog.h"

#include <cstdio>
#include <optional>
#include <vector>

#include "dialogs/it8_calibration.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/filled_text.h"
#include "engine/calibration/calibration_run.h"
#include "engine/color/profile_folders.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/support/web_services.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/calibration/target_grid.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/own_windows.h"

namespace qm {
using namespace dialogs::it8_calibration;
namespace {

enum Text {
    kOnlyPositive = 159,
    kDevelopedPicture = 61413,
    kNoWorkingProfile = 1719,
    kCameraTarget = 1727,
    kAutomatic = 1733,
    kFindingTarget = 289,
    kCheckGrid = 1701,

    kReadingBarcode = 1720,
    kNoBarcode = 1724,
    kIdentified = 1723,
    kDownloading = 1725,
    kDownloaded = 1722,
    kReferenceMissing = 1721,
    kChooseReference = 430,
    kReferenceFiles = 61408,
    kNoReference = 1726,
    kNoReferenceData = 1703,

    kMeasuring = 1706,
    kNotUsable = 1707,
    kSaveAs = 1713,
    kAllProfiles = 1732,
    kCantSave = 61409,
    kPathTooLong = 60330,
    kSuccess = 290,
    kSuccessCaption = 1708,
};

class It8CalibrationDialog : public ToolDialog {
 public:
    explicit It8CalibrationDialog(HWND owner)
        : ToolDialog(owner, kDialog, DialogPlace::kCalibration),
          m_grid(GetTargetQuad(CurrentFrame())),
          m_runsByItself(gGeneralSettings.autoIT8Calib != 0) {}

    bool IsCalibrated() const { return m_isCalibrated; }

 private:
    void InitTool() override {
        SetItemText(m_window, kIsCamera, LoadString(kCameraTarget));
        ShowItemUnlessOffscreen(m_window, kIsCamera, gCurrentImage.isDeep);
        ShowStatus(LoadString(m_runsByItself ? kAutomatic : kCheckGrid));
        SetOverlayTool({[this](HDC dc) { m_grid.Draw(dc); }, true});
        constexpr unsigned kTimeToSeeTheGrid = 250;  // ms
        if (m_runsByItself) SetTimer(m_window, kStepTimer, kTimeToSeeTheGrid);
    }

    void ShowValues() override {
        constexpr int kScannerPicture = 334, kCameraPicture = 539;
        const bool isCamera = m_grid.layout.isCameraTarget;
        SetItemCheck(m_window, kIsCamera, isCamera);
        SetButtonImageIfChanged(m_window, kPicture,
                                LoadBitmap(isCamera ? kCameraPicture : kScannerPicture));
        EnableItem(m_window, kStart, HasPreview());
        EnableItem(m_window, IDOK, m_isCalibrated);
    }

    void ShowStatus(const std::string& text) {
        SetItemTextIfChanged(m_window, kStatus, text);
        UpdateWindow(m_window);
    }

    template <class Work>
    auto WhileBusy(Work work) {
        const ScopedValue busy(m_isBusy, true);
        return work();
    }

    // The automatic way: find the target, then go on as if "Start" had been pressed.
    bool OnToolTimer(uintptr_t id) override {
        if (id != kStepTimer) return false;
        KillTimer(m_window, kStepTimer);
        ShowStatus(LoadString(kFindingTarget));
        if (const auto quad = WhileBusy([] { return FindIt8Target(); })) {
            m_grid.SetQuad(*quad);
            RedrawGrid();
            Calibrate();
        } else {
            ShowStatus(LoadString(kCheckGrid));
        }
        return true;
    }

    bool OnToolCommand(int control, int) override {
        if (m_isBusy) return true;
        switch (control) {
            case kStart:
                Calibrate();
                return true;
            case kIsCamera:
                m_grid.layout.isCameraTarget = IsItemChecked(m_window, kIsCamera);
                ShowValues();
                RedrawGrid();
                return true;
            case kPicture: {  // the grid fills the frame again
                FrameSettings frame = CurrentFrame();
                frame.targetCorners = {};
                m_grid.SetQuad(GetTargetQuad(frame));
                RedrawGrid();
                return true;
            }
            default:
                return false;
        }
    }

    bool OnPreviewMouse(const MouseInput& mouse) override {
        m_pointer = mouse.point;
        const bool isTaken = m_grid.OnMouse(mouse);
        if (isTaken) RedrawGrid();
        UpdatePreviewCursor();
        return isTaken;
    }
    int PreviewCursor() override { return m_grid.Cursor(m_pointer); }

    void RedrawGrid() {
        SetOverlayTool({[this](HDC dc) { m_grid.Draw(dc); }, true});
    }

    static bool Ask(int textId) { return Confirm(textId); }

    void Calibrate() {
        EnableItem(m_window, kStart, false);
        const int problem = WhileBusy([this] { return RunCalibration(); });
        RedrawGrid();
        if (problem != 0) ShowStatus(LoadString(problem));
        if (m_isCalibrated) {
            m_done = true;
            SendCommand(m_window, IDOK);
        } else {
            ShowValues();
        }
    }

    // All steps after the grid is in place. Answers the text that says what is wrong; 0 when the
    // profile is in use, or the person knows.
    int RunCalibration() {
        std::optional<DeviceModel> model;
        std::optional<It8ReferenceData> reference;
        {
            const TargetView view(m_grid.Quad());
            RedrawGrid();
            const std::string path = FindReferenceFile();
            if (path.empty()) return kNoReference;
            reference = ReadIt8ReferenceFile(path, m_grid.layout.isCameraTarget);
            if (!reference || !reference->hasXyz) return kNoReferenceData;
            ShowStatus(LoadString(kMeasuring));
            CalibrationProblem problem;
            model = CalibrateDevice(m_grid.Quad(), *reference, m_grid.layout.isCameraTarget, Ask,
                                    problem);
            if (problem.textId != 0) ShowError(problem.textId);
        }
        RedrawGrid();  // where it lies on the whole picture again
        if (!model) return kNotUsable;
        return SaveProfile(*model, reference->isKodachrome);
    }

    // By the barcode of the target, else by asking.
    std::string FindReferenceFile() {
        ShowStatus(LoadString(kReadingBarcode));
        const std::string name =
            GetReferenceFileName(ReadBarcodeOfTarget(m_grid.Quad(), m_grid.layout.isCameraTarget));
        const std::string root = GetReferenceFolder();
        if (name.empty()) {
            ShowStatus(LoadString(kNoBarcode));
            return AskForReference(root);
        }
        ShowStatus(FillText(LoadString(kIdentified), {SplitPath(name).name}));
        const std::string home = GetReferenceFolder(name);
        // Files that people put into the folder above belong here.
        RenameWithoutReplacing(root + name, home + name);
        if (GetFileStatus(home + name) || DownloadReferenceFile(name, home)) return home + name;
        ShowStatus(FillText(LoadString(kReferenceMissing), {name}));
        const std::string chosen = AskForReference(home);
        if (chosen.empty()) return {};
        const std::string copy = home + ExtractPathFileName(chosen);
        return CopyFile(chosen, copy) == MoveResult::Done ? copy : chosen;
    }

    bool DownloadReferenceFile(const std::string& name, const std::string& folder) {
        if (!HasWebServices()) return false;
        ShowStatus(FillText(LoadString(kDownloading), {name}));
        if (!RequestReferenceFile(name, folder)) return false;
        ShowStatus(FillText(LoadString(kDownloaded), {name}));
        return true;
    }

    std::string AskForReference(const std::string& folder) {
        return ChooseFileToOpen(
            {.owner = m_window,
             .title = LoadString(kChooseReference),
             .folder = folder,
             .filters = {{LoadString(kReferenceFiles), "*.txt *.TXT *.it8 *.IT8"}}});
    }

    int SaveProfile(const DeviceModel& model, bool isKodachrome) {
        FileDialog dialog{.owner = m_window,
                          .title = LoadString(kSaveAs),
                          .folder = GetIcmColorDirectory(),
                          .name = ProposeCalibrationFile(isKodachrome),
                          .filters = {{LoadString(kAllProfiles), "*.icc *.icm"}},
                          .extension = "icc"};
        const std::string path = ChooseFileToSave(dialog);
        if (path.empty()) return kCheckGrid;
        // The settings have room for no more.
        if (path.size() >= sizeof(GeneralSettings::cmsLastCalibReflective)) return kPathTooLong;
        if (!SaveCalibrationProfile(model, path)) return kCantSave;
        UseCalibrationProfile(path, isKodachrome);
        SetTargetQuad(CurrentFrame(), m_grid.Quad());
        m_isCalibrated = true;
        char number[32];
        std::snprintf(number, sizeof number, "%2.1f", model.deltaE);
        MessageBox(m_window, LoadString(kSuccess) + number, LoadString(kSuccessCaption),
                   MB_OK | MB_ICONINFORMATION);
        return 0;
    }

    bool CanClose(bool keepsChanges) override {
        return !m_isBusy && (!keepsChanges || m_isCalibrated);
    }
    void OnToolClosed() override {
        SetOverlayTool();
        if (m_isCalibrated) {  // what comes next is another picture than the target
            if (IsPreviewZoomed()) ZoomPreviewOut();
        } else if (m_viewBefore && !IsPreviewZoomed()) {
            // The search for the target has looked at the whole picture.
            ZoomPreviewTo(*m_viewBefore, ZoomMargin::kNone);
        }
    }
    // The grid changes nothing on the picture.
    void OnPreviewUpdate(bool) override {}

    TargetGrid m_grid;
    POINT m_pointer{};
    const std::optional<DoubleRect> m_viewBefore = gFrameSource.preview.visible;  // when zoomed
    bool m_runsByItself;
    bool m_isBusy = false;  // searching or measuring, which lets messages through
    bool m_isCalibrated = false;
};

// The target needs the room of the palette and its like.
class HiddenWindows {
 public:
    HiddenWindows() {
        for (const HWND window : CollectOwnWindows()) {
            if (window == GetMainWindow() || !IsWindowVisible(window)) continue;
            ShowWindow(window, SW_HIDE);
            m_windows.push_back(window);
        }
    }
    ~HiddenWindows() {
        for (const HWND window : m_windows) ShowWindow(window, SW_SHOWNOACTIVATE);
    }
    HiddenWindows(const HiddenWindows&) = delete;
    HiddenWindows& operator=(const HiddenWindows&) = delete;

 private:
    std::vector<HWND> m_windows;
};

}  // namespace

bool RunIt8CalibrationDialog(HWND owner) {
    if (gGeneralSettings.internalNegative) {
        ShowError(kOnlyPositive);
        return false;
    }
    // Their development goes by the camera's own colours, and asks no input profile.
    if (gCurrentImage.isRawCameraKnown) {
        ShowAlert(kNoteTitle, kDevelopedPicture);
        return false;
    }
    // Without a working space nothing can be matched.
    while (gGeneralSettings.cmsProfileInternal[0] == 0 &&
           ShowAlert(kNoteTitle, kNoWorkingProfile, AlertButtons::YesNo) == kAlertYes)
        SendCommand(GetMainWindow(), kOptionsCommand);
    const HiddenWindows hidden;
    It8CalibrationDialog dialog(owner);
    dialog.RunTool();
    return dialog.IsCalibrated();
}

}  // namespace qm
