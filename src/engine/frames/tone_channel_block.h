// The gradation of one channel as a frame stores it: tone points, set points, contrast values and
// grey-balance pairs. The tone tables are built from it, the tone controls edit it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qm {

// Levels that the grey balance moves at one measuring point, 0..255; both 0 when the point is
// unset.
struct GreyBalancePair {
    int16_t source = 0;
    int16_t destination = 0;
    bool operator==(const GreyBalancePair&) const = default;
};

// A new block is the straight curve that changes nothing.
struct ToneChannelBlock {
    int32_t curveVersion = 1;
    std::array<uint16_t, 7> inputs{0, 32, 64, 128, 192, 224, 255};
    std::array<uint16_t, 7> outputs{0, 32, 64, 128, 192, 224, 255};
    int16_t shadowPoint = 0;       // lowest input level of the curve
    int16_t highlightPoint = 255;  // highest input level of the curve
    int16_t minimumOutput = 0;     // output at the shadow point
    int16_t maximumOutput = 255;   // output at the highlight point
    double gamma = 1.0;
    int16_t contrast = 0;
    int16_t brightness = 0;
    int16_t middle = 0;
    int16_t highlightContrast = 0;
    int16_t shadowContrast = 0;
    uint8_t logarithmicMiddle = 0;
    uint8_t reserved59 = 0;
    int16_t compressionShadow = 0;       // output at input 0
    int16_t compressionHighlight = 255;  // output at input 255
    std::array<GreyBalancePair, 4> greyBalance{};
    std::array<uint8_t, 40> reserved80{};
    bool operator==(const ToneChannelBlock&) const = default;
};

static_assert(sizeof(ToneChannelBlock) == 120);
static_assert(offsetof(ToneChannelBlock, inputs) == 4);
static_assert(offsetof(ToneChannelBlock, outputs) == 18);
static_assert(offsetof(ToneChannelBlock, shadowPoint) == 32);
static_assert(offsetof(ToneChannelBlock, minimumOutput) == 36);
static_assert(offsetof(ToneChannelBlock, gamma) == 40);
static_assert(offsetof(ToneChannelBlock, contrast) == 48);
static_assert(offsetof(ToneChannelBlock, logarithmicMiddle) == 58);
static_assert(offsetof(ToneChannelBlock, compressionShadow) == 60);
static_assert(offsetof(ToneChannelBlock, greyBalance) == 64);
static_assert(offsetof(ToneChannelBlock, reserved80) == 80);

}  // namespace qm
