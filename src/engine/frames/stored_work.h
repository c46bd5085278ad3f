// What a picture's store holds for all kinds of originals together, and whether a person would miss
// any of it. The first frame that the program makes of a new picture is remembered for that.
#pragma once

#include <functional>

#include "engine/settings/record_store.h"

namespace qm {

struct FrameSettings;

void VisitStoredFrames(const ResourceFile& store,
                       const std::function<void(const FrameSettings&)>& visit);

bool RememberUntouchedFrame(ResourceFile& store, const FrameSettings& frame);
// Frames that the program hasn't made by itself.
bool HoldsWork(const ResourceFile& store);

}  // namespace qm
