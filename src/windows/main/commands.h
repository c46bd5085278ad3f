// Everything that a button, a menu entry or a key of the main window and the control palette can
// do: one table in commands.cpp leads from the command's number to its function. A tool that isn't
// written yet stands there without a function; its buttons are grey and explain what it will do.
// Whoever writes the tool puts its name into that line, and nothing else changes.
#pragma once

#include "platform/controls.h"
#include "platform/menu.h"
#include "windows/kit/command_ids.h"

namespace qm {

// Carries out a command as if its button had been pressed. False when there is no such command, its
// tool comes later, or the main window is busy (`MainBusyState`). While it is, only the commands
// that close windows are heard; they stop what is running.
bool RunCommand(int id);

bool IsCommandAvailable(int id);
// Greys the buttons of a dialog or page whose tools come later.
void GreyUnavailableCommands(HWND dialog);
// A dialog with such buttons calls it for WM_NOTIFY, after `SupplyTooltipText`: the tips of grey
// buttons say that the tool comes later.
void ExplainUnavailableCommand(NMHDR* request);

// The keys of the main window, the palette and all dialogs (`SetMainAccelerators`).
HACCEL CreateMainAccelerators();

}  // namespace qm
