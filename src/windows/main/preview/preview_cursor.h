// The cursor over the preview and what it announces. `HandleMainDialogSetCursor` finds out what a
// left click at this place will do; the handling of clicks (preview_clicks.h) only acts on that.
#pragma once

#include <functional>

#include "engine/frames/frame_hits.h"
#include "platform/window.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {

// The cursors of the pipettes, which also say which of them is in use.
inline constexpr int kShadowCursor = 121, kHighlightCursor = 122, kNeutralCursor = 264;

// Also ends the tool before. `cursor` is that of a pipette.
void SetActivePreviewTool(PreviewTool tool, int cursor = 0);
// The one that was given last.
int ActivePipetteCursor();
// The help text of all controls while a tool waits for its click, as the tables of the main window
// and the palette number it; 0 for none.
int FindPickHelp();
// Ends the tool and answers what was given to `ArmPreviewPick`.
std::function<void(const DoubleRect&)> TakePreviewPick();

// What the next left click will do.
enum class PreviewHoverState {
    kNothing = 0,
    kNewFrame = 1,
    kMoveFrame = 2,
    kSelectFrame = 3,
    kResizeFrame = 4,
    kRotateFrame = 6,
    kShadowPipette = 301,
    kHighlightPipette = 302,
    kNeutralPipette = 303,
    kFilmStripStart = 1001,
    kFilmStripEnd = 1002,
    kZoomIn = 2001,
    kZoomOut = 2002,
    kLeaveZoom = 2003,
};
PreviewHoverState HoverState();
// For a press at this point of the preview, which the mouse may have left since.
void UpdateHoverState(POINT pressed);

// For the main window. True when a cursor was set.
bool HandleMainDialogSetCursor(HWND mainWindow);

}  // namespace qm
