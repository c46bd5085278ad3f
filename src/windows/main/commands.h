// Everything that a button, a menu entry or a key of the main window and the control palette can
// do: one table in commands.cpp leads from the command's number to its function.
#pragma once

#include "platform/controls.h"
#include "platform/menu.h"
#include "windows/kit/command_ids.h"

namespace qm {

// Carries out a command as if its button had been pressed. False when there is no such command, or
// the main window is busy (`MainBusyState`). While it is, only the commands that close windows are
// heard; they stop what is running.
bool RunCommand(int id);

// While an entry of a job is edited, some are refused.
bool IsCommandForPresentWork(int id);

// The keys of the main window, the palette and all dialogs (`SetMainAccelerators`).
HACCEL CreateMainAccelerators();

}  // namespace qm
