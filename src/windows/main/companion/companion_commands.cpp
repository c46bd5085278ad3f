#include "windows/main/companion/companion_commands.h"

#include <atomic>
#include <memory>

#include "engine/source/session_view.h"
#include "platform/message_depth.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/main/commands.h"
#include "windows/main/companion/basic_mode.h"
#include "windows/main/companion/printer_wizard.h"
#include "windows/main/main_busy.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/palette/palette_places.h"

namespace qm {
namespace {

std::atomic<std::shared_ptr<WindowTasks>> gCommands;
std::atomic<bool> gStops = false;

void CarryOut(const CompanionCommand& command) {
    const bool ends = command.code == kCancelRequest && gStops.exchange(false);
    if (!GetBasicWindow() && !IsPrinterWizardOpen()) return;
    // The assistant waits for these answers.
    if (command.code == kCalibrationQuestion) return AnswerCalibrationQuestion();
    if (command.code == kMeasureChartRequest) return MeasureChart(command.chart);
    if (IsInsideOtherMessage()) return;
    if (command.code == kCancelRequest) {
        if (ends) RunCommand(kQuitCommand);
        return;
    }
    // The window shows again what is so.
    if (MainBusyState() != MainBusy::kIdle) return TheSessionView().SettingsChanged();
    switch (command.code) {
        case kProcessRequest:
            RunCommand(kProcessCommand);
            break;
        case kOpenRequest:
            RunCommand(kOpenImageCommand);
            break;
        case kStandardRequest:
            if (IsBasicMode()) LeaveBasicMode();
            break;
        case kWebResolution:
            SetBasicResolution(72);
            break;
        case kPrintResolution:
            SetBasicResolution(150);
            break;
        case kPhotoResolution:
            SetBasicResolution(300);
            break;
        case kFineResolution:
            SetBasicResolution(600);
            break;
        case kInchRequest:
            ChooseBasicUnit(false);
            break;
        case kCentimetreRequest:
            ChooseBasicUnit(true);
            break;
        case kScaleRequest:
            SetBasicScale(command.value);
            break;
        case kAdjustRequest:
            RunCommand(kAutoAdjustCommand);
            break;
        case kRaiseRequest:
            BringWindowToTop(GetBasicWindow());
            break;
        case kPlacePanelRequest:
            PlacePictureSettings();
            break;
        case kReadChartRequest:
            ReadChart();
            break;
        case kCalibrateRequest:
            CalibrateForWizard();
            break;
        case kGuideRequest:
            ShowWizardGuide();
            break;
        case kPositiveOriginal:
        case kPositiveOriginal + 1:
            SetNegativeMode(false);
            break;
        case kNegativeOriginal:
            SetNegativeMode(true);
            break;
        default:
            if (command.code >= kFirstFilter && command.code <= kLastFilter)
                ChooseBasicFilter(command.code);
            break;
    }
}

}  // namespace

CompanionCommands::CompanionCommands(std::shared_ptr<WindowTasks> tasks) {
    gStops = false;
    gCommands.store(std::move(tasks));
}

CompanionCommands::~CompanionCommands() { gCommands.store(nullptr); }

void TakeCompanionCommand(const CompanionCommand* command) {
    if (!command) return;
    // Who reads a preview looks for this; nothing else runs meanwhile.
    if (command->code == kCancelRequest) gStops = true;
    if (const auto commands = gCommands.load())
        commands->Post([copy = *command] { CarryOut(copy); });
}

bool TakeCompanionStop() { return gStops.exchange(false); }

}  // namespace qm
