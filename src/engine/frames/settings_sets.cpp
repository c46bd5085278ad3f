#include "engine/frames/settings_sets.h"

#include "engine/frames/frame_settings.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/other_picture.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int32_t kFirstId = 128;

const UseSource kSettingsSets([](unsigned places, const UseVisit& visit) {
    if (!(places & kStoredSets)) return std::string();
    for (int index = 1; index <= CountResources(gPreferenceFile, kSettingsSetType); ++index) {
        const auto id = GetResourceIdByIndex(gPreferenceFile, kSettingsSetType, index);
        FrameSettings frame;
        if (id && ReadResourceRecord(gPreferenceFile, kSettingsSetType, *id, frame))
            visit({.frame = &frame});
    }
    return std::string();
});

int32_t NextSet(const ResourceFile& store) {
    return ProposeNumber(store, kSettingsSetType, kFirstId, &Use::settingsSet);
}

}  // namespace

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
    return (prefix.empty() ? "_" : prefix) + std::to_string(NextSet(store));
}

std::optional<int32_t> SaveSettingsSet(ResourceFile& store, const std::string& name,
                                       const FrameSettings& frame, const FramedPicture& picture) {
    const std::optional<int32_t> old = FindResourceByName(store, kSettingsSetType, name);
    const int32_t id = old ? *old : NextSet(store);
    ResourceBatch batch(store);
    const bool isStored = RememberNumber(store, kSettingsSetType, id) &&
                          AddResource(store, kSettingsSetType, id, RecordBytes(frame), name) &&
                          StorePictureOfSet(store, kPictureOfSetType, id, picture) &&
                          batch.Commit();
    return isStored ? std::optional(id) : std::nullopt;
}

bool LoadSettingsSet(const ResourceFile& store, int32_t id, FrameSettings& frame,
                     GeometryFrom geometry, const FrameSource& source) {
    FrameSettings set;
    if (!ReadResourceRecord(store, kSettingsSetType, id, set) ||
        set.version != kFrameSettingsVersion)
        return false;
    set = BringToPicture({set}, ReadPictureOfSettingsSet(store, id), source).front();
    KeepNameAndRetouching(frame, set);
    if (geometry == GeometryFrom::kFrame) KeepPlace(frame, set);
    frame = set;
    return true;
}

FramedPicture ReadPictureOfSettingsSet(const ResourceFile& store, int32_t id) {
    return ReadPictureOfSet(store, kPictureOfSetType, id);
}

}  // namespace qm
