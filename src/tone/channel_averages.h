// Mean colour of 16-bit rows for white balance and calibration: clipped pixels are left out, and
// where a reference is given, only pixels near it count.
#pragma once

#include <array>
#include <cstdint>

#include "pipeline/rows.h"

namespace qm {

struct AverageOptions {
    uint16_t whiteLevel = 0;  // pixels from three quarters of it on don't count; 0: no limit
    // The colour of a neutral area; with a 0 in it there is none. The brightest tenth of the
    // near-neutral pixels counts then.
    std::array<uint16_t, 3> reference{};
};

struct ChannelAverages {
    std::array<uint16_t, 3> means{};
    int64_t pixels = 0;  // 0: no pixel counted
};
ChannelAverages MeasureChannelAverages(const Rows<const uint16_t>& rows,
                                       const AverageOptions& options = {});

}  // namespace qm
