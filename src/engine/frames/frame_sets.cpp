#include "engine/frames/frame_sets.h"

#include <algorithm>
#include <limits>
#include <map>
#include <span>

#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/selection_masks.h"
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

void ShowFrameSets(const OriginalKind& kind, const UseVisit& visit) {
    const FourCharCode type = GetFrameSetType(kind);
    for (int index = 1; index <= CountResources(gPreferenceFile, type); ++index) {
        const auto id = GetResourceIdByIndex(gPreferenceFile, type, index);
        const auto frames = id ? ReadFrameSet(gPreferenceFile, type, *id) : std::nullopt;
        if (!frames) continue;
        for (const FrameSettings& frame : *frames) visit({.frame = &frame});
    }
}

std::vector<uint8_t> EncodeSet(const FrameList& frames) {
    std::vector<uint8_t> data;
    data.reserve(sizeof(int16_t) + frames.size() * sizeof(FrameSettings));
    AppendField(data, static_cast<int16_t>(frames.size()));
    for (const FrameSettings& frame : frames) AppendBytes(data, RecordBytes(frame));
    return data;
}

// Frames of other preferences name masks of theirs. Ours of these names lie elsewhere.
class ImportedMasks {
 public:
    ImportedMasks(const ResourceFile& source, ResourceFile& store)
        : m_source(source), m_store(store) {}

    // False when a mask can't be stored.
    bool BringMasksOf(FrameSettings& frame) {
        bool areStored = true;
        const auto follow = [&](auto& field) {
            const std::string name = LoadText(field);
            if (name.empty()) return;
            const auto [known, isNew] = m_names.try_emplace(name);
            if (isNew) areStored &= Bring(name, known->second);
            StoreText(field, known->second);
        };
        follow(frame.maskName);
        for (SelectiveColorLayer& layer : frame.colorLayers) follow(layer.maskName);
        for (DustSettings& set : frame.dustSets) follow(set.maskName);
        return areStored;
    }

 private:
    std::optional<std::span<const uint8_t>> View(const ResourceFile& file,
                                                 const std::string& name) const {
        const auto id = FindResourceByName(file, kMaskType, name);
        return id ? ViewResource(file, kMaskType, *id) : std::nullopt;
    }
    bool Bring(const std::string& name, std::string& newName) {
        const auto mask = View(m_source, name), own = View(m_store, name);
        newName = name;
        if (mask && own && std::ranges::equal(*mask, *own)) return true;
        newName = MakeMaskNameUnique(name);
        if (!mask) return true;  // it is missing here, too
        const int32_t id = ProposeNumber(m_store, kMaskType, 1);
        return RememberNumber(m_store, kMaskType, id) &&
               AddResource(m_store, kMaskType, id, *mask, newName);
    }

    const ResourceFile& m_source;
    ResourceFile& m_store;
    std::map<std::string, std::string> m_names;  // here, by those there
};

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

std::string ProposeFrameSetName(const ResourceFile& store, FourCharCode type) {
    return NamePrefix() + std::to_string(NextResourceId(store, type));
}

std::optional<int32_t> SaveFrameSet(ResourceFile& store, FourCharCode type, const std::string& name,
                                    const FrameList& frames) {
    if (frames.empty() || frames.size() > size_t{std::numeric_limits<int16_t>::max()}) return {};
    return SaveNamedResource(store, type, EncodeSet(frames), name);
}

std::optional<int> ImportFrameSets(ResourceFile& store, FourCharCode type,
                                   const std::string& path) {
    ResourceFile source;
    if (!source.OpenReadOnly(path)) return {};
    ResourceBatch batch(store);
    ImportedMasks masks(source, store);
    int imported = 0;
    const int count = CountResources(source, type);
    for (int index = 1; index <= count; ++index) {
        const auto sourceId = GetResourceIdByIndex(source, type, index);
        auto frames = sourceId ? ReadFrameSet(source, type, *sourceId) : std::nullopt;
        if (!frames) continue;
        for (FrameSettings& frame : *frames)
            if (!masks.BringMasksOf(frame)) return {};
        const int32_t id = NextResourceId(store, type);
        std::string name = GetResourceName(source, type, *sourceId).value_or("");
        if (FindResourceByName(store, type, name))
            name = ExtendResourceName(name, std::to_string(id));
        if (!AddResource(store, type, id, EncodeSet(*frames), name)) return {};
        ++imported;
    }
    if (!batch.Commit()) return {};
    return imported;
}

}  // namespace qm
