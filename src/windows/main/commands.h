// Everything that a button, a menu entry or a key of the main window and the control palette can
// do: one table in commands.cpp leads from the command's number to its function.
#pragma once

#include <span>

#include "platform/controls.h"
#include "platform/menu.h"
#include "windows/kit/main_window/command_ids.h"

namespace qm {

// No button leads there.
inline constexpr int kHotFoldersCommand = 1230, kPrinterWizardCommand = 1348;

enum CommandTraits : unsigned {
    // It is heard while the main window is busy, and stops what is running.
    kClosesWindows = 1 << 0,
    // It is about pictures and frames of the person's own. While an entry of a job is edited, the
    // main window shows another one, which has this frame alone.
    kNotForJobs = 1 << 1,
    kIsTool = 1 << 2,  // in the column at the left of the preview
    kIsBasicTool = 1 << 3,
    kTakesFrame = 1 << 4,  // whoever takes it up has drawn the frame
};

struct Command {
    int id;
    void (*run)();
    unsigned traits = 0;
    // Whether there is what it works on, such as a preview; else it only beeps.
    bool (*isPossible)() = nullptr;
    // Of a tool whose picture tells the state of the current frame.
    int (*picture)() = nullptr;
};
// Tools stand there from top to bottom.
std::span<const Command> GetCommands();

// Carries out a command as if its button had been pressed. False when there is no such command, or
// the main window is busy (`MainBusyState`). While it is, only the commands that close windows are
// heard; they stop what is running.
bool RunCommand(int id);

// While an entry of a job is edited, some are refused.
bool IsCommandForPresentWork(int id);

// The keys of the main window, the palette and all dialogs (`SetMainAccelerators`).
HACCEL CreateMainAccelerators();

}  // namespace qm
