// What other windows know of the main window, which owns the program's dialogs: which one it is,
// its keys, and what it does for tools.
#pragma once

#include <functional>
#include <string>

#include "engine/base/geometry/double_rect.h"
#include "engine/image/orientation.h"
#include "engine/session/zoom_steps.h"
#include "engine/source/session_view.h"
#include "platform/menu.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/main_window/command_ids.h"

namespace qm {

// The window with the preview; null when it isn't open.
HWND GetMainWindow();
void SetPreviewWindow(HWND window);

// Its item with the text about what is under the mouse.
inline constexpr int kHelpLineItem = 1214;

// With one small window in place of the control palette (windows/main/companion/basic_mode.h).
bool IsBasicMode();

// The keys of the main window, which work in dialogs too. Without a main window there are those for
// undo, close and "select all".
HACCEL GetMainAccelerators();
void SetMainAccelerators(HACCEL keys);
// Whose command a key gives: mostly that of the window where it is pressed. In the small windows
// beside the preview, which a mere click brings to the front, it is still meant for the tool that
// is open, else for the main window.
HWND FindKeyWindow(const KeyInput& key);
// Gives that window the command of the key. False when there is none.
bool PressMainKey(const KeyInput& key);

// The rest is done by the main window's own files, in windows/main/.

// Windows that show something of the session derive from `SessionView`, override the changes that
// they care about, and add themselves while they are open.
void AddSessionWindow(SessionView* window);
void RemoveSessionWindow(SessionView* window);

enum class SwitchResult {
    kFailed,    // the old picture is still there
    kKept,      // the person has chosen no other one
    kSwitched,  // its preview is being read, or was found
};
// Adds the file to the pictures used last and switches to it. It then stands as the person has
// turned it last, here or on the light table.
SwitchResult OpenPicture(const std::string& path);

// What the mouse on the preview is for.
enum class PreviewTool {
    kFrames = 0,  // none: frames are edited
    kFixedPipette = 8,
    kFocusPoint = 9,  // from here on for one click
    kFilmStripOffset = 12,
    kRawWhiteBalance = 13,
};
PreviewTool ActivePreviewTool();
// For tools that take one click: `picked` gets the area around it, in inches as frames have it.
void ArmPreviewPick(PreviewTool tool, std::function<void(const DoubleRect& area)> picked);

// Shows a picture of a tool's own in place of the preview, pixel by pixel, without frames and
// markers: `paint` draws it into the preview's item, now and whenever that is needed again. An
// empty one brings the preview back.
void ReplacePreview(std::function<void()> paint);

// Where its tools stand, on the screen.
bool GetToolsRect(RECT* rect);
// Gives the main window the size that it had with pictures like this one, else a comfortable one.
void ResizePreviewArea();
// Moves the main window aside, and makes it narrower where it must, so that a tool doesn't lie over
// the preview. `TakeRoomBack` puts it where it was.
void LeaveRoomForTool(HWND tool);
void TakeRoomBack();
// One step, or to a factor.
void ZoomInAtPoint(POINT shown);
void ZoomOutToPercent(double factor = 0);
// With a little of what surrounds it.
void ZoomToCurrentFrame();
// In the preview as it is; in inches, as frames have areas.
void ZoomToImageRect(const DoubleRect& area);
void LeaveZoomIfZoomed();

ZoomRange CurrentZoomRange();

}  // namespace qm
