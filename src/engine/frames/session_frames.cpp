#include "engine/frames/session_frames.h"

#include "engine/base/session_value.h"

namespace qm {
namespace {

FrameSettings gNewFrame;
FrameSettings gWholeImage;

}  // namespace

const FrameSettings& gDefaultFrameSettings = gNewFrame;
const SessionValue kDefaultFrameSettingsValue(gNewFrame);
FrameSettings& WritableDefaultFrameSettings() { return gNewFrame; }
const FrameSettings& gWholeImageFrame = gWholeImage;
const SessionValue kWholeImageFrameValue(gWholeImage);
FrameSettings& WritableWholeImageFrame() { return gWholeImage; }

}  // namespace qm
