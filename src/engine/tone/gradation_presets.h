// Sets of gradation curves: those that people keep under a name in the application's store, and
// curve files of image editors. The gradation dialog lists, loads and saves them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/frames/tone_channel_block.h"
#include "engine/settings/resource_file.h"

namespace qm {

struct FrameSettings;

// Of master, red, green and blue.
using GradationPreset = std::array<ToneChannelBlock, 4>;
inline constexpr FourCharCode kGradationPresetType = MakeFourCharCode("Grad");

// Nothing for records that aren't such a preset.
std::optional<GradationPreset> ReadGradationPreset(std::span<const uint8_t> record);
// The frame keeps its own set points, output levels and gamma: they belong to its picture.
void ApplyGradationPreset(const GradationPreset& preset, FrameSettings& frame);
// Whether these channels of the frame, a bit for each, have the curves of the preset.
bool HasGradation(const FrameSettings& frame, const GradationPreset& preset, uint8_t channels);
// How many were taken over from another store; nothing when this one can't take them. `curves`
// stands in for what short records lack.
std::optional<int> ImportGradationPresets(const ResourceFile& source, ResourceFile& store,
                                          const GradationPreset& curves);

// A file of the kind ".acv": output level for each input level.
struct CurveFile {
    using Table = std::array<uint8_t, 256>;
    Table composite{};
    std::optional<std::array<Table, 3>> colors;  // act before the composite curve
};
std::optional<CurveFile> ParseCurveFile(std::span<const uint8_t> file);
// Moves the curve points of the frame onto the curves of the file.
void ApplyCurveFile(const CurveFile& curves, FrameSettings& frame);

}  // namespace qm
