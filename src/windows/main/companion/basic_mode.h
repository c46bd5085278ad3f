// Basic mode: one small window in place of the control palette, for people who want no more than
// open, size, sharpen and process. The companion library shows it; what it asks for is done here
// with the same functions as in Standard mode.
#pragma once

#include <string>

#include "platform/window.h"

namespace qm {

// Asks first, since settings that Basic mode doesn't have are changed.
void AskForBasicMode();
void LeaveBasicMode();

// When the main window begins and ends; the mode itself survives that.
void OpenBasicWindow();
void CloseBasicWindow();
HWND GetBasicWindow();    // null in Standard mode
HWND GetFrameControls();  // that window, or the palette

// What the window asks for. A scale is in per cent; filters are chosen by their command.
void SetBasicResolution(int resolution);
void SetBasicScale(double scale);
void ChooseBasicFilter(int command);
void ChooseBasicUnit(bool isCentimetre);

// For the main window: whether it reads a preview, and what the button does now that ends the
// program.
void ShowBasicBusyState(bool isReading, const std::string& quitText);

}  // namespace qm
