// How a frame's image stands, as its settings say.
#pragma once

#include "engine/image/orientation.h"

namespace qm {

struct FrameSettings;

Orientation GetFrameOrientation(const FrameSettings& frame);
OrientationChoice GetFrameOrientationChoice(const FrameSettings& frame);
void SetFrameOrientation(FrameSettings& frame, const OrientationChoice& choice);

}  // namespace qm
