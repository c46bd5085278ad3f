// Where an area of the image lies in pixels of the source, and how many pixels come out of it.
#pragma once

#include "engine/base/geometry/double_rect.h"
#include "platform/base/types.h"

namespace qm {

struct FrameSettings;

// What the frame's number of pixels for each unit of the area is made of.
enum class FrameScaling {
    kResolutionAndScale,  // input resolution and the scale in percent
    kDevicePercent,       // resolution step of the device and its percentage
    kDeviceFactor,        // resolution step of the device and the frame's own factors
};

// Sets the frame's pixel origin and output size, inside the limits.
void ComputeFramePixelArea(FrameSettings& frame, const DoubleRect& area, SIZE minimum, SIZE maximum,
                           FrameScaling scaling);

}  // namespace qm
