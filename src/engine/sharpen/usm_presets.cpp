#include "engine/sharpen/usm_presets.h"

#include <algorithm>
#include <cstddef>

#include "engine/base/bytes/byte_fields.h"
#include "engine/frames/frame_settings.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {
namespace {

struct StoredPreset {
    uint8_t mode = 1;  // always that of plain unsharp masking
    int8_t threshold = 0;
    int16_t intensity = 0;
    int16_t sharpenUpTo = 0;
    uint8_t reserved[2] = {};
    uint8_t shadowsSoft = 0;
    uint8_t matrix = 0;
    int16_t lightContour = 0;
    int16_t darkContour = 0;
    bool operator==(const StoredPreset&) const = default;
};
static_assert(sizeof(StoredPreset) == kUsmPresetSize);
static_assert(offsetof(StoredPreset, shadowsSoft) == 8);

StoredPreset Pack(const FrameSettings& frame) {
    return {.threshold = static_cast<int8_t>(frame.usmThreshold),
            .intensity = frame.usmIntensity,
            .sharpenUpTo = frame.usmSharpenUpTo,
            .shadowsSoft = frame.usmShadowsSoft,
            .matrix = frame.usmMatrix,
            .lightContour = frame.usmLightContour,
            .darkContour = frame.usmDarkContour};
}

}  // namespace

std::vector<uint8_t> MakeUsmPreset(const FrameSettings& frame) {
    const StoredPreset preset = Pack(frame);
    const auto bytes = RecordBytes(preset);
    return {bytes.begin(), bytes.end()};
}

bool ApplyUsmPreset(std::span<const uint8_t> record, FrameSettings& frame) {
    StoredPreset preset;
    if (!RecordFromBytes(record, preset)) return false;
    const auto percent = [](int value) { return static_cast<int16_t>(std::clamp(value, 0, 100)); };
    frame.usmThreshold = static_cast<decltype(frame.usmThreshold)>(percent(preset.threshold));
    frame.usmIntensity = std::clamp<int16_t>(preset.intensity, 0, 500);
    frame.usmSharpenUpTo = percent(preset.sharpenUpTo);
    frame.usmShadowsSoft = preset.shadowsSoft != 0;
    frame.usmMatrix = std::min<uint8_t>(preset.matrix, 2);
    frame.usmLightContour = percent(preset.lightContour);
    frame.usmDarkContour = percent(preset.darkContour);

    const SharpenMode mode = GetSharpenMode(frame);
    ChooseSharpenMode(frame, IsGrainMode(mode)      ? SharpenMode::GrainUsm
                             : IsDescreenMode(mode) ? SharpenMode::UsmDescreen
                                                    : SharpenMode::Usm);
    return true;
}

bool HasUsmPreset(std::span<const uint8_t> record, const FrameSettings& frame) {
    StoredPreset preset;
    return GetSharpenMode(frame) == SharpenMode::Usm && RecordFromBytes(record, preset) &&
           preset == Pack(frame);
}

}  // namespace qm
