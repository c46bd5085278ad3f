#include "engine/frames/frame_source.h"

#include "engine/base/session_value.h"

namespace qm {
namespace {

FrameSource gSource;

}  // namespace

const FrameSource& gFrameSource = gSource;
const SessionValue kFrameSourceValue(gSource);
FrameSource& WritableFrameSource() { return gSource; }

}  // namespace qm
