#include "engine/frames/frame_source.h"

#include "engine/base/session_value.h"

namespace qm {

FrameSource gFrameSource;
const SessionValue kFrameSourceValue(gFrameSource);

}  // namespace qm
