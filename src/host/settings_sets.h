// Settings sets: named copies of one frame's settings, which people apply to other frames.
#pragma once

#include <cstdint>

#include "settings/record_store.h"

namespace qm {

struct FrameSettings;

constexpr FourCharCode kSettingsSetType = MakeFourCharCode("Set1");

// Takes over everything but the output name and, with `keepGeometry`, the place of the frame.
// False, and the frame unchanged, when the set is missing, damaged or of another version.
bool LoadSettingsSet(const ResourceFile& store, int32_t id, FrameSettings& frame,
                     bool keepGeometry);

}  // namespace qm
