// Basic mode: one small window in place of the control palette, for people who want no more than
// open, size, sharpen and process. The companion library shows it; what it asks for is done here
// with the same functions as in Standard mode.
#pragma once

#include <string>

#include "platform/window.h"

namespace qm {

bool IsBasicMode();
// Asks first, since settings that Basic mode doesn't have are changed.
void AskForBasicMode();
void LeaveBasicMode();

// When the main window begins and ends; the mode itself survives that.
void OpenBasicWindow();
void CloseBasicWindow();
HWND GetBasicWindow();    // null in Standard mode
HWND GetFrameControls();  // that window, or the palette

// For the main window: when it gets `WindowTasks::kMessage`, and what the button that ends the
// program does now.
void RunBasicCommands();
void ShowBasicQuitText(const std::string& text);
// Whether the person has asked since the last call to stop what is running.
bool TakeBasicStop();

}  // namespace qm
