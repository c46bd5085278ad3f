// What the mouse does with frames on the preview: each function follows a drag from the pressed
// button to its release and leaves the frame list, the preview and its overlay up to date. The
// main window's mouse handling chooses which one runs.
#pragma once

#include <string_view>

#include "engine/frames/frame_hits.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_settings.h"

namespace qm {

// A dragged frame: its settings record.
inline constexpr std::string_view kFrameFormat = "application/x-qm-scanparameters";

// What lies under a point of the shown preview.
FrameHit FindFrameAt(POINT shown);

// `pressed` is where the button went down on the preview: the mouse may have moved on since.

void DrawNewFrame(POINT pressed);
// Makes a frame of the list the current one.
void SelectFrame(const FrameSettings& frame);
// The same, and moves it when the mouse moves on.
void SelectFrameAtCursor(const FrameSettings& frame, POINT pressed);
// By drag and drop, so that frames can also go to other windows. With `allowCopy` Ctrl drops a
// copy.
void DragCurrentFrame(POINT pressed, bool allowCopy = true);
void ResizeFrameWithMouse(POINT pressed);
void RotateFrameWithMouse(POINT pressed);
void DuplicateFrameAtCursor(POINT pressed);
// Not the last one.
void DeleteCurrentFrame();

// Call when frames have changed their places, or others are in the list: computes the preview and
// tells all windows.
void ShowChangedFrames();

// Frames can be dropped on the preview. For the main window, once its controls exist.
void AcceptFrameDrops();

}  // namespace qm
