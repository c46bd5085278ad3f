/*
 * Carries tones over when a frame turns from colour to grey or back: ChangeImageKind sets the new
 * kind first, since CopyTones reads it to choose the channels to fill, and then puts back curves
 * that the frame already had for that kind.
 */
#include "engine/tone/image_kind.h"

#include <algorithm>

#include "engine/frames/frame_settings.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/tone_points.h"
#include "engine/tone/gradation_presets.h"

namespace qm {

void CopyTones(const FrameSettings& from, FrameSettings& to) {
    const bool isColor = to.imageKind == kColorImageKind;
    to.toneBlocks = from.toneBlocks;
    if (isColor == (from.imageKind == kColorImageKind)) return;
    std::ranges::fill(TonesInUse(to), from.toneBlocks[isColor ? kMasterTone : kGreenTone]);
}

void ChangeImageKind(FrameSettings& frame, int32_t kind) {
    if (frame.imageKind == kind) return;
    const FrameSettings before = frame;
    frame.imageKind = kind;
    const auto hasSetPoints = [](const ToneChannelBlock& block) {
        return block.shadowPoint != 0 || block.highlightPoint != 255;
    };
    if (std::ranges::any_of(TonesInUse(frame), hasSetPoints)) return;
    CopyTones(before, frame);
    // A curve file gives one to both kinds, but no set points.
    const uint8_t channels = kind == kColorImageKind ? kAllColorTones : 1 << kMasterTone;
    // CopyTones has overwritten these curves, so they come from the state before. The set points
    // it copied stay.
    if (!HasGradation(before, GradationPreset(), channels))
        ApplyGradationPreset(before.toneBlocks, frame);
}

}  // namespace qm
