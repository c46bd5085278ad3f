/*
 * Maps command ids to functions in one table, from which running, greying and explaining a command
 * are all answered. `RunCommand` looks an id up and calls its function while the main window is
 * idle. An entry with a null function is known but unavailable, which greys its control and
 * rewords its tooltip. The accelerators lead to the same ids.
 */
#include "host/windows/commands.h"

#include <algorithm>
#include <vector>

#include "host/windows/main_commands.h"
#include "host/windows/main_dialog.h"
#include "host/windows/palette_tools.h"
#include "host/windows/preview_area.h"
#include "host/windows/zoom_menu.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "ui/windows/main_window.h"

namespace qm {
namespace {

constexpr int kComesLater = 60364;  // text

struct Command {
    int id;
    void (*run)();
    // Such a command, given while the main window is busy, stops the reading of the preview.
    bool closes = false;
};
// Entries without a function stay in the table, since an id that isn't found is neither greyed nor
// explained.
constexpr auto kLater = nullptr;  // the tool isn't written yet

constexpr Command kCommands[] = {
    // Both windows
    {kOpenImageCommand, OpenImage},
    {kProcessCommand, ProcessFrames},
    {kQuitCommand, QuitMainWindow, true},
    {kCloseCommand, QuitMainWindow, true},
    {kQuitProgramCommand, QuitMainWindow, true},
    {kReadPreviewCommand, ReadNewImage},
    {kMaximisePreviewCommand, MaximisePreviewArea},

    {kUndoCommand, UndoFrameChange},
    {kSelectAllCommand, SelectWholeImage},

    // Palette, from left to right
    {1060, ToggleFrameZoom},
    {1065, AdjustFrameAutomatically},
    {1064, kLater},  // histogram
    {1063, kLater},  // gradation
    {1061, kLater},  // global colours
    {1062, kLater},  // selective colours
    {1066, TogglePipettes},
    {1058, kLater},  // expert settings
    {1019, OpenOptions},
    {1446, kLater},  // soft proof

    // Main window, from top to bottom
    {1200, kLater},  // about the program
    {1201, kLater},  // quick help
    {1221, RotatePreview},
    {1207, MirrorPreviewByClick},
    {1217, kLater},   // work-flow assistant
    {40019, kLater},  // jobs
    {1213, kLater},   // calibration
    {kDeleteFrameCommand, DeleteFrame},
    {1408, kLater},  // find frames
    {1224, PlaceExtremePointByClick},
    {1228, kLater},  // print
    {1367, kLater},  // red eyes
    {1368, kLater},  // pixel cloning
    {1235, OptimiseContrast},
    {1232, kLater},  // introduction movie
    {1233, kLater},  // full screen
    {1220, kLater},  // light table
    {1447, ChooseZoom},
};

const Command* FindCommand(int id) {
    // The first match wins, so a second entry with the same id would never run.
    const auto found = std::ranges::find(kCommands, id, &Command::id);
    return found == std::end(kCommands) ? nullptr : found;
}

}  // namespace

// False means that nothing was run: the id is unknown, has no function yet, or the main window is
// busy. A closing command that meets a busy window doesn't close it in this call.
bool RunCommand(int id) {
    const Command* const command = FindCommand(id);
    if (!command || !command->run) return false;
    if (MainBusyState() != MainBusy::kIdle) {
        if (command->closes) StopReadingPreview();
        return false;
    }
    command->run();
    return true;
}

// Doesn't look at the busy state, so `RunCommand` can still refuse a command that is available
// here.
bool IsCommandAvailable(int id) {
    const Command* const command = FindCommand(id);
    return command && command->run;
}

// Goes through the whole table for whichever dialog is given, and disables without ever enabling
// again.
void GreyUnavailableCommands(HWND dialog) {
    for (const Command& command : kCommands) {
        if (!command.run) EnableWindow(GetDlgItem(dialog, command.id), false);
    }
}

// Needs the usual tooltip text to be filled in already, because that text is put in place of the
// "%s" in the message; an empty one is left alone.
void ExplainUnavailableCommand(NMHDR* request) {
    if (request->code != TTN_NEEDTEXT) return;
    auto* const tip = reinterpret_cast<NMTTDISPINFO*>(request);
    // A tooltip request carries either the control's window handle or its id in `idFrom`;
    // `IsWindow` tells which.
    const HWND control = HWND::FromParam(request->idFrom);
    const Command* const command =
        FindCommand(IsWindow(control) ? GetDlgCtrlID(control) : static_cast<int>(request->idFrom));
    if (!command || command->run || tip->text.empty()) return;
    std::string text = LoadString(kComesLater);
    if (const size_t place = text.find("%s"); place != text.npos) {
        tip->text = text.replace(place, 2, tip->text);
    }
}

HACCEL CreateMainAccelerators() {
    // With FVIRTKEY the keys are virtual-key codes, which for letters and digits equal the capital
    // letter or digit character.
    constexpr uint8_t kControl = FVIRTKEY | FCONTROL;
    std::vector<ACCEL> keys{
        {kControl, 'Z', kUndoCommand},      {kControl, 'A', kSelectAllCommand},
        {kControl, 'W', kCloseCommand},     {kControl, 'Q', kQuitProgramCommand},
        {kControl, 'O', kOpenImageCommand}, {kControl, 'J', 40019},
    };
    // The tools of the palette in their order.
    uint16_t key = 0;
    // Position decides the digit: 1060 gets Ctrl+Alt+1, 1065 Ctrl+Alt+2 and 1058 Ctrl+Alt+8, on
    // the main keys and the number pad alike. Inserting a tool shifts the keys of those after it.
    for (const uint16_t tool : {1060, 1065, 1064, 1063, 1061, 1062, 1066, 1058}) {
        ++key;
        keys.push_back({kControl | FALT, static_cast<uint16_t>('0' + key), tool});
        keys.push_back({kControl | FALT, static_cast<uint16_t>(VK_NUMPAD0 + key), tool});
    }
    return CreateAcceleratorTable(keys);
}

}  // namespace qm
