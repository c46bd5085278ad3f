// One set of dust and scratch removal values. A frame stores up to four sets, presets store one.
// Frame lists repair the sets with the functions here, the dust removal runs them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qm {

struct FrameSettings;

enum DustDefectType : int32_t { kAllDefects = 0, kBlackDefects = 1, kWhiteDefects = 2 };

struct DustSettings {
    uint8_t inUse = 0;
    uint8_t generalRemoval = 0;
    uint8_t scratchRemoval = 0;
    std::array<char, 65> maskName{};  // ends with NUL; empty: the whole image
    int32_t intensity = 0;            // 1..100
    int32_t correctionExtension = 0;  // 0..4
    int32_t defectSize = 0;           // 1..12
    int32_t detection = 0;            // 1..100
    int32_t defectType = 0;           // a DustDefectType
    int32_t scratchWidth = 0;         // 1..10
    int32_t scratchContrast = 0;      // 1..50
    int32_t scratchLength = 0;        // 5..200
    int32_t scratchContinuity = 0;    // 0..10
    uint8_t whiteScratches = 0;       // 0: black ones
    std::array<uint8_t, 3> reserved105{};
    int32_t verticalScratches = 0;  // 0: horizontal ones
    uint8_t infraredRemoval = 0;    // never together with generalRemoval
    std::array<uint8_t, 3> reserved113{};
    int32_t infraredDetection = 0;    // 1..20
    uint16_t infraredDefectSize = 0;  // 1..10
    std::array<uint8_t, 2> reserved122{};
    std::array<uint8_t, 32> reserved124{};
    bool operator==(const DustSettings&) const = default;
};

static_assert(sizeof(DustSettings) == 156);
static_assert(offsetof(DustSettings, maskName) == 3);
static_assert(offsetof(DustSettings, intensity) == 68);
static_assert(offsetof(DustSettings, scratchWidth) == 88);
static_assert(offsetof(DustSettings, whiteScratches) == 104);
static_assert(offsetof(DustSettings, verticalScratches) == 108);
static_assert(offsetof(DustSettings, infraredRemoval) == 112);
static_assert(offsetof(DustSettings, infraredDetection) == 116);
static_assert(offsetof(DustSettings, infraredDefectSize) == 120);
static_assert(offsetof(DustSettings, reserved124) == 124);

// Fills set number `index` (1-based) with its defaults; the reserved bytes stay as they are. Only
// the first set removes dust by infrared, and only with `useInfrared`, which is for images that
// have an infrared channel.
void SetDefaultDustSettings(DustSettings& settings, int index, bool useInfrared);

// Gives the frame one default set.
void ResetFrameDustSets(FrameSettings& frame, bool imageHasInfrared);

// Whether the stored number of sets and the current set can be used as they are.
bool HasValidDustSets(const FrameSettings& frame);

}  // namespace qm
