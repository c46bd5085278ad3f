/*
 * Each of the first three functions here reads the current frame and the general settings afresh
 * and writes the result to the palette window; FindPaletteHelp writes nothing and returns a number
 * for the help table. They keep no state of their own, so the caller has to call again when the
 * frame, the zoom, the job or the held keys change. Several conditions can hold at once, and then
 * the order of the tests decides which picture, text or help wins. ShowPaletteTools also brings
 * the marks in the frame up to date before it shows them.
 */
#include "windows/main/palette/palette_buttons.h"

#include "engine/base/geometry/rects.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/selective/grey_conversion.h"
#include "engine/selective/selective_color_layers.h"
#include "engine/session/densitometer.h"
#include "engine/session/frame_findings.h"
#include "engine/session/image_types.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/motive_presets.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/main/preview/preview_cursor.h"

namespace qm {
namespace {

// The tools that ShowPaletteTools enables or disables in one loop. A command that is missing here
// keeps the state it had.
constexpr int kTools[] = {kExpertSettingsCommand,  kFrameZoomCommand, kGlobalColorsCommand,
                          kSelectiveColorsCommand, kGradationCommand, kHistogramCommand,
                          kAutoAdjustCommand,      kPipettesCommand};

// Orange sparks: it removes colour casts. A green point: the colours are those of a calibration.
int GetAdjustPicture(const FrameSettings& frame) {
    constexpr int kPlain = 243, kKeepsCast = 252, kCalibrated = 253, kCalibratedKeepsCast = 254;
    const GeneralSettings& settings = gGeneralSettings;
    // The second argument passes on the setting autoNoColourCaseRemove, so the same image type may
    // give another picture when that setting changes.
    const bool keepsCast =
        GetImageTypeFlags(gPreferenceFile, frame.imageType, settings.autoNoColourCaseRemove != 0)
            .keepAll;
    // Three conditions must hold together: an input profile is chosen, the transform for this kind
    // of original is active, and internalNegative is off. With one of them missing the plain pair
    // 243 and 252 is used instead of 253 and 254.
    const bool isCalibrated = settings.cmsInputToInternal == kProfileInput &&
                              IsInputTransformActive(gOriginalKind.transparent) &&
                              !settings.internalNegative;
    if (isCalibrated) return keepsCast ? kCalibratedKeepsCast : kCalibrated;
    return keepsCast ? kKeepsCast : kPlain;
}

// An orange point marks the corrections that act on the frame.
void ShowToolPictures(HWND palette, const FrameSettings& frame) {
    const auto show = [&](int tool, bool isMarked, int marked, int plain) {
        SetButtonImageIfChanged(palette, tool, LoadBitmap(isMarked ? marked : plain));
    };
    // The frame's own mark knows only the layer that was edited last.
    const bool isSelective = frame.imageKind == kColorImageKind ? HasSelectiveCorrection(frame)
                                                                : IsGreyConversionActive();
    show(kGlobalColorsCommand, frame.globalColorChanged, 248, 239);
    show(kSelectiveColorsCommand, isSelective, 251, 240);
    show(kGradationCommand, frame.curvesChanged, 249, 241);
    show(kHistogramCommand, frame.rangesChanged, 250, 242);
    SetButtonImageIfChanged(palette, kAutoAdjustCommand, LoadBitmap(GetAdjustPicture(frame)));
}

}  // namespace

void ShowPaletteTools(HWND palette) {
    FrameSettings& frame = CurrentFrame();
    // This must come before ShowToolPictures, which reads globalColorChanged, curvesChanged and
    // rangesChanged from the frame. In the other order the pictures would show the marks of the
    // previous call.
    UpdateFrameModifiedFlags(frame, gGeneralSettings);
    ShowToolPictures(palette, frame);
    const bool isLineArt = frame.bitsPerChannel == 1;
    const bool isUnprocessed = IsUnprocessed(frame);
    for (const int tool : kTools) {
        // The zoom stays enabled for every frame. The other tools need a frame that is processed,
        // and for line art only the gradation remains: with 1 bit per channel, zoom and gradation
        // are on and the other six are off.
        const bool isUseful = tool == kFrameZoomCommand ||
                              (!isUnprocessed && (!isLineArt || tool == kGradationCommand));
        EnableItem(palette, tool, isUseful);
    }
    ShowPressed(palette, kFrameZoomCommand, IsPreviewZoomed());
    ShowPressed(palette, kPipettesCommand, ActivePreviewTool() == PreviewTool::kFixedPipette);
}

// What comes out: many frames, or an image in these colours.
void ShowProcessPicture(HWND palette) {
    constexpr int kLineArt = 486, kBatch = 487, kGrey = 488, kSaveEntry = 489, kRgb = 327,
                  kLab = 328, kInks = 329;
    const FrameSettings& frame = CurrentFrame();
    // Later assignments replace earlier ones, so the tests stand in rising priority: RGB, Lab,
    // inks, grey or line art, batch, and last the entry of a job. A grey frame in a batch thus
    // gets 487, not 488.
    int picture = kRgb;
    // The output settings aren't consulted for an unprocessed frame, so a colour one keeps the RGB
    // picture unless a batch or a job entry replaces it.
    if (!IsUnprocessed(frame)) {
        if (gGeneralSettings.cmsInternalToOutput == kLabOutput) picture = kLab;
        if (HasInkOutput(gGeneralSettings)) picture = kInks;
    }
    if (frame.imageKind != kColorImageKind) picture = frame.bitsPerChannel == 1 ? kLineArt : kGrey;
    if (gGeneralSettings.saveFileBatch) picture = kBatch;
    if (IsEditingJobEntry()) picture = kSaveEntry;
    SetButtonImageIfChanged(palette, kProcessCommand, LoadBitmap(picture));
}

void ShowPaletteButtonTexts(HWND palette) {
    constexpr int kOptions = 600, kReset = 601, kResetAll = 401;
    constexpr int kOpen = 26, kZoom = 56, kPreview = 57;
    constexpr int kProcess = 82, kQuit = 31;
    constexpr int kSave = 609, kCancel = 32;  // an entry of a job
    const auto show = [palette](int button, int text) {
        SetItemTextIfChanged(palette, button, LoadString(text));
    };
    const bool alt = IsKeyDown(VK_ALT);
    // Shift together with Ctrl doesn't count as resetting everything, and Alt wins over both in
    // the next line.
    const bool resetsAll = IsKeyDown(VK_SHIFT) && !IsKeyDown(VK_CONTROL);
    show(kOptionsCommand, alt ? kReset : resetsAll ? kResetAll : kOptions);
    if (IsEditingJobEntry()) {
        show(kOpenImageCommand, kPreview);
        show(kProcessCommand, kSave);
        show(kQuitCommand, kCancel);
    } else {
        const int other = IsPreviewZoomed() ? kZoom : kPreview;
        // Alt swaps the two meanings of the button. Without zoom it reads kOpen, and kPreview
        // while Alt is held; with zoom it reads kZoom, and kOpen while Alt is held.
        show(kOpenImageCommand, alt == IsPreviewZoomed() ? kOpen : other);
        show(kProcessCommand, kProcess);
        show(kQuitCommand, kQuit);
    }
}

// The first case that fits wins: the zoom button of a zoomed preview, then a running pick, then
// the entry of a job, then the second text of a button. Otherwise the number of the control is the
// number of its help.
int FindPaletteHelp(int control) {
    constexpr int kOtherTexts = 10000, kScaledDownText = 21060, kEntryTexts = 30000;
    if (control == kFrameZoomCommand && IsPreviewZoomed()) {
        // The widths tell how the picture was fitted. A picture of 400 in an area of 600 gives
        // 10000 + control, one of 800 gives 21060, and one of exactly 600 gives the plain text of
        // the button.
        const int room = GetRectWidth(gFrameSource.preview.area);
        const int picture = GetDibWidth(PreviewDisplay());
        if (room != picture) return room > picture ? kOtherTexts + control : kScaledDownText;
        return control;
    }
    // Zero means that no pick has a help text of its own, and the search goes on.
    if (const int pick = FindPickHelp()) return pick;
    if (IsEditingJobEntry() &&
        (control == kOpenImageCommand || control == kProcessCommand || control == kQuitCommand)) {
        return kEntryTexts + control;
    }
    const bool hasOther =
        (control == kOpenImageCommand && IsPreviewZoomed()) ||
        (control == kOptionsCommand && IsKeyDown(VK_ALT)) ||
        (control == kSelectiveColorsCommand && CurrentFrame().imageKind != kColorImageKind);
    return hasOther ? kOtherTexts + control : control;
}

}  // namespace qm
