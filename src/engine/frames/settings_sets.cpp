#include "engine/frames/settings_sets.h"

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/retouching.h"
#include "platform/base/string_table.h"

namespace qm {

void ForgetFilmMeasurements(FrameSettings& frame) {
    if (!frame.filmMaskByHand) frame.filmMask = kUnmeasuredFilmMask;
    frame.filmChannelFactors = kUnmeasuredFilmFactors;
}

std::vector<std::string> ListSettingsSets(const ResourceFile& store) {
    std::vector<std::string> names;
    const int count = CountResources(store, kSettingsSetType);
    for (int index = 1; index <= count; ++index) {
        names.push_back(GetResourceNameByIndex(store, kSettingsSetType, index).value_or(""));
    }
    return names;
}

std::string ProposeSettingsSetName(const ResourceFile& store) {
    constexpr int kNamePrefix = 61;
    const std::string prefix = LoadString(kNamePrefix);
    return (prefix.empty() ? "_" : prefix) +
           std::to_string(NextResourceId(store, kSettingsSetType));
}

std::optional<int32_t> SaveSettingsSet(ResourceFile& store, const std::string& name,
                                       const FrameSettings& frame) {
    return SaveNamedResource(store, kSettingsSetType, RecordBytes(frame), name);
}

bool LoadSettingsSet(const ResourceFile& store, int32_t id, FrameSettings& frame,
                     bool keepGeometry) {
    FrameSettings set;
    if (!ReadResourceRecord(store, kSettingsSetType, id, set) ||
        set.version != kFrameSettingsVersion)
        return false;
    set.hasOwnName = frame.hasOwnName;
    set.outputName = frame.outputName;
    KeepRetouching(frame, set);
    if (keepGeometry) {
        set.frameRect = frame.frameRect;
        set.unrotatedRect = frame.unrotatedRect;
        set.rotationBaseRect = frame.rotationBaseRect;
        set.fineRotation = frame.fineRotation;
        StraightenWhereNeeded(set);
    }
    RepairFrameValues(set);
    ForgetFilmMeasurements(set);
    frame = set;
    return true;
}

}  // namespace qm
