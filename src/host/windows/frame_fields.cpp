#include "host/windows/frame_fields.h"

namespace qm {

// Nothing can be typed before there is a frame page.
bool FlushPendingFieldCorrection() { return true; }

}  // namespace qm
