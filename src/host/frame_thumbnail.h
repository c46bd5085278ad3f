// A small picture of a frame as it will be delivered: cut out of the preview, upright, mirrored and
// turned. The densitometer shows it.
#pragma once

#include "frames/frame_settings.h"
#include "frames/preview_geometry.h"
#include "ui/packed_bitmap.h"

namespace qm {

// As large as fits into the size. Empty without a picture. Parts of the frame outside the shown
// part of the image are grey.
PackedDib MakeFrameThumbnail(const PackedDib& picture, const PreviewGeometry& preview,
                             const FrameSettings& frame, SIZE largest);

}  // namespace qm
