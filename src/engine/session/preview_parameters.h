// The preview as a frame: the settings with which a picture of its size would be acquired. Stored
// when frames are processed; whole images are adjusted automatically from them.
#pragma once

#include "engine/frames/view_records.h"

namespace qm {

// Gives the frame the resolution step and percentage at which its area has this height, and the
// output size `pixels`; both as the unturned picture lies.
void FitFrameToPixels(FrameSettings& frame, SIZE pixels);

// Of the preview as it is now.
PreviewParameters DescribePreview();

}  // namespace qm
