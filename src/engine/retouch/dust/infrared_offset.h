// A scanner takes the infrared channel with a sensor line or on a way of its own, so it may be
// shifted against the visible picture by some pixels. This finds out how far.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/image/rows.h"
#include "engine/retouch/dust/infrared_thresholds.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

// The infrared partner of the visible pixel (x, y) is (x - offset.x, y - offset.y).
struct InfraredOffset {
    int32_t x = 0;
    int32_t y = 0;
    bool operator==(const InfraredOffset&) const = default;
};

struct InfraredOffsetRequest {
    OffsetRange range;
    int32_t resolution = 0;
    bool isNegative = false;  // the visible picture has been turned into a positive
};

// Nothing when the picture is too small or shows nothing that both channels have in common, when
// the shift may lie outside the range, or when the search was stopped.
template <class Sample>
std::optional<InfraredOffset> EstimateInfraredOffset(const Rows<const Sample>& visible,
                                                     const Rows<const Sample>& infrared,
                                                     const InfraredOffsetRequest& request,
                                                     const PassProgress& progress = {});

}  // namespace qm
