// What lies under a point of the preview: the current frame, one of its handles or rotation marks,
// or another frame. Cursor and clicks of the preview act on the same answer, so that the cursor
// always announces what a click does.
#pragma once

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

// A frame as the preview shows it.
struct ShownFrame {
    RECT rect;         // before it is turned about its centre
    double angle = 0;  // clockwise on the screen
};
ShownFrame ShowFrame(const PreviewGeometry& preview, const FrameSettings& frame);

enum class FramePlace {
    kOutside,       // of all frames
    kInside,        // of the current frame
    kHandle,        // of the current frame
    kRotationMark,  // of the current frame
    kOtherFrame,    // outside the current frame
    kOtherOutline,  // of another frame, where it crosses the current one
};
struct FrameHit {
    FramePlace place = FramePlace::kOutside;
    FrameHandle handle = kNoHandle;  // as the screen shows it
    FrameSettings* other = nullptr;  // in the list
};
// With `proportionLock` the corner handles are larger.
FrameHit HitTestFrames(FrameList& frames, const PreviewGeometry& preview, POINT shown,
                       bool proportionLock = false);

// The handle of the unturned image that the screen shows as `shown`.
FrameHandle HandleOnImage(FrameHandle shown, Orientation orientation);

}  // namespace qm
