// The preview as a frame: the settings with which a picture of its size would be acquired. Stored
// when frames are processed; whole images are adjusted automatically from them.
#pragma once

#include "engine/frames/view_records.h"

namespace qm {

// Of the preview as it is now.
PreviewParameters DescribePreview();

}  // namespace qm
