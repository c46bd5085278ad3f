// Finds the white balance of camera raw pictures by measuring their pixels.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/raw/develop_engine.h"

namespace qm {

// Averages the samples of the area that is to become neutral; nothing when there are none.
using MeasureChannels = std::function<std::optional<ChannelAverages>(const AverageOptions&)>;

// Sets temperature and tint so that the measured area is neutral, and answers by which multipliers;
// nothing when it has no neutral. What greys look like depends on the light for some cameras, so
// these are measured in several passes. `neutral`: tables to measure through in place of those of
// the profile.
std::optional<ChannelMultipliers> BalanceByMeasuring(
    RawDevelopEngine& engine, const MeasureChannels& measure, int passes = 1,
    std::span<const std::vector<uint16_t>> neutral = {});

// As the camera has noted it; where it hasn't, the whole picture is measured.
void BalanceAsShot(RawDevelopEngine& engine, const MeasureChannels& measure);

// Cameras by their names as files have them, without regard to case.
bool IsCamera(const RawInfo& camera, std::string_view make, std::string_view model);
bool HasChangingNeutral(const RawInfo& camera);
// The result of an automatic white balance that measured a whole picture of this camera is kept,
// with what experience adds to it.
void KeepAutomaticBalance(RawDevelopEngine& engine);

}  // namespace qm
