// The automatic adjustment: measures a frame on the preview, or on a small picture made for it, and
// sets its tones; and the ways back. The control palette, dialogs, batches and jobs call it.
#pragma once

#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/selective/hue_saturation.h"
#include "engine/tone/auto_levels.h"

namespace qm {

struct AutoAdjustOptions {
    // Only shadow and highlight points, one pair for each channel: for removing a colour cast.
    bool levelsOnly = false;
    // The person holds Shift: the preference for keeping colour casts is turned round.
    bool invertsCast = false;
    // They hold Ctrl: the points follow the colours of the brightest and darkest places.
    bool followsColors = false;
};
// The current frame, on the preview. False, and the tones as they were, without a preview.
bool ComputeAutoLevels(const AutoAdjustOptions& options);

// How often each level occurs in a frame on the preview, in the pixels that the automatic levels
// measure. Nothing without a preview.
enum class MeasuredPicture { kBase, kCorrected };
std::optional<LevelHistograms> ComputePreviewHistograms(const FrameSettings& frame,
                                                        MeasuredPicture measured);
// The frame with the shadow and highlight points that the automatic levels give to each colour of
// its own.
FrameSettings MeasureChannelLevels(const FrameSettings& frame);

// Sets the frame's saturation by hue: to none, or as its colours on the preview ask for.
void ComputeAutoSaturation(FrameSettings& frame, bool measure);
// How colourful each hue of the frame is without that correction, for
// `ComputeSixColorAdjustments`; nothing without a preview.
std::optional<HueColorfulness> MeasureHueSectorColorfulness(FrameSettings frame);

// Takes back what the automatic levels have set in the current frame.
void ResetAutoValues();
// `kAll`: the current frame becomes the whole image with default settings, and all others go.
enum class Reset { kCorrections, kCorrectionsAndScale, kAll };
void ResetFrameCorrections(Reset reset);

// Adjusts a frame of the current image without showing it. False when the image can't be read.
bool ApplyAutoAdjustToImage(FrameSettings& frame);
// The same where the preferences ask for it in batches, and before it the frame's place on a slide.
// True when there was nothing to do.
bool RunAutoAdjust(FrameSettings& frame);

}  // namespace qm
