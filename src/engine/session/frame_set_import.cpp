/*
 * Copies the frame sets of one resource type from another file into the store, along with the
 * masks, films and motives that their frames refer to. The references in a set's frames are first
 * rewritten to the names and numbers that these parts get here; only then is the set encoded and
 * added with its picture. What was brought is remembered for the whole import, so frames of
 * different sets that share a part also share its copy. One batch spans the writing, and a count
 * is answered only after its commit.
 */
#include "engine/session/frame_set_import.h"

#include <algorithm>
#include <map>
#include <span>
#include <utility>

#include "engine/base/text/text_cut.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_sets.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/selection_masks.h"
#include "engine/tone/motive_presets.h"

namespace qm {
namespace {

// What the imported frames name, and what it is called here.
class ImportedParts {
 public:
    ImportedParts(const ResourceFile& source, ResourceFile& store)
        : m_source(source), m_store(store) {}

    // False when something can't be stored.
    bool BringPartsOf(FrameSettings& frame) {
        // Stops at the first kind of part that can't be stored; the caller then gives up the whole
        // import.
        return BringMasks(frame) && BringFilm(frame) && BringMotive(frame);
    }

 private:
    bool BringMasks(FrameSettings& frame) {
        bool areStored = true;
        const auto follow = [&](auto& field) {
            const std::string name = LoadText(field);
            if (name.empty()) return;
            // The entry is filled through `known`, so a later field with the same old name takes
            // the new one without comparing the masks again.
            const auto [known, isNew] = m_masks.try_emplace(name);
            if (isNew) areStored &= BringMask(name, known->second);
            StoreText(field, known->second);
        };
        follow(frame.maskName);
        for (SelectiveColorLayer& layer : frame.colorLayers) follow(layer.maskName);
        for (DustSettings& set : frame.dustSets) follow(set.maskName);
        return areStored;
    }
    std::optional<std::span<const uint8_t>> ViewMask(const ResourceFile& file,
                                                     const std::string& name) const {
        const auto id = FindResourceByName(file, kMaskType, name);
        return id ? ViewResource(file, kMaskType, *id) : std::nullopt;
    }
    bool BringMask(const std::string& name, std::string& newName) {
        const auto mask = ViewMask(m_source, name), own = ViewMask(m_store, name);
        newName = name;
        // The same name with the same bytes is the same mask, and the one in the store is used.
        if (mask && own && std::ranges::equal(*mask, *own)) return true;
        // Also for a mask that the source lacks: under its old name the frame would pick up an
        // unrelated mask that happens to be called so here.
        newName = MakeMaskNameUnique(name);
        if (!mask) return true;  // it is missing here, too
        const int32_t id = ProposeNumber(m_store, kMaskType, 1);
        // The order matters: nothing is added when the store is full or the number can't be
        // remembered.
        return !IsMaskStoreFull(kMaskType) && RememberNumber(m_store, kMaskType, id) &&
               AddResource(m_store, kMaskType, id, *mask, newName);
    }

    bool BringFilm(FrameSettings& frame) {
        // Numbers below the first own film are kept as they are, without a look into the source.
        if (frame.filmProfileId < kFirstOwnFilm) return true;
        const std::string family = FilmFamilyText(frame.filmFamilyCode);
        // The family belongs to the key, so the same number in two families stands for two films.
        const auto [known, isNew] = m_films.try_emplace({family, frame.filmProfileId});
        if (isNew) known->second = ImportFilmOfFrame(m_source, frame.filmProfileId, family);
        frame.filmProfileId = static_cast<uint16_t>(known->second.value_or(0));
        return known->second.has_value();
    }

    // The frame has its values; where the motive can't come along, these are the person's own.
    bool BringMotive(FrameSettings& frame) {
        if (frame.imageType < kFirstStoredMotive) return true;
        // Starts as user defined, which remains when the preset or its name can't be found in the
        // source.
        const auto [known, isNew] = m_motives.try_emplace(frame.imageType, kUserDefinedMotive);
        const auto preset = GetMotivePreset(m_source, frame.imageType);
        if (isNew && preset) {
            // Stored motives are numbered in the order of their names: the type kFirstStoredMotive
            // + 2 belongs to names[2].
            const size_t place = frame.imageType - kFirstStoredMotive;
            const std::vector<std::string> names = GetStoredMotiveNames(m_source);
            if (place < names.size()) known->second = FindOrSaveMotive(*preset, names[place]);
        }
        frame.imageType = known->second;
        return true;
    }
    uint8_t FindOrSaveMotive(const MotivePreset& preset, const std::string& name) {
        // A name counts as taken only when the motive that has it here holds other values. One
        // with equal values keeps its name and is used again instead of being saved twice.
        const auto isOther = [&](const std::string& own) {
            const auto motive = FindMotive(own);
            return motive && !MotivePresetsEqual(*GetMotivePreset(m_store, *motive), preset);
        };
        const std::string newName = MakeNameUnique(name, isOther);
        if (!FindMotive(newName)) SaveUserMotivePreset(m_store, preset, newName);
        // Looked up anew, because the number follows from the place in the list of names, which
        // saving may have changed. If the motive still isn't there, the frame becomes user
        // defined.
        return static_cast<uint8_t>(FindMotive(newName).value_or(kUserDefinedMotive));
    }
    std::optional<int> FindMotive(const std::string& name) const {
        const std::vector<std::string> names = GetStoredMotiveNames(m_store);
        const auto found = std::ranges::find(names, name);
        if (found == names.end()) return std::nullopt;
        return kFirstStoredMotive + static_cast<int>(found - names.begin());
    }

    const ResourceFile& m_source;
    ResourceFile& m_store;
    // Here, by those there.
    std::map<std::string, std::string> m_masks;
    std::map<std::pair<std::string, int32_t>, std::optional<int32_t>> m_films;
    std::map<uint8_t, uint8_t> m_motives;
};

}  // namespace

// Answers how many sets were added, which may be 0. No value means that the source didn't open, or
// that a part, a set, its picture or the batch couldn't be stored.
std::optional<int> ImportFrameSets(ResourceFile& store, FourCharCode type,
                                   const std::string& path) {
    ResourceFile source;
    if (!source.OpenReadOnly(path)) return {};
    ResourceBatch batch(store);
    ImportedParts parts(source, store);
    int imported = 0;
    const int count = CountResources(source, type);
    // Indexes begin at 1. A set that can't be read is passed over and not counted, whereas a
    // failure to store ends the import.
    for (int index = 1; index <= count; ++index) {
        const auto sourceId = GetResourceIdByIndex(source, type, index);
        auto frames = sourceId ? ReadFrameSet(source, type, *sourceId) : std::nullopt;
        if (!frames) continue;
        for (FrameSettings& frame : *frames)
            if (!parts.BringPartsOf(frame)) return {};
        const int32_t id = NextResourceId(store, type);
        std::string name = GetResourceName(source, type, *sourceId).value_or("");
        // The set's new number tells it apart from the one that already has this name.
        if (FindResourceByName(store, type, name))
            name = ExtendResourceName(name, std::to_string(id));
        if (!AddResource(store, type, id, EncodeFrameSet(*frames), name) ||
            !StorePictureOfFrameSet(store, type, id,
                                    ReadPictureOfFrameSet(source, type, *sourceId)))
            return {};
        ++imported;
    }
    if (!batch.Commit()) return {};
    return imported;
}

}  // namespace qm
