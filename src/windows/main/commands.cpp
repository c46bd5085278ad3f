#include "windows/main/commands.h"

#include <algorithm>
#include <vector>

#include "engine/frames/frame_list.h"
#include "engine/frames/retouching.h"
#include "engine/preview/preview.h"
#include "engine/retouch/dust/dust_sets.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/lighttable/light_table.h"
#include "windows/main/companion/printer_wizard.h"
#include "windows/main/dialogs/about_dialog.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_commands.h"
#include "windows/main/main_dialog.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/palette/frame_menus.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/palette/palette_tools.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/preview/zoom_menu.h"
#include "windows/main/tool_column.h"

namespace qm {
namespace {

bool CanRetouch() { return HasPreview() && CanBeRetouched(CurrentFrame()); }
bool CanRetouchColors() { return CanRetouch() && CurrentFrame().imageKind == kColorImageKind; }
bool CanSetDustValues() { return HasPreview() && HasDustValues(CurrentFrame()); }

constexpr Command kCommands[] = {
    // Both windows
    {kOpenImageCommand, OpenImage},
    {kProcessCommand, ProcessFrames},
    {kQuitCommand, QuitMainWindow, kClosesWindows},
    {kCloseCommand, QuitMainWindow, kClosesWindows},
    {kQuitProgramCommand, QuitMainWindow, kClosesWindows},
    {kReadPreviewCommand, ReadNewImage},
    {kMaximisePreviewCommand, MaximisePreviewArea},
    {kPositiveCommand, [] { SetNegativeMode(false); }},

    {kAdjustToChangeCommand, AdjustFrameToChange},
    {kUndoCommand, UndoFrameChange},
    {kSelectAllCommand, SelectWholeImage},

    // Palette, from left to right
    {kFrameZoomCommand, ToggleFrameZoom, kTakesFrame, HasPreview},
    {kAutoAdjustCommand, AdjustFrameAutomatically, kTakesFrame},
    {kHistogramCommand, OpenHistogram, kTakesFrame, HasPreview},
    {kGradationCommand, OpenGradation, kTakesFrame},
    {kGlobalColorsCommand, OpenGlobalColors, kTakesFrame},
    {kSelectiveColorsCommand, CorrectSelectively, kTakesFrame, HasPreview},
    {kPipettesCommand, TogglePipettes},
    {kExpertSettingsCommand, OpenExpertSettings},
    {kOptionsCommand, OpenOptions},
    {kSoftProofCommand, OpenSoftProof},

    // Main window, from top to bottom
    {kAboutCommand, [] { ShowAboutDialog(GetActiveWindow(), true); }, kIsTool | kIsBasicTool},
    {kQuickHelpCommand, ShowQuickHelp, kIsTool | kIsBasicTool},
    {kRotateCommand, RotatePreview, kIsTool | kIsBasicTool},
    {kMirrorCommand, MirrorPreviewByClick, kIsTool | kIsBasicTool},
    {kAssistantCommand, ToggleFlowGuide, kIsTool | kNotForJobs},
    {kAssistantKeyCommand, ToggleFlowGuide, kNotForJobs},
    {kJobsCommand, OpenJobManager, kIsTool},
    {kHotFoldersCommand, OpenHotFolderWindow, kNotForJobs},
    {kCalibrationCommand, MakeCalibration, kIsTool | kNotForJobs, HasPreview, CalibrationPicture},
    {kPrinterWizardCommand, OpenPrinterWizard, kNotForJobs},
    {kDustModeCommand, SwitchDustMode, kIsTool, nullptr, DustModePicture},
    {kDustValuesCommand, CorrectDust, kIsTool, CanSetDustValues, DustValuesPicture},
    {kDeleteFrameCommand, DeleteFrame, kIsTool | kNotForJobs},
    {kFindFramesCommand, ChooseFramesToFind, kIsTool},
    {kFindFramesOfJobCommand, FindFramesOfJob},
    {kFindAndAdjustFramesOfJobCommand, FindAndAdjustFramesOfJob},
    {kExtremePointsCommand, UseExtremePointsIcon, kIsTool},
    {kPrintCommand, PrintFrame, kIsTool | kNotForJobs},
    {kRedEyesCommand, CorrectRedEyes, kIsTool, CanRetouchColors, RedEyePicture},
    {kCloningCommand, ClonePixels, kIsTool | kNotForJobs, CanRetouch},
    {kContrastCommand, OptimiseContrast, kIsTool, HasPreview, ContrastPicture},
    {kIntroductionCommand, ShowIntroduction, kIsTool | kIsBasicTool},
    {kFullScreenCommand, ShowFrameOnFullScreen, kIsTool | kIsBasicTool, HasPreview},
    {kLightTableCommand, ToggleLightTable, kIsTool | kIsBasicTool | kNotForJobs},
    {kZoomMenuCommand, ChooseZoom},
};

const Command* FindCommand(int id) {
    const auto found = std::ranges::find(kCommands, id, &Command::id);
    return found == std::end(kCommands) ? nullptr : found;
}

}  // namespace

std::span<const Command> GetCommands() { return kCommands; }

bool RunCommand(int id) {
    const Command* const command = FindCommand(id);
    // A double click on "Quit" asks its questions once.
    if (!command || IsMainDialogEnding()) return false;
    if (MainBusyState() != MainBusy::kIdle) {
        if (command->traits & kClosesWindows) StopReadingPreview();
        return false;
    }
    if (!IsCommandForPresentWork(id)) return false;
    FlushPendingFieldCorrection();
    if (command->isPossible && !command->isPossible()) {
        MessageBeep();
        return true;
    }
    command->run();
    if (command->traits & kTakesFrame) ResumeFlowGuide();
    return true;
}

bool IsCommandForPresentWork(int id) {
    const Command* const command = FindCommand(id);
    return !IsEditingJobEntry() || !command || !(command->traits & kNotForJobs);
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
        keys.push_back({kAlt | FREPEAT, plus, kRaiseValueCommand});
        keys.push_back({kAlt | FREPEAT | FSHIFT, plus, kRaiseValueCommand});
    }
    for (const uint16_t minus : {VK_SUBTRACT, VK_OEM_MINUS}) {
        keys.push_back({kAlt | FREPEAT, minus, kLowerValueCommand});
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
