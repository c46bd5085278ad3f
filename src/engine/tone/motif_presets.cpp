/*
 * Looks up, saves, removes and compares presets of tone and cast settings, each known by a motif
 * number. Numbers from kFirstStoredMotif on stand for records in the store, with IDs from 128 to
 * 255; the built-in ones below are made here. The IDs must follow one another without a gap,
 * because listing stops at the first missing one. Saving and removing keep them so.
 */
#include "engine/tone/motif_presets.h"

#include <algorithm>
#include <array>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr int32_t kFirstId = 128;
constexpr int32_t kLastId = 255;

// The first stored motif has ID 128, the next one 129.
int32_t IdOfMotif(int motif) { return motif - kFirstStoredMotif + kFirstId; }

// Both flags are set even for a value of 0, so the 0 counts: a channel with a contrast of 5
// doesn't match such a preset.
MotivePreset MakeBuiltIn(int contrast, int shadows) {
    MotivePreset preset;
    preset.contrast = static_cast<int16_t>(contrast);
    preset.shadows = static_cast<int16_t>(shadows);
    preset.useContrast = preset.useShadows = 1;
    return preset;
}

// The struct's memory is the record, so a change to its fields changes what is stored. The span
// must not outlive the preset.
std::span<const uint8_t> BytesOf(const MotivePreset& preset) {
    return {reinterpret_cast<const uint8_t*>(&preset), sizeof(preset)};
}

}  // namespace

std::optional<MotivePreset> GetMotivePreset(const ResourceFile& store, int motif) {
    if (motif < 0 || motif == kUserDefinedMotif || motif > kLastStoredMotif) return std::nullopt;
    if (motif >= kFirstStoredMotif) {
        MotivePreset preset;
        if (!ReadResourceRecord(store, kMotifType, IdOfMotif(motif), preset)) return std::nullopt;
        return preset;
    }
    const int contrast = motif == kLandscapeMotif ? 15 : motif == kSkinTonesMotif ? -10 : 0;
    MotivePreset preset = MakeBuiltIn(contrast, motif == kTechnicMotif ? 20 : 0);
    preset.preserveCast = motif == kGoldTonesMotif || motif == kEveningMotif;
    // Removing the cast of one end preserves that of the other.
    preset.preserveShadowCast = motif == kHighlightCastMotif;
    preset.preserveHighlightCast = motif == kShadowCastMotif;
    return preset;
}

std::vector<std::string> GetStoredMotiveNames(const ResourceFile& store) {
    std::vector<std::string> names;
    for (int32_t id = kFirstId; id <= kLastId; ++id) {
        const auto name = GetResourceName(store, kMotifType, id);
        if (!name) break;
        names.push_back(*name);
    }
    return names;
}

bool MotivePresetsEqual(const MotivePreset& a, const MotivePreset& b) {
    // A value counts only where its flag is set in both, so leftovers behind a cleared flag make
    // no difference. Flags are compared as zero or not: 1 equals 2.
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
    // Both ends are included, and an empty range matches.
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
                                      const std::string& name, bool mayReplace) {
    const std::vector<std::string> names = GetStoredMotiveNames(store);
    const auto old = std::ranges::find(names, CutText(name, kLongestRecordName));
    if (old != names.end() && !mayReplace) return MotiveSaveResult::NameTaken;
    // A name that isn't found leaves `old` at the end, which gives the next free ID: 131 after
    // three motifs. With all 128 IDs taken that is 256 and fails, while replacing still works.
    const auto id = static_cast<int32_t>(kFirstId + (old - names.begin()));
    if (id > kLastId) return MotiveSaveResult::Failed;
    return AddResource(store, kMotifType, id, BytesOf(preset), name) ? MotiveSaveResult::Saved
                                                                     : MotiveSaveResult::Failed;
}

bool RemoveUserMotivePreset(ResourceFile& store, int motif) {
    if (motif < kFirstStoredMotif || motif > kLastStoredMotif) return false;
    // All in one step, so that a failure leaves the motifs as they were.
    StoreBatch batch(store);
    int32_t id = IdOfMotif(motif);
    if (!GetResourceName(store, kMotifType, id)) return false;
    // Moves each later motif down by one to close the gap. With 128 to 130 stored, removing 129
    // copies 130 over it, and `id` ends at 130, the spare record to remove. Going upwards, each
    // record is read before it is overwritten.
    for (; id < kLastId; ++id) {
        const auto next = GetMotivePreset(store, id + 1 - kFirstId + kFirstStoredMotif);
        const auto name = GetResourceName(store, kMotifType, id + 1);
        if (!next || !name) break;
        if (!AddResource(store, kMotifType, id, BytesOf(*next), *name)) return false;
    }
    return RemoveResource(store, kMotifType, id) && batch.Commit();
}

CastChoice GetImageTypeFlags(const ResourceFile& store, int motif, bool keepByDefault) {
    switch (motif) {
        case kGoldTonesMotif:
        case kEveningMotif:
            return {.keepAll = true};
        case kHighlightShadowCastMotif:
            return {};
        case kHighlightCastMotif:
            return {.keepShadows = true};
        case kShadowCastMotif:
            return {.keepHighlights = true};
        default:
            break;
    }
    // A motif without a readable record falls through to the caller's default.
    if (motif >= kFirstStoredMotif) {
        if (const auto preset = GetMotivePreset(store, motif)) {
            // The values go by position, so they must keep to the order of the fields in
            // CastChoice.
            return {preset->preserveCast != 0, preset->preserveHighlightCast != 0,
                    preset->preserveShadowCast != 0};
        }
    }
    return {.keepAll = keepByDefault};
}

}  // namespace qm
