// Everything that is drawn above the preview picture: outlines of frames, the selection mask, the
// centre mark, markers of pipettes and grey-balance points, the calibration target. It goes into
// the transparent overlay of the preview item, always as a whole, so `DrawFrameOverlay` may be
// called whenever something changed, any number of times.
#pragma once

#include <functional>
#include <span>

#include "engine/frames/frame_settings.h"
#include "platform/gdi.h"

namespace qm {

void DrawFrameOverlay();
// Begins afresh, as for a new session.
void ResetFrameOverlay();
// Lets the outline of the selection mask move on by one step. The main window calls it every 100
// ms.
void AdvanceFrameAnimation();

// What a tool adds while it is at work: rubber bands, handles, a calibration target.
struct OverlayTool {
    std::function<void(HDC)> draw;  // on top of everything else
    bool hidesFrames = false;       // their outlines and masks, not the markers
    bool dimsCurrentFrame = false;  // it looks like the others
};
// Draws the overlay; an empty one ends this.
void SetOverlayTool(OverlayTool tool = {});
// Another picture stands in place of the preview: only what tools draw belongs on it.
void SetPreviewReplaced(bool isReplaced);
bool IsPreviewReplaced();

// The position of each frame in the list, for two seconds.
void DrawFrameNumbers();
// The same for as long as this lives.
class ShownFrameNumbers {
 public:
    ShownFrameNumbers();
    ~ShownFrameNumbers();
    ShownFrameNumbers(const ShownFrameNumbers&) = delete;
    ShownFrameNumbers& operator=(const ShownFrameNumbers&) = delete;
};

// One frame as the overlay shows it, for other pictures of the preview. The current frame has the
// colour of the preferences and marks to turn it, others a thin line.
void DrawFrameOutline(HDC dc, const FrameSettings& frame, bool isCurrent);

// A line that can be seen on every picture.
void DrawRubberLine(HDC dc, std::span<const POINT> points);
void DrawRubberRect(HDC dc, const RECT& rect);

// The point of the preview where the button is let go, as a rectangle of one pixel.
RECT TrackClickPoint(POINT pressed);

}  // namespace qm
