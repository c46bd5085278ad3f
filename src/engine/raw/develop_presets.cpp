#include "engine/raw/develop_presets.h"

namespace qm {

bool LoadCameraDevelopPreset(FrameSettings&) { return false; }
bool SaveCameraDevelopRecord() { return false; }

}  // namespace qm
