// The seven tone points of a gradation block and what contrast, brightness and middle make of them;
// and the master tone record that the tone controls edit, carried into the selected channels of a
// frame. Curve windows, histogram and Expert dialogs use it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/frames/tone_channel_block.h"

namespace qm {

struct FrameSettings;

struct TonePoint {
    int position = 0;  // input level
    int value = 0;     // output level
};

// Where tone point `index` (0-6) comes to lie: the position moved by the middle value, and the
// effective output 0-255.
TonePoint ComputeTonePoint(int index, int output, int position, const ToneChannelBlock& block);

// The other way round: the stored output (not limited) for which `ComputeTonePoint` yields
// `output`, and `position` moved back.
TonePoint InverseTonePoint(int index, int output, int position, const ToneChannelBlock& block);

// Keeps the effective points of the master tone record at least 6 levels apart.
void RecomputeTonePoints();

// Puts the master's inactive points on the curve through the active ones, if there are at least
// two.
void RecomputeEnabledTonePoints();

// Loads the master tone record from a frame: its master block, or the mean of the selected colour
// channels.
void AverageChannelTones(const FrameSettings& frame);

// Carries the change from `previous` to the master tone record into the selected channels.
void ApplyMasterToneToChannels(const ToneChannelBlock& previous, FrameSettings& frame);

// Those of red, green and blue, or the one of a grey frame.
std::span<ToneChannelBlock> TonesInUse(FrameSettings& frame);

// The block of one channel from a gradation or frame record of the older layout.
constexpr size_t kOldToneRecordSize = 64;  // as much as is read of it
ToneChannelBlock ConvertOldToneRecord(std::span<const uint8_t, kOldToneRecordSize> record);

}  // namespace qm
