// The quick form of the camera colours (`raw/camera_color.h`) for planar rows, in the 512-bit
// registers of newer processors. Results are those of the portable form, to the last bit.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/base/matrix.h"
#include "engine/image/rows.h"

namespace qm {

// The levels between which highlights turn grey, whole numbers. Nothing reaches the default ones.
struct FadeRange {
    double start = 65536;
    double end = 65537;
};

enum class Fading {
    kByBrightest,
    kLimitedByBrightest,  // levels are limited to the range of samples before they fade
    kByGreen,
};

// What happens to a pixel, in this order.
struct CameraSteps {
    std::span<const std::vector<uint16_t>> neutral;  // three complete tables or none
    Matrix3x3 matrix{};                              // from `LimitFactors`
    FadeRange range;
};

// Rows of three planes; both may be the same rows. Rows of bytes get the high byte of each level.
// False where rows aren't planar or the processor has no such registers: then nothing is done.
template <Fading kFading, class Out>
bool DevelopInRegisters(const CameraSteps& steps, const Rows<const uint16_t>& in,
                        const Rows<Out>& out);

}  // namespace qm
