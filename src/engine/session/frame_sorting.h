// The order of the frames, which is that of the files written from them.
#pragma once

#include "engine/frames/frame_list.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

enum class FrameOrder {
    kRowsFromLeft,       // left to right, the upper row first
    kColumnsFromTop,     // top to bottom, the left column first
    kRowsFromRight,      // right to left, the upper row first
    kColumnsFromBottom,  // bottom to top, the left column first
    kLargestFirst,
    kInverse,
};
// As the frames lie on the shown preview.
void SortFrames(FrameList& frames, FrameOrder order, const PreviewGeometry& preview);

}  // namespace qm
