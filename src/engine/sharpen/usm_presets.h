// Named values of unsharp masking, as they lie in the application's store. The sharpening dialog
// saves and applies them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/base/bytes/four_char_code.h"

namespace qm {

struct FrameSettings;

constexpr FourCharCode kUsmPresetType = MakeFourCharCode("USM_");
constexpr uint32_t kUsmPresetSize = 14;  // bytes

std::vector<uint8_t> MakeUsmPreset(const FrameSettings& frame);
// Sets the frame's values and a filter that uses them. False, and nothing changed, for records of
// another size.
bool ApplyUsmPreset(std::span<const uint8_t> record, FrameSettings& frame);
// Whether the frame is sharpened by these values alone.
bool HasUsmPreset(std::span<const uint8_t> record, const FrameSettings& frame);

}  // namespace qm
