/*
 * Reports failure for any frame and leaves its settings as they are.
 */
#include "raw/develop_presets.h"

namespace qm {

bool LoadCameraDevelopPreset(FrameSettings&) { return false; }

}  // namespace qm
