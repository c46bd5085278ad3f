// What the control palette finds out about the current frame to show it: which corrections were
// changed, which motive its tones belong to, and which stored settings set it equals.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/settings/resource_file.h"

namespace qm {

struct GeneralSettings;

// Brings the marks in the frame up to date by which tool buttons show that their correction acts:
// `selectiveColorChanged`, `curvesChanged`, `rangesChanged`, `globalColorChanged`.
void UpdateFrameModifiedFlags(FrameSettings& frame, const GeneralSettings& settings);

// The frame's motive while its tones still match it, else the first one that they match.
uint8_t MatchMotivePreset(const FrameSettings& frame, const ResourceFile& motives,
                          const GeneralSettings& settings, bool isTransparent);

// The settings set that could be chosen for the frame without changing it.
std::optional<int32_t> MatchSettingsSet(const ResourceFile& store, const FrameSettings& frame);

}  // namespace qm
