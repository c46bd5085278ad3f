// What becomes of a frame while a person drags it, one of its edges or a rotation mark on the
// preview, or draws a new one. Each function makes the frame from the one at the start of the drag
// and the point where the mouse is now, so the way of the mouse leaves no rounding errors behind.
// Points are pixels of the shown preview. Frames always stay inside the image.
#pragma once

#include <optional>

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

// Gives the frame an area, turned anticlockwise on the image about its centre.
void PlaceFrame(FrameSettings& frame, const DoubleRect& unrotated, double angle = 0);

// The frame moved by as much as the mouse has moved.
FrameSettings MoveFrame(const FrameSettings& start, const PreviewGeometry& preview, POINT from,
                        POINT to);

// Which numbers stay when a frame is resized.
struct FrameSizeLocks {
    bool outputWidth = false;  // the scales follow instead
    bool outputHeight = false;
    bool equalScales = false;
};
// Scales in percent that the source allows.
struct ScaleRange {
    float lowest = 1;
    float highest = 1e6F;
};
// For the current image and the frame's resolution.
ScaleRange AllowedFrameScales(const FrameSettings& frame);
// The dragged edges follow the point, but stay 10 pixels away from the opposite ones, which don't
// move. `handle` is the one that the screen shows.
FrameSettings ResizeFrame(const FrameSettings& start, const PreviewGeometry& preview,
                          FrameHandle handle, POINT to, const FrameSizeLocks& locks = {},
                          const ScaleRange& scales = {});

// Turned by the angle between the two points seen from its centre; with `snap` to a multiple of 45
// degrees. Nothing where the turned frame would leave the image.
std::optional<FrameSettings> TurnFrame(const FrameSettings& start, const PreviewGeometry& preview,
                                       POINT from, POINT to, bool snap);
// Brings the angle into an eighth of a turn once the drag is over.
void FinishTurn(FrameSettings& frame);

// The area between two corners; nothing when it is too small for a frame.
std::optional<DoubleRect> DrawFrameArea(const PreviewGeometry& preview, POINT from, POINT to);

// A copy with its top left corner, as the screen shows it, at the point. It is moved into the shown
// part of the image, and made smaller only when it doesn't fit there.
FrameSettings CopyFrameTo(const FrameSettings& frame, const PreviewGeometry& preview, POINT to);

// The largest frame of this shape that fits into the bounds when it is turned anticlockwise, with
// one of its corners where it was. For frames of given sizes; all on the unturned preview.
RECT FitRotatedFrameIntoBounds(const RECT& frame, double angle, const RECT& bounds);

}  // namespace qm
