// The two frames of a session that are in no list: the one that new frames are copies of, and the
// one that stands for the whole image.
#pragma once

#include "engine/frames/frame_settings.h"

namespace qm {

extern const FrameSettings& gDefaultFrameSettings;
FrameSettings& WritableDefaultFrameSettings();
// The overview preview is made with it.
extern const FrameSettings& gWholeImageFrame;
FrameSettings& WritableWholeImageFrame();

}  // namespace qm
