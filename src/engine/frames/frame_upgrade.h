// Frames in stores of earlier program versions. At the start of a session every frame list and
// every frame set is brought to the current record version, once.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "engine/frames/frame_settings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/resource_file.h"

namespace qm {

constexpr size_t kOldFrameRecordSize = 5208;

struct UpgradedFrame {
    FrameSettings frame;
    size_t size = 0;  // bytes that the old record takes
    bool changed = false;
};
// Nothing for an unknown version and for data that is too short. `hasInfrared` chooses the default
// dust set.
std::optional<UpgradedFrame> UpgradeFrameRecord(std::span<const uint8_t> data, bool hasInfrared);

// Old types of frame lists (in the store of a source) and of frame sets (in that of the
// application). False when the store couldn't be written; it keeps the old records then.
bool ConvertOldFrameLists(ResourceFile& store, const GeneralSettings& settings);
bool ConvertFrameSettingSets(ResourceFile& store, const GeneralSettings& settings);
// Sets of gradation curves, in the store of the application. What is too short to be one stays.
bool ConvertGradationPresets(ResourceFile& store);
// Current types with records of older versions.
bool UpgradeAllFrameLists(ResourceFile& store, bool hasInfrared);
bool UpgradeAllFrameSets(ResourceFile& store, bool hasInfrared);

// All of these; closed stores count as converted. Whoever loads the frames of a session calls it
// first.
bool ConvertOldRecords(ResourceFile& preferences, ResourceFile& session,
                       const GeneralSettings& settings, bool hasInfrared);

// Frame sets and curves of versions that kept them for each device move to the application's store.
// False when that can't take them: then they stay where they are.
bool MoveDeviceRecords(ResourceFile& session, ResourceFile& preferences);

}  // namespace qm
