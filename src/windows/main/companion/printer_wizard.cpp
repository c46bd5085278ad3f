#include "windows/main/companion/printer_wizard.h"

#include <array>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/text/text_cut.h"
#include "engine/calibration/calibration_run.h"
#include "engine/preview/preview.h"
#include "engine/session/find_frames.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/source/preview_files.h"
#include "windows/frames/frame_mouse.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/commands.h"
#include "windows/main/companion/companion_commands.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/main_busy.h"
#include "windows/main/palette/palette.h"
#include "windows/main/preview/shown_preview.h"

namespace qm {
namespace {

HWND gWizard;

}  // namespace

void OpenPrinterWizard() {
    constexpr int kOnlyReflective = 1025;  // texts
    if (!IsPrinterWizardAvailable()) return;
    if (IsPrinterWizardOpen()) {
        BringWindowToTop(gWizard);
        return;
    }
    if (gOriginalKind.transparent) {
        ShowError(kOnlyReflective);
        return;
    }
    SaveFrameSnapshot();
    CompanionHeader header;
    StoreText(header.title, GetWindowText(GetControlPalette()));
    gWizard = OpenPrinterWizardWindow(header, TakeCompanionCommand, GetMainWindow());
    if (gWizard) AddOwnWindow(gWizard);
}

bool IsPrinterWizardOpen() { return IsWindow(gWizard); }

void ReadChart() {
    LeaveZoomIfZoomed();
    DeletePreviewFiles();
    ReadPreviewFromFile();
    if (HasPreview() && FindPrintedChart()) ShowChangedFrames();
    TellWizardChartRead();
}

void MeasureChart(const CompanionChart& chart) {
    if (chart.columns == 0 || chart.rows == 0 || chart.patches == 0) return;
    std::vector<std::array<float, 3>> colors;
    if (MainBusyState() == MainBusy::kIdle && HasPreview())
        colors = MeasureChartInFrame(chart.columns, chart.rows, chart.patches);
    colors.resize(chart.patches);  // black when it couldn't be measured
    TellWizardColors(colors);
}

void CalibrateForWizard() {
    RunCommand(kCalibrationCommand);
    TellWizardCalibrationEnded();
}

void AnswerCalibrationQuestion() {
    const GeneralSettings& settings = gGeneralSettings;
    const auto& profile = gOriginalKind.transparent ? settings.cmsLastCalibTransperancy
                                                    : settings.cmsLastCalibReflective;
    TellWizardCalibration(settings.cmsInputToInternal == kProfileInput && profile[0] != 0);
}

void ShowWizardGuide() {
    const HelpTopic topic{HelpKind::kMovie, "MoviePrintProfEdit"};
    ShowHelpMenu({&topic, 1}, GetCursorPos(), GetActiveWindow());
}

}  // namespace qm
