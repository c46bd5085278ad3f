// The column of tools at the left of the preview. What they do stands in the table of commands
// (commands.cpp).
#pragma once

#include "windows/kit/main_window/main_window.h"

namespace qm {

void LayoutToolIcons();
// In the main window's client area.
int GetToolColumnRight();
int GetToolColumnBottom();

// After the current frame has changed.
void RefreshToolIcons();

// The pictures of tools that tell the state of the current frame.
int ContrastPicture();
int RedEyePicture();
int DustModePicture();
int DustValuesPicture();
int CalibrationPicture();  // whether its kind of original has a calibration of this program

// Where the mouse is on a tool with two halves.
bool IsOnUpperHalf(int tool);
bool IsOnRightHalf(int tool);

}  // namespace qm
