// How much the threshold of line art moves on the preview when the gamma changes.
#pragma once

#include <array>
#include <cstdint>

namespace qm {

struct ToneDeltaTables {
    std::array<uint8_t, 256> lighten;
    std::array<uint8_t, 256> darken;
};
const ToneDeltaTables& GetToneDeltaTables();

}  // namespace qm
