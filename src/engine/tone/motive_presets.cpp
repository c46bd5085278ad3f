/*
 * Keeps presets of tone and cast settings under motive numbers. Those from kFirstStoredMotive on
 * lead to records in a resource file, and the built-in ones are computed here; kUserDefinedMotive
 * has no preset. The records fill the IDs from 128 upwards without a hole: GetStoredMotiveNames
 * stops at the first one, SaveUserMotivePreset derives an ID from the place in that list, and
 * RemoveUserMotivePreset closes the hole it makes.
 */
#include "engine/tone/motive_presets.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr int32_t kFirstId = 128;
// Leaves room for 128 stored motives.
constexpr int32_t kLastId = 255;

int32_t IdOfMotive(int motive) { return motive - kFirstStoredMotive + kFirstId; }

// A 0 is a demand here, not a blank: with the flags set, MotivePresetMatchesTones wants exactly
// that contrast and those shadows.
MotivePreset MakeBuiltIn(int contrast, int shadows) {
    MotivePreset preset;
    preset.contrast = static_cast<int16_t>(contrast);
    preset.shadows = static_cast<int16_t>(shadows);
    preset.useContrast = preset.useShadows = 1;
    return preset;
}

// Records hold the struct byte for byte, so its layout is also the stored format. The bytes belong
// to the preset, which has to live as long as the span.
std::span<const uint8_t> BytesOf(const MotivePreset& preset) {
    return {reinterpret_cast<const uint8_t*>(&preset), sizeof(preset)};
}

}  // namespace

std::optional<MotivePreset> GetMotivePreset(const ResourceFile& store, int motive) {
    if (motive < 0 || motive == kUserDefinedMotive || motive > kLastStoredMotive)
        return std::nullopt;
    if (motive >= kFirstStoredMotive) {
        MotivePreset preset;
        if (!ReadResourceRecord(store, kMotiveType, IdOfMotive(motive), preset))
            return std::nullopt;
        return preset;
    }
    const int contrast = motive == kLandscapeMotive ? 15 : motive == kSkinTonesMotive ? -10 : 0;
    MotivePreset preset = MakeBuiltIn(contrast, motive == kTechnicMotive ? 20 : 0);
    preset.preserveCast = motive == kGoldTonesMotive || motive == kEveningMotive;
    // Removing the cast of one end preserves that of the other.
    preset.preserveShadowCast = motive == kHighlightCastMotive;
    preset.preserveHighlightCast = motive == kShadowCastMotive;
    return preset;
}

std::vector<std::string> GetStoredMotiveNames(const ResourceFile& store) {
    std::vector<std::string> names;
    for (int32_t id = kFirstId; id <= kLastId; ++id) {
        const auto name = GetResourceName(store, kMotiveType, id);
        if (!name) break;
        names.push_back(*name);
    }
    return names;
}

bool MotivePresetsEqual(const MotivePreset& a, const MotivePreset& b) {
    // Takes pointers to a flag and its value. Two presets that both leave contrast unused are
    // equal in it, even with 5 in one and 9 in the other; if just one uses it, they differ.
    const auto sameValue = [&](auto flag, auto value) {
        return (a.*flag != 0) == (b.*flag != 0) && (a.*flag == 0 || a.*value == b.*value);
    };
    const auto sameFlag = [&](auto flag) { return (a.*flag != 0) == (b.*flag != 0); };
    return sameValue(&MotivePreset::useContrast, &MotivePreset::contrast) &&
           sameValue(&MotivePreset::useBrightness, &MotivePreset::brightness) &&
           sameValue(&MotivePreset::useHighlights, &MotivePreset::highlights) &&
           sameValue(&MotivePreset::useShadows, &MotivePreset::shadows) &&
           sameFlag(&MotivePreset::preserveCast) &&
           sameFlag(&MotivePreset::preserveHighlightCast) &&
           sameFlag(&MotivePreset::preserveShadowCast);
}

bool MotivePresetMatchesTones(const MotivePreset& preset, const FrameSettings& frame, int first,
                              int last) {
    // `last` is checked too. With `first` above `last` nothing is compared and the answer is true.
    for (int channel = first; channel <= last; ++channel) {
        const ToneChannelBlock& block = frame.toneBlocks[channel];
        if ((preset.useContrast != 0 && block.contrast != preset.contrast) ||
            (preset.useBrightness != 0 && block.brightness != preset.brightness) ||
            (preset.useHighlights != 0 && block.highlightContrast != preset.highlights) ||
            (preset.useShadows != 0 && block.shadowContrast != preset.shadows)) {
            return false;
        }
    }
    return true;
}

MotiveSaveResult SaveUserMotivePreset(ResourceFile& store, const MotivePreset& preset,
                                      const std::string& name, SameName sameName) {
    const std::vector<std::string> names = GetStoredMotiveNames(store);
    const auto old = std::ranges::find(names, CutText(name, kLongestResourceName));
    if (old != names.end() && sameName == SameName::kKeep) return MotiveSaveResult::NameTaken;
    // The place in the list of names gives the ID: a match at place 2 replaces record 130. Without
    // a match the place is the length of the list, so the motive is appended. A full list would
    // give 256, past the last ID.
    const auto id = static_cast<int32_t>(kFirstId + (old - names.begin()));
    if (id > kLastId) return MotiveSaveResult::Failed;
    return AddResource(store, kMotiveType, id, BytesOf(preset), name) ? MotiveSaveResult::Saved
                                                                      : MotiveSaveResult::Failed;
}

bool RemoveUserMotivePreset(ResourceFile& store, int motive) {
    if (motive < kFirstStoredMotive || motive > kLastStoredMotive) return false;
    // All in one step, so that a failure leaves the motives as they were.
    ResourceBatch batch(store);
    int32_t id = IdOfMotive(motive);
    if (!GetResourceName(store, kMotiveType, id)) return false;
    // Closes the hole by copying each following motive one ID down, lowest first, so that none is
    // overwritten before it was copied. Removing 253 of 128 to 255 copies 254 and 255 down and
    // leaves `id` at 255. For the last motive nothing is copied, and its own record goes.
    for (; id < kLastId; ++id) {
        const auto next = GetMotivePreset(store, id + 1 - kFirstId + kFirstStoredMotive);
        const auto name = GetResourceName(store, kMotiveType, id + 1);
        if (!next || !name) break;
        if (!AddResource(store, kMotiveType, id, BytesOf(*next), *name)) return false;
    }
    return RemoveResource(store, kMotiveType, id) && batch.Commit();
}

CastChoice GetImageTypeFlags(const ResourceFile& store, int motive, bool keepByDefault) {
    switch (motive) {
        case kGoldTonesMotive:
        case kEveningMotive:
            return {.keepAll = true};
        case kHighlightShadowCastMotive:
            return {};
        case kHighlightCastMotive:
            return {.keepShadows = true};
        case kShadowCastMotive:
            return {.keepHighlights = true};
        default:
            break;
    }
    // If there is no such record, the choice is the same as for a motive without a rule of its
    // own.
    if (motive >= kFirstStoredMotive) {
        if (const auto preset = GetMotivePreset(store, motive)) {
            // Initialised by position: the order has to match the fields of CastChoice.
            return {preset->preserveCast != 0, preset->preserveHighlightCast != 0,
                    preset->preserveShadowCast != 0};
        }
    }
    return {.keepAll = keepByDefault};
}

}  // namespace qm
