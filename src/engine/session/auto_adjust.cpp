/*
 * Measures a picture and sets the levels and the saturation of six hues of a frame from it, or
 * puts such values back to their defaults. The interactive functions take their pixels from the
 * open preview, while the one for a whole image reads and develops a picture of its own, and both
 * then go through the same helpers. Levels come before saturation, because the hues are measured
 * on a picture rendered with the frame's corrections. Settings, the frame list, the master tone
 * record and the current image are shared global state that these functions read and partly
 * change.
 */
#include "engine/session/auto_adjust.h"

#include <algorithm>

#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/frames/tone_points.h"
#include "engine/frames/view_records.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/preview/bitmap_statistics.h"
#include "engine/preview/developed_picture.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/preview_picture.h"
#include "engine/proof/soft_proof.h"
#include "engine/selective/hue_saturation.h"
#include "engine/session/find_frames.h"
#include "engine/session/frame_edits.h"
#include "engine/settings/auto_contrast.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"

namespace qm {
namespace {

constexpr int kAdjustingText = 16014, kFindingFrames = 16060;
constexpr uint8_t kAllColorChannels = 7;
constexpr uint8_t kMasterMask = 1;
constexpr SIZE kMeasuredSize{1000, 1000};  // without a remembered preview

// The pixels of a picture as the gradation of a frame gets them.
struct GradationInput {
    // Picks the pixels to be counted: a one-colour rendering if the frame has one, otherwise the
    // base. Inverting needs pixels of its own, so the base is duplicated first and the caller's
    // bitmap stays as it was.
    GradationInput(const PreviewPicture& picture, const PackedDib& base, const FrameSettings& frame)
        : own(RenderOneColorBase(picture, frame)), isOneColor(static_cast<bool>(own)) {
        // Line art is inverted behind its gradation.
        const bool isInverted = frame.invert && frame.bitsPerChannel != 1;
        if (isInverted) {
            if (!isOneColor) own = DuplicateDib(base);
            InvertDib(own);
        }
        pixels = own ? &own : &base;
    }
    // `pixels` may point to `own` in the same object, so a copy would still point into the one it
    // was made from.
    GradationInput(const GradationInput&) = delete;

    // For a one-colour picture the grey counts are replaced by those of the mean, so the result
    // doesn't depend on how grey is mixed.
    LevelHistograms CountLevels(const FramePixels& place) const {
        LevelHistograms histograms = CountDibRectHistograms(*pixels, place);
        // The person's way of mixing grey has no part in it.
        if (isOneColor)
            histograms.counts[LevelHistograms::kGrey] = histograms.counts[LevelHistograms::kMean];
        return histograms;
    }

