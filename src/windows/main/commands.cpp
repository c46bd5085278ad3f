#include "windows/main/commands.h"

#include <algorithm>
#include <vector>

#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/alert_dialogs.h"
#include "windows/kit/main_window.h"
#include "windows/lighttable/light_table.h"
#include "windows/main/about_dialog.h"
#include "windows/main/flow_guide.h"
#include "windows/main/frame_menus.h"
#include "windows/main/main_commands.h"
#include "windows/main/main_dialog.h"
#include "windows/main/palette_general_page.h"
#include "windows/main/palette_tools.h"
#include "windows/main/preview_area.h"
#include "windows/main/printer_wizard.h"
#include "windows/main/zoom_menu.h"

namespace qm {
namespace {

struct Command {
    int id;
    void (*run)();
    bool closes = false;
};

// No button leads there.
constexpr int kHotFoldersCommand = 1230, kPrinterWizardCommand = 1348;

constexpr Command kCommands[] = {
    // Both windows
    {kOpenImageCommand, OpenImage},
    {kProcessCommand, ProcessFrames},
    {kQuitCommand, QuitMainWindow, true},
    {kCloseCommand, QuitMainWindow, true},
    {kQuitProgramCommand, QuitMainWindow, true},
    {kReadPreviewCommand, ReadNewImage},
    {kMaximisePreviewCommand, MaximisePreviewArea},
    {kShortcutNoticeCommand, ShowShortcutChangeNotice},
    {kPositiveCommand, [] { SetNegativeMode(false); }},

    {kAdjustToChangeCommand, AdjustFrameToChange},
    {kUndoCommand, UndoFrameChange},
    {kSelectAllCommand, SelectWholeImage},

    // Palette, from left to right
    {kFrameZoomCommand, ToggleFrameZoom},
    {kAutoAdjustCommand, AdjustFrameAutomatically},
    {kHistogramCommand, OpenHistogram},
    {kGradationCommand, OpenGradation},
    {kGlobalColorsCommand, OpenGlobalColors},
    {kSelectiveColorsCommand, CorrectSelectively},
    {kPipettesCommand, TogglePipettes},
    {kExpertSettingsCommand, OpenExpertSettings},
    {kOptionsCommand, OpenOptions},
    {kSoftProofCommand, OpenSoftProof},

    // Main window, from top to bottom
    {kAboutCommand, [] { ShowAboutDialog(GetActiveWindow(), true); }},
    {kQuickHelpCommand, ShowQuickHelp},
    {kRotateCommand, RotatePreview},
    {kMirrorCommand, MirrorPreviewByClick},
    {kAssistantCommand, ToggleFlowGuide},
    {kAssistantKeyCommand, ToggleFlowGuide},
    {kJobsCommand, OpenJobManager},
    {kHotFoldersCommand, OpenHotFolderWindow},
    {kCalibrationCommand, MakeCalibration},
    {kPrinterWizardCommand, OpenPrinterWizard},
    {kDustModeCommand, SwitchDustMode},
    {kDustValuesCommand, CorrectDust},
    {kDeleteFrameCommand, DeleteFrame},
    {kFindFramesCommand, ChooseFramesToFind},
    {kFindFramesOfJobCommand, FindFramesOfJob},
    {kFindAndAdjustFramesOfJobCommand, FindAndAdjustFramesOfJob},
    {kExtremePointsCommand, UseExtremePointsIcon},
    {kPrintCommand, PrintFrame},
    {kRedEyesCommand, CorrectRedEyes},
    {kCloningCommand, ClonePixels},
    {kContrastCommand, OptimiseContrast},
    {kIntroductionCommand, ShowIntroduction},
    {kFullScreenCommand, ShowFrameOnFullScreen},
    {kLightTableCommand, ToggleLightTable},
    {kZoomMenuCommand, ChooseZoom},
};

// They are about pictures and frames of the person's own. While an entry of a job is edited, the
// main window shows another one, which has this frame alone.
constexpr int kNotForJobs[] = {kLightTableCommand,  kHotFoldersCommand,    kDeleteFrameCommand,
                               kPrintCommand,       kCloningCommand,       kAssistantCommand,
                               kCalibrationCommand, kPrinterWizardCommand, kAssistantKeyCommand};

constexpr int kFrameTools[] = {kFrameZoomCommand, kAutoAdjustCommand,   kHistogramCommand,
                               kGradationCommand, kGlobalColorsCommand, kSelectiveColorsCommand};

const Command* FindCommand(int id) {
    const auto found = std::ranges::find(kCommands, id, &Command::id);
    return found == std::end(kCommands) ? nullptr : found;
}

}  // namespace

bool RunCommand(int id) {
    const Command* const command = FindCommand(id);
    // A double click on "Quit" asks its questions once.
    if (!command || IsMainDialogEnding()) return false;
    if (MainBusyState() != MainBusy::kIdle) {
        if (command->closes) StopReadingPreview();
        return false;
    }
    if (!IsCommandForPresentWork(id)) return false;
    command->run();
    // Whoever takes up one of these has drawn the frame.
    if (std::ranges::find(kFrameTools, id) != std::end(kFrameTools)) ResumeFlowGuide();
    return true;
}

bool IsCommandForPresentWork(int id) {
    return !IsEditingJobEntry() || std::ranges::find(kNotForJobs, id) == std::end(kNotForJobs);
}

HACCEL CreateMainAccelerators() {
    constexpr uint8_t kControl = FVIRTKEY | FCONTROL;
    std::vector<ACCEL> keys{
        {kControl, 'Z', kUndoCommand},      {kControl, 'A', kSelectAllCommand},
        {kControl, 'W', kCloseCommand},     {kControl, 'Q', kQuitProgramCommand},
        {kControl, 'O', kOpenImageCommand}, {kControl, 'J', kJobsCommand},
    };
    constexpr uint8_t kAlt = FVIRTKEY | FALT;
    keys.push_back({kAlt, VK_OEM_COMMA, kAssistantKeyCommand});
    // On many keyboards "+" takes Shift.
    for (const uint16_t plus : {VK_ADD, VK_OEM_PLUS}) {
        keys.push_back({kAlt, plus, kRaiseValueCommand});
        keys.push_back({kAlt | FSHIFT, plus, kRaiseValueCommand});
    }
    for (const uint16_t minus : {VK_SUBTRACT, VK_OEM_MINUS}) {
        keys.push_back({kAlt, minus, kLowerValueCommand});
    }
    for (uint16_t digit = 0; digit < 10; ++digit) {
        const auto command = static_cast<uint16_t>(kFirstDigitCommand + digit);
        keys.push_back({FVIRTKEY | FALT, static_cast<uint16_t>('0' + digit), command});
    }
    // The tools of the palette in their order.
    uint16_t key = 0;
    for (const uint16_t tool : {kFrameZoomCommand, kAutoAdjustCommand, kHistogramCommand,
                                kGradationCommand, kGlobalColorsCommand, kSelectiveColorsCommand,
                                kPipettesCommand, kExpertSettingsCommand}) {
        ++key;
        keys.push_back({kControl | FALT, static_cast<uint16_t>('0' + key), tool});
        keys.push_back({kControl | FALT, static_cast<uint16_t>(VK_NUMPAD0 + key), tool});
    }
    return CreateAcceleratorTable(keys);
}

}  // namespace qm
