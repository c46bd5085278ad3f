#include "engine/frames/session_frames.h"

#include "engine/base/session_value.h"

namespace qm {

FrameSettings gDefaultFrameSettings;
const SessionValue kDefaultFrameSettingsValue(gDefaultFrameSettings);
FrameSettings gWholeImageFrame;
const SessionValue kWholeImageFrameValue(gWholeImageFrame);

}  // namespace qm
