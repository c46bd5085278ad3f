// The control palette: the window beside the preview with the tools of the current frame and three
// pages, for the work on the whole image, for the numbers of the frame and for the densitometer.
// It lives as long as the main window, follows the session by itself, and hands commands that it
// shares with the main window to `RunCommand`.
#pragma once

#include <optional>

#include "engine/sharpen/sharpen_settings.h"
#include "platform/window.h"

namespace qm {

// Once the main window exists. False when it couldn't be made.
bool CreateControlPalette();
void CloseControlPalette();
// In Basic mode another window stands in its place.
void ShowControlPalette(bool isShown);
// While the main window is minimised the palette doesn't follow the mouse.
void PauseControlPalette(bool pause);
HWND GetControlPalette();  // null while there is none

enum class PalettePage { kGeneral, kFrame, kDensitometer };
void SelectPaletteTab(PalettePage page);
// Without them it tells nothing about the picture.
void ShowPalettePages(bool areShown);
// Pixels per inch in the field of the frame's resolution, which the frame keeps; nothing shows that
// again. A number that is being typed there stays.
void ShowOtherResolution(std::optional<int> resolution);
// As if the person had chosen it for the current frame.
void ChooseFrameFilter(SharpenMode mode);
// The densitometer is a page of the palette or a window of its own.
void ToggleDensitometerWindow();
HWND GetDensitometerWindow();  // null while it is a page

// Measures the preview under the mouse; the palette does it ten times a second.
void UpdateDensitometer();
// At a point of the preview, until the mouse is over it again.
void ShowDensitometerAt(POINT shown);

}  // namespace qm
