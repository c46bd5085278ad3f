// A small picture of a frame as it will be delivered: cut out of the preview, upright, mirrored and
// turned. The densitometer shows it.
#pragma once

#include "engine/frames/frame_settings.h"
#include "engine/frames/preview_geometry.h"
#include "engine/image/packed_bitmap.h"

namespace qm {

// As large as fits into the size. Empty without a picture. Parts of the frame outside the shown
// part of the image are grey.
PackedDib MakeFrameThumbnail(const PackedDib& picture, const PreviewGeometry& preview,
                             const FrameSettings& frame, SIZE largest);

}  // namespace qm
