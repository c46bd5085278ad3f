// The percentages that the zoom menus of the preview and of the page layout offer.
#pragma once

#include <span>
#include <vector>

#include "engine/session/zoom_steps.h"

namespace qm {

// Those beside the full view, with the current one among them.
std::vector<int> ListZoomSteps(const ZoomRange& range,
                               std::span<const int> steps = kZoomPercentList);

}  // namespace qm
