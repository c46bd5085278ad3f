#include "engine/frames/session_frames.h"

namespace qm {

FrameSettings gDefaultFrameSettings;
FrameSettings gWholeImageFrame;

}  // namespace qm