    PackedDib own;
    bool isOneColor;  // of the picture's colours
    const PackedDib* pixels;
};

// Counts the levels inside the frame, less the inset from the settings, and lets the engine's
// calculation write its results into `frame`. The answer is that of the calculation; callers that
// only want the values where they can be had ignore it.
bool AdjustLevels(const PreviewPicture& picture, const PackedDib& base,
                  const PreviewGeometry& geometry, const AutoAdjustOptions& options,
                  FrameSettings& frame) {
    const GeneralSettings& settings = gGeneralSettings;
    const FramePixels place(frame, geometry, settings.autoAutoFrameInset);
    const GradationInput gradation(picture, base, frame);
    AutoLevelsInput input;
    input.levelsOnly = options.levelsOnly;
    input.fromCamera = gCurrentImage.isCameraRaw;
    input.transparent = gOriginalKind.transparent;
    input.fullToneRange = gCurrentImage.isDeep;
    // The option turns the setting round: with the setting on, the cast is kept unless
    // `invertsCast` is given, and with the setting off it is kept only if it is given.
    const bool keepsCast = (settings.autoNoColourCaseRemove != 0) != options.invertsCast;
    input.cast = GetImageTypeFlags(gPreferenceFile, frame.imageType, keepsCast);
    if (options.followsColors && !gradation.isOneColor) {
        // The function holds references to locals of this call, so `input` must not be kept beyond
        // it.
        input.measureColor = [&](int low, int high, bool byGreyValue) {
            return AverageDibRectColorInRange(*gradation.pixels, place, low, high, byGreyValue);
        };
    }
    return ComputeAutoLevels(gradation.CountLevels(place), input, settings, gPreferenceFile, frame);
}

// The picture may be shown in single channels, or in the colours of the output: what counts is the
// frame with its corrections.
HueColorfulness MeasureHues(const PreviewPicture& picture, const PreviewGeometry& geometry,
                            const FrameSettings& frame) {
    const FramePixels place(frame, geometry, gGeneralSettings.autoAutoFrameInset);
    return ComputeHueSectorColorfulness(
        CountDibRectChromaHistograms(RenderPreviewPicture(picture, frame), place));
}

// Old values are cleared first, so without a measurement the frame ends with no adjustment instead
// of a stale one.
void AdjustSaturation(std::optional<HueColorfulness> measured, FrameSettings& frame) {
    const auto strength = static_cast<int8_t>(gGeneralSettings.internalAutoSatStrength);
    frame.globalColorValues = {};
    if (measured) frame.globalColorValues = ComputeSixColorAdjustments(*measured, strength);
}

void ShowAdjusted(const FrameSettings& frame) {
    UpdatePreview(frame);
    TheSessionView().FrameChanged();
}

// Puts the input and output limits back to the full range from 0 to 255 and takes out middle and
// grey balance. The contrast goes only if automatic contrast is in force for this kind of
// original; otherwise the block keeps its value.
void ResetAutoValuesOf(ToneChannelBlock& block) {
    block.compressionShadow = 0;
    block.compressionHighlight = 255;
    block.minimumOutput = 0;
    block.maximumOutput = 255;
    block.shadowPoint = 0;
    block.highlightPoint = 255;
    block.middle = 0;
    block.logarithmicMiddle = 0;
    block.greyBalance = {};
    if (GetAutoContrastForOriginal() != 0) block.contrast = 0;
}

// The size in which the preview was shown last, but no more than the picture has.
SIZE FindMeasuredSize() {
    SIZE size = kMeasuredSize;
    if (const auto parameters = ReadPreviewParamRecord(gSessionFile)) {
        const RECT& preview = parameters->preview;
        size = {preview.right - preview.left, preview.bottom - preview.top};
    }
    const ImageInfo& info = gCurrentImage.info.info;
    // The inner maximum keeps the upper limit at 1 or more, since a clamp whose upper limit is
    // below its lower one is undefined. A preview of 1200 by 800 for an image of 900 by 1000 gives
    // 900 by 800: each side is limited by itself.
    return {std::clamp<int32_t>(size.cx, 1, std::max<int32_t>(info.width, 1)),
            std::clamp<int32_t>(size.cy, 1, std::max<int32_t>(info.height, 1))};
}

// Those that belong neither to the tones nor to the place of a frame.
void ResetColorCorrections(FrameSettings& frame, const FrameSettings& defaults) {
    frame.globalColorChannels = kAllColorChannels;
    frame.globalColorOffsets = {};
    frame.luminanceSmoothing = 0;
    frame.pictureExposure = 0;
    frame.pictureTemperature = 0;
    frame.pictureSaturation = 0;
    frame.colorNoiseReduction = 0;
    frame.dustMode = 0;
    frame.globalColorValues = {};
    frame.colorLayerCount = defaults.colorLayerCount;
    frame.colorLayerCurrent = defaults.colorLayerCurrent;
    frame.colorLayers = defaults.colorLayers;
    frame.dustSetCount = defaults.dustSetCount;
    frame.dustSetCurrent = defaults.dustSetCurrent;
    frame.dustSets = defaults.dustSets;
    SelectChannels(frame.imageKind == kColorImageKind ? kAllColorTones : kMasterMask);
}

}  // namespace

// Works on the first frame of the list and needs a preview. With `levelsOnly` the preview and the
// view aren't refreshed, which is then left to the caller.
bool ComputeAutoLevels(const AutoAdjustOptions& options) {
    if (!HasPreview() || gFrameList.empty()) return false;
    FrameSettings& frame = gFrameList.front();
    if (!AdjustLevels(CurrentPreviewPicture(), PreviewBase(), GetPreviewGeometry(), options, frame))
        return false;
    // Must follow the levels, since the hues are measured on a rendering that already includes
    // them.
    if (gGeneralSettings.autoUseACR) ComputeAutoSaturation(frame, true);
    if (!options.levelsOnly) ShowAdjusted(frame);
    return true;
}

// Answers nothing without a preview. The base is counted as the gradation gets it, the finished
// picture with all corrections, both over the whole frame without an inset. The displayed bitmap
// is used directly when it shows plain colours and no soft proof, which saves a rendering.
std::optional<LevelHistograms> ComputePreviewHistograms(const FrameSettings& frame,
                                                        MeasuredPicture measured) {
    if (!HasPreview()) return std::nullopt;
    const PreviewPicture& picture = CurrentPreviewPicture();
    const FramePixels place(frame, GetPreviewGeometry(), 0);
    if (measured == MeasuredPicture::kBase)
        return GradationInput(picture, PreviewBase(), frame).CountLevels(place);
    // The display may show single channels, or the colours of the output or of a print.
    if (GetPreviewColors() == PreviewColors{} && !TheSoftProof().IsSoftProofActive())
        return CountDibRectHistograms(PreviewDisplay(), place);
    return CountDibRectHistograms(RenderPreviewPicture(picture, frame), place);
}

// Works on a copy, so the caller's frame keeps its levels. Without a preview the copy comes back
// unchanged.
FrameSettings MeasureChannelLevels(const FrameSettings& frame) {
    FrameSettings measured = frame;
    if (HasPreview()) {
        AdjustLevels(CurrentPreviewPicture(), PreviewBase(), GetPreviewGeometry(),
                     {.levelsOnly = true}, measured);
    }
    return measured;
}

// With `measure` false, or without a preview, this only clears the six hues.
void ComputeAutoSaturation(FrameSettings& frame, bool measure) {
    frame.globalColorValues = {};
    if (measure && HasPreview()) AdjustSaturation(MeasureHueSectorColorfulness(frame), frame);
}

std::optional<HueColorfulness> MeasureHueSectorColorfulness(FrameSettings frame) {
    if (!HasPreview()) return {};
    // The frame is passed by value, so this clears only the copy. Otherwise an earlier adjustment
    // would be part of what is measured and would influence the next one.
    frame.globalColorValues = {};
    return MeasureHues(CurrentPreviewPicture(), GetPreviewGeometry(), frame);
}

// Resets the master record as well as the tone blocks that the frame uses, so that the two don't
// disagree. The hues are cleared only under the setting that also makes the automatic adjustment
// fill them.
void ResetAutoValues() {
    FrameSettings& frame = CurrentFrame();
    ResetAutoValuesOf(WritableMasterToneRecord());
    for (ToneChannelBlock& block : TonesInUse(frame)) ResetAutoValuesOf(block);
    if (gGeneralSettings.autoUseACR) frame.globalColorValues = {};
    ShowAdjusted(frame);
}

// A full reset empties the frame list and replaces the current frame and the stored defaults. The
// other kinds keep the frame's place and reset its colour corrections and the tone blocks of the
// selected channels; one of them also resets the scale.
void ResetFrameCorrections(Reset reset) {
    const bool full = reset == Reset::kAll;
    while (full && RemoveHeadFrame(gFrameList)) {
    }
    // Taken only after the frames have been removed, so the reference can't belong to one that is
    // gone.
    FrameSettings& frame = CurrentFrame();
    ForgetCloning(frame);
    FrameSettings defaults;
    InitFrameSettings(defaults, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    // The master tone is remembered before the next line overwrites it.
    RememberMasterTone();
    WritableMasterToneRecord() = defaults.toneBlocks[kMasterTone];
    if (full) {
        WritableDefaultFrameSettings() = defaults;
        frame = defaults;
        ClampFrameToScanArea(frame, gFrameSource);
    } else {
        frame.colorMatrix = defaults.colorMatrix;
        frame.saturation = defaults.saturation;
        frame.saturationCompanion = {};
        frame.sixColorTable = {};
        frame.selectiveKind = kSixColors;
        frame.twelveColorTable = {};
        frame.maskName = {};
        for (size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
            // Each bit of the selection stands for one tone block: a selection of 5 resets blocks
            // 0 and 2 and leaves the others as they are. The shift binds more tightly than the
            // `&`.
            if (gChannelSelection >> channel & 1) frame.toneBlocks[channel] = gMasterToneRecord;
        }
        if (reset == Reset::kCorrectionsAndScale) {
            frame.scaleX = gDefaultFrameSettings.scaleX;
            frame.scaleY = gDefaultFrameSettings.scaleY;
            KeepSourcePixels(frame, gFrameSource);
        }
    }
    ResetColorCorrections(frame, defaults);
    if (full) {
        RefreshPreviewFromStore();
        TheSessionView().FrameListChanged();
    }
    ShowAdjusted(frame);
}

// Does the same as the interactive adjustment without an open preview, on a picture about as large
// as the one shown last. An unprocessed frame is left alone and counts as success. False means
// that the picture couldn't be read or rendered; levels that couldn't be computed aren't treated
// as a failure.
bool ApplyAutoAdjustToImage(FrameSettings& frame) {
    if (IsUnprocessed(frame)) return true;
    PreviewGeometry geometry;
    geometry.imageWidth = gCurrentImage.width;
    geometry.imageHeight = gCurrentImage.height;
    const SIZE size = FindMeasuredSize();
    geometry.area = {0, 0, size.cx, size.cy};

    PreviewPicture picture;
    if (ReadDevelopedPicture(geometry.VisiblePart(), size, picture) != kNoImageError) return false;
    PackedDib pixels = CreateDib(size);
    if (!pixels || !RenderPreviewBase(picture, &frame, GetDibRows(pixels))) return false;
    AdjustLevels(picture, pixels, geometry, {}, frame);
    if (!gGeneralSettings.autoUseACR) return true;

    // Cleared before the measurement, because the picture is rendered with this frame and old hue
    // values would be measured along with it.
    frame.globalColorValues = {};
    AdjustSaturation(MeasureHues(picture, geometry, frame), frame);
    return true;
}

// Runs the automatic steps for a batch: first the frame is placed on the slide, then its levels
// and colours are adjusted, as the settings ask. True also when there is nothing to do; false when
// the film base or the picture can't be measured.
bool RunAutoAdjust(FrameSettings& frame) {
    if (!gGeneralSettings.saveFileBatch) return true;
    // Several frames were placed by the person, or found before.
    const bool findsSlide = gGeneralSettings.autoFrameWithADF && gFrameList.size() < 2;
    const bool adjusts = gGeneralSettings.autoWithADF != 0;
    if (!findsSlide && !adjusts) return true;
    const ProgressScope progress(findsSlide ? kFindingFrames : kAdjustingText, 0, false);
    // If no place is found, the frame stays where it is and the adjustment still runs.
    if (const auto placed = findsSlide ? PlaceFrameOnSlide(frame) : std::nullopt) {
        frame = *placed;
        // What was measured with the mount says nothing about the film.
        if (IsFilmMeasured()) ForgetFilmMeasurements(frame);
        // Has to come after the frame has its new place and the old measurements are forgotten,
        // and before the adjustment.
        if (!MeasureNewFilmBase(frame)) return false;
    }
    return !adjusts || ApplyAutoAdjustToImage(frame);
}

}  // namespace qm
