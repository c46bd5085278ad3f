/*
 * Interprets a frame's sharpening code and keeps the fields that depend on it in step. Small tests
 * sort the codes into groups, and the functions that compare, reset or copy settings use these
 * groups to decide which fields count, so a new code has to be placed in them first.
 * `SharpenSettings::FromFrame` turns a frame into limited values for the row filters, and
 * `FromJob` adds the case of unprocessed images.
 */
#include "engine/sharpen/sharpen_settings.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "engine/frames/image_job.h"

namespace qm {
namespace {

constexpr double kCentimetresPerInch = 2.54;

bool HasUsmValues(SharpenMode mode) {
    return mode == SharpenMode::Usm || mode == SharpenMode::UsmDescreen ||
           mode == SharpenMode::GrainUsm;
}

// Rows that the frame's filter needs above and below each row: 1 to 3.
int GetFilterMarginRows(const FrameSettings& frame) {
    const SharpenMode mode = GetSharpenMode(frame);
    if (IsGrainMode(mode)) return 3;
    if (mode != SharpenMode::Usm && mode != SharpenMode::UsmDescreen && !IsAutoSharpenMode(mode)) {
        return 1;
    }
    // Matrix 1 gives 2 rows and matrix 2 gives 3; any other value falls back to 1, so the result
    // stays within the range that `radius` promises.
    return frame.usmMatrix == 1 || frame.usmMatrix == 2 ? frame.usmMatrix + 1 : 1;
}

}  // namespace

// The code is not checked. One outside the enumeration belongs to none of the groups tested below.
SharpenMode GetSharpenMode(const FrameSettings& frame) {
    return static_cast<SharpenMode>(frame.sharpenMode);
}

// Two ranges, because the grain codes 7 and 8 lie between them. Both depend on the numeric order
// of the enumeration.
bool IsAutoSharpenMode(SharpenMode mode) {
    return (mode >= SharpenMode::AutoSharpenLess && mode <= SharpenMode::AutoSharpenMore) ||
           (mode >= SharpenMode::AutoSharpenLess1 && mode <= SharpenMode::AutoSharpenMore2);
}

bool IsDescreenMode(SharpenMode mode) {
    return mode == SharpenMode::Descreen || mode == SharpenMode::UsmDescreen ||
           (mode >= SharpenMode::AutoDescreenIntense &&
            mode <= SharpenMode::AutoDescreenRetainText);
}

bool HasScreenFrequency(SharpenMode mode) {
    return mode == SharpenMode::Descreen || mode == SharpenMode::UsmDescreen;
}

bool IsGrainMode(SharpenMode mode) {
    return mode == SharpenMode::Grain || mode == SharpenMode::GrainUsm;
}

// The three descreening switches are rewritten on every call, so none is left over from the former
// mode: in the order below, `UsmDescreen` gives on, on, off and `AutoDescreen` on, off, on.
// Unsharp and grain values and the ruling stay as they were.
void ChooseSharpenMode(FrameSettings& frame, SharpenMode mode) {
    frame.sharpenMode = uint8_t(mode);
    frame.descreenAfterScan = IsDescreenMode(mode);
    frame.sharpenAfterDescreen = mode == SharpenMode::UsmDescreen;
    frame.descreenAutomatic = IsDescreenMode(mode) && !HasScreenFrequency(mode);
    if (mode == SharpenMode::AutoDescreenIntense || mode == SharpenMode::AutoDescreen) {
        frame.descreenSmallWindow = mode == SharpenMode::AutoDescreen;
        frame.retainEdges = 0;
    } else if (mode == SharpenMode::AutoDescreenRetainText) {
        frame.retainEdges = frame.retainText = 1;
        frame.descreenSensitivity = frame.descreenAdaptation = 50;
    }
}

// Stops at the first difference. `GrainUsm` looks at both the unsharp and the grain values; the
// automatic modes belong to none of the three groups, so for them the answer is false.
bool HasChangedSharpenSettings(const FrameSettings& frame, const FrameSettings& defaults) {
    const SharpenMode mode = GetSharpenMode(frame);
    const auto differs = [&](auto... members) {
        return ((frame.*members != defaults.*members) || ...);
    };
    using F = FrameSettings;
    return (HasUsmValues(mode) &&
            differs(&F::usmThreshold, &F::usmIntensity, &F::usmOversharpen, &F::usmSharpenUpTo,
                    &F::usmLightContour, &F::usmDarkContour, &F::usmShadowsSoft, &F::usmMatrix)) ||
           (HasScreenFrequency(mode) && differs(&F::screenFrequency)) ||
           (IsGrainMode(mode) && differs(&F::grainIntensity, &F::grainThreshold, &F::grainExtra));
}

// Unsharp and grain values return to the defaults only if the mode uses them, while the
// descreening values are set to fixed numbers in every mode. The mode and its switches are kept.
void ResetSharpenSettings(FrameSettings& frame, const FrameSettings& defaults) {
    const SharpenMode mode = GetSharpenMode(frame);
    const auto reset = [&](auto... members) { ((frame.*members = defaults.*members), ...); };
    using F = FrameSettings;
    if (HasUsmValues(mode)) {
        reset(&F::usmThreshold, &F::usmIntensity, &F::usmOversharpen, &F::usmSharpenUpTo,
              &F::usmLightContour, &F::usmDarkContour, &F::usmShadowsSoft, &F::usmMatrix);
    }
    if (IsGrainMode(mode)) reset(&F::grainIntensity, &F::grainThreshold, &F::grainExtra);
    frame.descreenSensitivity = frame.descreenAdaptation = 50;
    frame.retainEdges = frame.retainText = 0;
    frame.screenFrequency = kMagazineRuling;
    frame.screenFrequencyNorm = 0;
}

// The groups follow the mode of `from`, not that of `to`. Copying from a `Grain` frame to a `Usm`
// frame switches the latter to `Grain` but leaves its unsharp values in place.
void CopySharpenSettings(const FrameSettings& from, FrameSettings& to) {
    const SharpenMode mode = GetSharpenMode(from);
    const auto copy = [&](auto... members) { ((to.*members = from.*members), ...); };
    using F = FrameSettings;
    copy(&F::sharpenMode, &F::descreenAfterScan, &F::sharpenAfterDescreen, &F::descreenAutomatic);
    if (HasUsmValues(mode)) {
        copy(&F::usmThreshold, &F::usmIntensity, &F::usmOversharpen, &F::usmSharpenUpTo,
             &F::usmLightContour, &F::usmDarkContour, &F::usmShadowsSoft, &F::usmMatrix);
    }
    if (IsGrainMode(mode)) copy(&F::grainIntensity, &F::grainThreshold, &F::grainExtra);
    if (IsDescreenMode(mode)) {
        copy(&F::screenFrequency, &F::screenFrequencyNorm, &F::descreenDialogResolution,
             &F::descreenSmallWindow, &F::descreenWindow, &F::descreenSensitivity,
             &F::descreenAdaptation, &F::retainEdges, &F::retainText);
    }
}

// Looks at the last parentheses only. "Print (60 lpcm)" gives 60 * 2.54 + 0.5 = 152.9, rounded
// down to 152. Without a known unit the result is 0, even if there is a number.
int ParseScreenFrequency(std::string_view presetName) {
    const size_t open = presetName.rfind('(');
    const size_t close = presetName.rfind(')');
    if (open == presetName.npos || close == presetName.npos || close < open) return 0;
    const std::string_view inside = presetName.substr(open + 1, close - open - 1);
    int number = 0;
    // Reading stops after the digits. With no number at the start, or one too large for `int`,
    // `number` keeps its 0, so the error code need not be looked at.
    std::from_chars(inside.data(), inside.data() + inside.size(), number);
    const auto has = [&](std::string_view unit) { return inside.find(unit) != inside.npos; };
    double ruling = 0;
    if (has("lpi") || has("dpi")) {
        ruling = number;
    } else if (has("lpcm") || has("dpcm")) {
        ruling = std::floor(number * kCentimetresPerInch + 0.5);
    }
    // A negative number becomes 0, and a large one is held at 32767.
    return int(std::clamp<double>(ruling, 0, std::numeric_limits<int16_t>::max()));
}

SharpenSettings SharpenSettings::FromFrame(const FrameSettings& frame, bool isNegative) {
    const auto percent = [](int value) { return std::clamp(value, 0, 100); };
    SharpenSettings settings;
    settings.mode = GetSharpenMode(frame);
    settings.threshold = percent(frame.usmThreshold);
    settings.intensity = std::clamp<int>(frame.usmIntensity, 0, 500);
    settings.sharpenUpTo = percent(frame.usmSharpenUpTo);
    settings.oversharpen = percent(frame.usmOversharpen);
    settings.lightContour = percent(frame.usmLightContour);
    settings.darkContour = percent(frame.usmDarkContour);
    settings.radius = GetFilterMarginRows(frame);
    settings.shadowsSoft = frame.usmShadowsSoft != 0;
    settings.isNegative = isNegative;
    settings.grainThreshold = percent(frame.grainThreshold);
    settings.grainIntensity = percent(frame.grainIntensity);
    return settings;
}

SharpenSettings SharpenSettings::FromJob(const ImageJob& job) {
    SharpenSettings settings = FromFrame(job.frame, job.settings.internalNegative != 0);
    // Only the mode changes. The radius still follows the frame's own mode, but `SharpenStage`
    // takes it up only in the unsharp masking modes.
    if (IsUnprocessed(job.frame)) settings.mode = SharpenMode::NoFilter;
    return settings;
}

}  // namespace qm
