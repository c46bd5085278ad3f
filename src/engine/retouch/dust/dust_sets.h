// The sets of dust removal values that a run carries out, made sound: frames bring them from old
// files and from other programs.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/frames/dust_settings.h"

namespace qm {

struct FrameSettings;

constexpr uint8_t kDustOff = 0;
constexpr uint8_t kVisibleDust = 1;
constexpr uint8_t kAutomaticInfraredDust = 4;
constexpr uint8_t kInfraredDust = 5;

// The mode that comes after the frame's present one when the person goes on.
uint8_t NextDustRemovalMode(const FrameSettings& frame, bool hasInfrared);

// The person sets the values of this mode; the automatic one finds its own. Line art isn't cleaned.
bool HasDustValues(const FrameSettings& frame);

// Whether both correct the same, whatever their masks.
bool HaveEqualDustValues(const DustSettings& a, const DustSettings& b, bool comparesInfrared);

// The used sets of the frame. A set never removes dust in both ways; `hasInfrared` decides which
// one stays. Without `isExpert` the values that only experts see have their defaults.
DustSettings PrepareDustSetForRun(const DustSettings& settings, int index, bool isExpert,
                                  bool hasInfrared);
std::vector<DustSettings> PrepareDustSets(const FrameSettings& frame, bool isExpert,
                                          bool hasInfrared);

}  // namespace qm
