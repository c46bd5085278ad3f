// What a person does to the points of the gradation curve with the mouse, in the master tone
// record. The gradation dialog carries the change into the channels.
#pragma once

#include "engine/frames/tone_channel_block.h"
#include "engine/frames/tone_points.h"

namespace qm {

// Brings point `index` as near to a place on the curve as its neighbours allow; the first and the
// last one only move up and down. Points that aren't active keep their places between those that
// are, as they were in `start`, and lie on the curve.
void DragTonePoint(const ToneChannelBlock& start, int index, TonePoint place);

}  // namespace qm
