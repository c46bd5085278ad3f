#include "engine/frames/frame_orientation.h"

#include "engine/frames/frame_settings.h"

namespace qm {

Orientation GetFrameOrientation(const FrameSettings& frame) {
    return ReduceOrientation(GetFrameOrientationChoice(frame));
}

OrientationChoice GetFrameOrientationChoice(const FrameSettings& frame) {
    return {frame.mirrorH != 0, frame.mirrorV != 0, frame.rotation};
}

void SetFrameOrientation(FrameSettings& frame, const OrientationChoice& choice) {
    frame.mirrorH = choice.mirrorH;
    frame.mirrorV = choice.mirrorV;
    frame.rotation = static_cast<int16_t>(choice.rotation);
}

}  // namespace qm
