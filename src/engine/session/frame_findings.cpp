#include "engine/session/frame_findings.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/frames/settings_sets.h"
#include "engine/frames/tone_points.h"
#include "engine/session/frame_edits.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/motive_presets.h"

namespace qm {
namespace {

struct Channels {
    int first;
    int last;
};
Channels EditedChannels(const FrameSettings& frame) {
    if (frame.imageKind == kColorImageKind) return {kRedTone, kBlueTone};
    return {kMasterTone, kMasterTone};
}
std::span<const ToneChannelBlock> EditedTones(const FrameSettings& frame) {
    const Channels channels = EditedChannels(frame);
    return std::span(frame.toneBlocks).subspan(channels.first, channels.last - channels.first + 1);
}

bool IsAnySet(const auto& values) {
    return std::ranges::any_of(values, [](auto value) { return value != 0; });
}

bool IsCurveChanged(const ToneChannelBlock& block) {
    // The straight curve as the gradation dialog counts it, in percent of black.
    constexpr int kStraight[] = {100, 87, 75, 50, 25, 12, 0};
    const auto percent = [](int level) { return std::lround((255 - level) / 2.55); };
    for (int k = 0; k < static_cast<int>(std::size(kStraight)); ++k) {
        const TonePoint point = ComputeTonePoint(k, block.outputs[k], block.inputs[k], block);
        if (percent(block.inputs[k]) != kStraight[k] || percent(point.value) != kStraight[k]) {
            return true;
        }
    }
    return false;
}

bool IsRangeChanged(const ToneChannelBlock& block, const GeneralSettings& settings) {
    return block.shadowPoint != 0 || block.highlightPoint != 255 ||
           block.minimumOutput != settings.internalTarget[0] ||
           block.maximumOutput != settings.internalTarget[1] ||
           block.compressionShadow != settings.internalRange[0] ||
           block.compressionHighlight != settings.internalRange[1];
}

bool AreBalanceValuesSet(const FrameSettings& frame) {
    constexpr int kValues = 5;
    const Channels channels = EditedChannels(frame);
    for (int channel = channels.first; channel <= channels.last; ++channel) {
        const auto values = std::span(frame.globalColorOffsets)
                                .subspan(channel * FrameSettings::kGlobalColorStep, kValues);
        if (IsAnySet(values)) return true;
    }
    return false;
}

// Whether the channels have the same end points where the motive keeps no cast.
bool AreEndsShared(std::span<const ToneChannelBlock> tones, const CastChoice& cast) {
    return std::ranges::all_of(tones, [&](const ToneChannelBlock& block) {
        const bool sameShadow = block.shadowPoint == tones[0].shadowPoint;
        const bool sameHighlight = block.highlightPoint == tones[0].highlightPoint;
        if (cast.keepAll) return sameShadow && sameHighlight;
        if (cast.keepHighlights) return sameHighlight;
        return !cast.keepShadows || sameShadow;
    });
}

bool MatchesMotive(const FrameSettings& frame, int motive, const ResourceFile& motives,
                   const GeneralSettings& settings, bool isTransparent) {
    const auto preset = GetMotivePreset(motives, motive);
    if (!preset) return false;
    if (motive == kStandardMotive) return true;
    const CastChoice cast =
        GetImageTypeFlags(motives, motive, settings.autoNoColourCaseRemove != 0);
    const std::span<const ToneChannelBlock> tones = EditedTones(frame);
    if (tones.size() > 1 && !AreEndsShared(tones, cast)) return false;
    if (motive >= kFirstStoredMotive) {
        const Channels channels = EditedChannels(frame);
        return MotivePresetMatchesTones(*preset, frame, channels.first, channels.last);
    }
    // Automatic contrast has its own values, except for the two motives that are made of them.
    const bool hasOwnContrast = motive == kLandscapeMotive || motive == kSkinTonesMotive;
    const bool anyContrast = !hasOwnContrast && (isTransparent ? settings.autoContrastTransp
                                                               : settings.autoContrast) != 0;
    return std::ranges::all_of(tones, [&](const ToneChannelBlock& block) {
        return block.shadowContrast == preset->shadows &&
               (anyContrast || block.contrast == preset->contrast) &&
               (motive != kSnowMotive || block.shadowPoint == 0) &&
               (motive != kNightMotive || block.highlightPoint == 255);
    });
}

}  // namespace

void UpdateFrameModifiedFlags(FrameSettings& frame, const GeneralSettings& settings) {
    const bool isTableSet = frame.selectiveKind == kSixColors ? IsAnySet(frame.sixColorTable)
                                                              : IsAnySet(frame.twelveColorTable);
    const bool isSaturationSet =
        !std::ranges::equal(frame.saturation, settings.internalSaturation,
                            [](uint8_t a, int8_t b) { return static_cast<int8_t>(a) == b; });
    frame.selectiveColorChanged = isTableSet || isSaturationSet ||
                                  IsAnySet(frame.saturationCompanion) ||
                                  IsAnySet(frame.globalColorValues);
    const std::span<const ToneChannelBlock> tones = EditedTones(frame);
    frame.curvesChanged = std::ranges::any_of(tones, IsCurveChanged);
    frame.rangesChanged = std::ranges::any_of(
        tones, [&](const ToneChannelBlock& block) { return IsRangeChanged(block, settings); });
    frame.globalColorChanged = AreBalanceValuesSet(frame);
}

uint8_t MatchMotivePreset(const FrameSettings& frame, const ResourceFile& motives,
                          const GeneralSettings& settings, bool isTransparent) {
    if (MatchesMotive(frame, frame.imageType, motives, settings, isTransparent)) {
        return frame.imageType;
    }
    const Channels channels = EditedChannels(frame);
    for (int motive = 0; motive <= kLastStoredMotive; ++motive) {
        const auto preset = GetMotivePreset(motives, motive);
        if (preset && MotivePresetMatchesTones(*preset, frame, channels.first, channels.last)) {
            return static_cast<uint8_t>(motive);
        }
        if (!preset && motive >= kFirstStoredMotive) break;
    }
    return kStandardMotive;
}

std::optional<int32_t> MatchSettingsSet(const ResourceFile& store, const FrameSettings& frame) {
    const int count = CountResources(store, kSettingsSetType);
    // Sets hold no development, so none says how such a picture looks.
    if (count == 0 || gFrameSource.isDeveloped) return std::nullopt;
    const FrameList current = AsUsedHere({frame});
    for (int index = 1; index <= count; ++index) {
        const auto id = GetResourceIdByIndex(store, kSettingsSetType, index);
        FrameSettings chosen = frame;
        if (id && LoadSettingsSet(store, *id, chosen, GeometryFrom::kFrame, gFrameSource) &&
            AsUsedHere({chosen}) == current)
            return id;
    }
    return std::nullopt;
}

}  // namespace qm
