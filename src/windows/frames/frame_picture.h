// The finished image of a frame as a picture for other programs, which get it by drag and drop.
#pragma once

#include "engine/frames/frame_settings.h"
#include "platform/gdi.h"

namespace qm {

// Null for images that such a picture can't hold (16 bits a sample, Lab, inks), and when it can't
// be made or the person stopped it. The caller deletes it.
HBITMAP RenderFramePicture(const FrameSettings& frame);

}  // namespace qm
