// What the tone controls edit at the moment: the master tone record and the channels and points it
// reaches. The tone functions carry it into the current frame; frame snapshots save and swap it.
#pragma once

#include <array>
#include <cstdint>

#include "engine/frames/tone_channel_block.h"

namespace qm {

extern const ToneChannelBlock& gMasterToneRecord;
ToneChannelBlock& WritableMasterToneRecord();
// The master as it was before the last change. Call `RememberMasterTone` before you make one.
extern const ToneChannelBlock& gPreviousMasterTone;
void RememberMasterTone();
extern const uint8_t& gChannelSelection;  // bit k (1..3): colour channel k is selected
void SelectChannels(uint8_t channels);
inline constexpr uint8_t kAllColorTones = 14;
// A set byte: the point stands where the person has put it; others follow the curve between those.
extern const std::array<uint8_t, 7>& gTonePointLocks;
std::array<uint8_t, 7>& WritableTonePointLocks();
inline constexpr std::array<uint8_t, 7> kAllTonePoints{1, 1, 1, 1, 1, 1, 1};

// Puts all four back to how a session starts.
void ResetMasterTone();

}  // namespace qm
