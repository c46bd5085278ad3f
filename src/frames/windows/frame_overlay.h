// Everything that is drawn above the preview picture: outlines of frames, the selection mask, the
// centre mark, markers of pipettes and grey-balance points, the calibration target. It goes into
// the transparent overlay of the preview item, always as a whole, so `DrawFrameOverlay` may be
// called whenever something changed, any number of times.
#pragma once

#include <functional>
#include <optional>

#include "frames/frame_settings.h"
#include "platform/gdi.h"

namespace qm {

void DrawFrameOverlay();
// Lets the outline of the selection mask move on by one step. The main window calls it every 100
// ms.
void AdvanceFrameAnimation();

// Shows another state of the current frame while a person drags it, and something on top of the
// frames. Null and none end this.
struct OverlayDrag {
    const FrameSettings* frame = nullptr;
    bool hidesCurrentFrame = false;  // while a marker is dragged
    std::function<void(HDC)> draw;   // rubber bands and the like
};
void SetOverlayDrag(OverlayDrag drag);

// The position of each frame in the list, for two seconds.
void DrawFrameNumbers();

// One frame as the overlay shows it, for other pictures of the preview. The current frame has the
// colour of the preferences and marks to turn it, others a thin line.
void DrawFrameOutline(HDC dc, const FrameSettings& frame, bool isCurrent);

// The point or line that a person marks on the preview while the button is down, as a rectangle of
// at least one pixel. A line keeps to one axis when only that is set.
RECT TrackClickPoint();
RECT DragAxisLine(const RECT& bounds, bool alongX, bool alongY);

}  // namespace qm
