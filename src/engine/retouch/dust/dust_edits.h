// What a person does with the sets of dust removal values of a frame. Each set shows what it will
// do: it always removes something, and never in two ways that exclude each other.
#pragma once

#include "engine/frames/dust_settings.h"

namespace qm {

// `usesInfrared` is for images with an infrared channel, in the modes that look at it.

DustSettings& CurrentDustSet(FrameSettings& frame);
DustSettings DefaultDustSet(int index, bool usesInfrared);

// Makes sound what came from old files and presets. What only experts see is kept for them.
void RepairDustSets(FrameSettings& frame, bool isExpert, bool usesInfrared);

// The new set, or the moved one, is then the current one. False when there is no room, or no set
// to go to.
bool AddDustSet(FrameSettings& frame, bool usesInfrared);
bool DeleteDustSet(FrameSettings& frame);
bool MoveDustSet(FrameSettings& frame, int step);
// Both leave the mask of the current set as it is.
void ResetDustSet(FrameSettings& frame, bool usesInfrared);
void ReplaceDustSet(FrameSettings& frame, const DustSettings& values);

enum class DustRemoval { kGeneral, kScratches, kInfrared };
// General removal and removal by infrared exclude each other. Where nothing is left on, another way
// takes over; scratches alone are only removed for experts.
void SwitchDustRemoval(DustSettings& set, DustRemoval removal, bool isOn, bool isExpert,
                       bool usesInfrared);

}  // namespace qm
