#include "engine/frames/frame_sets.h"

#include <limits>

#include "engine/frames/frame_uses.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kNamePrefixText = 700;
constexpr int16_t kFurtherKinds = 10;

std::string NamePrefix() {
    const std::string prefix = LoadString(kNamePrefixText);
    return prefix.empty() ? "_" : prefix;
}

// Each type of sets has its own, since the same ids are used in all of them.
FourCharCode PictureType(FourCharCode setType) {
    return setType - MakeFourCharCode("FRsA") + MakeFourCharCode("FPsA");
}

void ShowFrameSets(const OriginalKind& kind, const UseVisit& visit) {
    const FourCharCode type = GetFrameSetType(kind);
    for (int index = 1; index <= CountResources(gPreferenceFile, type); ++index) {
        const auto id = GetResourceIdByIndex(gPreferenceFile, type, index);
        const auto frames = id ? ReadFrameSet(gPreferenceFile, type, *id) : std::nullopt;
        if (!frames) continue;
        for (const FrameSettings& frame : *frames) visit({.frame = &frame});
    }
}

const UseSource kFrameSets([](unsigned places, const UseVisit& visit) {
    if (!(places & kStoredSets)) return std::string();
    ShowFrameSets({}, visit);
    ShowFrameSets({.transparent = true}, visit);
    OriginalKind further{.furtherKindInUse = true};
    for (; further.furtherKindNumber < kFurtherKinds; ++further.furtherKindNumber)
        ShowFrameSets(further, visit);
    return std::string();
});

}  // namespace

std::vector<std::string> ListFrameSets(const ResourceFile& store, FourCharCode type) {
    std::vector<std::string> names;
    const int count = CountResources(store, type);
    for (int index = 1; index <= count; ++index)
        if (const auto name = GetResourceNameByIndex(store, type, index)) names.push_back(*name);
    return names;
}

std::optional<FrameList> ReadFrameSet(const ResourceFile& store, FourCharCode type, int32_t id) {
    const auto data = ViewResource(store, type, id);
    if (!data) return {};
    FieldReader reader(*data);
    const int16_t count = reader.Read<int16_t>();
    if (count < 1 || reader.Left() != static_cast<size_t>(count) * sizeof(FrameSettings)) return {};
    FrameList frames;
    for (int16_t i = 0; i < count; ++i) {
        FrameSettings& frame = frames.emplace_back();
        RecordFromBytes(reader.ReadBytes(sizeof(FrameSettings)), frame);
        if (frame.version != kFrameSettingsVersion) return {};
    }
    return frames;
}

std::vector<uint8_t> EncodeFrameSet(const FrameList& frames) {
    std::vector<uint8_t> data;
    data.reserve(sizeof(int16_t) + frames.size() * sizeof(FrameSettings));
    AppendField(data, static_cast<int16_t>(frames.size()));
    for (const FrameSettings& frame : frames) AppendBytes(data, RecordBytes(frame));
    return data;
}

FramedPicture ReadPictureOfFrameSet(const ResourceFile& store, FourCharCode type, int32_t id) {
    return ReadPictureOfSet(store, PictureType(type), id);
}

bool StorePictureOfFrameSet(ResourceFile& store, FourCharCode type, int32_t id,
                            const FramedPicture& picture) {
    return StorePictureOfSet(store, PictureType(type), id, picture);
}

std::string ProposeFrameSetName(const ResourceFile& store, FourCharCode type) {
    return NamePrefix() + std::to_string(NextResourceId(store, type));
}

std::optional<int32_t> SaveFrameSet(ResourceFile& store, FourCharCode type, const std::string& name,
                                    const FrameList& frames, const FramedPicture& picture) {
    if (frames.empty() || frames.size() > size_t{std::numeric_limits<int16_t>::max()}) return {};
    ResourceBatch batch(store);
    const auto id = SaveNamedResource(store, type, EncodeFrameSet(frames), name);
    if (!id || !StorePictureOfFrameSet(store, type, *id, picture) || !batch.Commit()) return {};
    return id;
}

}  // namespace qm
