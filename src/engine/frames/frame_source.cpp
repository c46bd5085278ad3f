#include "engine/frames/frame_source.h"

namespace qm {

FrameSource gFrameSource;

}  // namespace qm
