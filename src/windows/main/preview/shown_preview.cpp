#include "windows/main/preview/shown_preview.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <utility>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/stored_work.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/picture_choices.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/source_session.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/main/main_busy.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/palette/palette_tools.h"
#include "windows/main/preview/zoom_menu.h"
#include "windows/main/tool_column.h"

namespace qm {
namespace {

std::function<void()> gPaintInstead;  // see `ReplacePreview`

// The part of the picture that the preview is to show, in pixels; more or less than it has until
// another part has been read.
RECT FindSeenPart() {
    if (!HasPreview()) return GetDibRect(PreviewDisplay());
    return ImageRectToPreviewRect(GetPreviewGeometry().Unturned(),
                                  gFrameSource.preview.VisiblePart());
}

bool AreClose(const RECT& a, const RECT& b) {
    return std::max({std::abs(a.left - b.left), std::abs(a.top - b.top),
                     std::abs(a.right - b.right), std::abs(a.bottom - b.bottom)}) <= 1;
}

// What is there of that part, in its new size.
void DrawOldPreview(const PackedDib& picture, const RECT& seen) {
    constexpr COLORREF kMissing = RGB(128, 128, 128);
    const RECT& place = gFrameSource.preview.area;
    PackedDib stretched = CreateDib({place.right, place.bottom});
    if (!stretched) return;
    FillDib(stretched, kMissing);
    StretchBitmap(picture, seen, stretched, GetDibRect(stretched), Scaling::kNearest);
    DrawDib(stretched, GetMainWindow(), kPreviewItem);
}

// Whether a new picture is more than the program makes of it by itself. What people have chosen
// elsewhere is no less theirs: it came with the picture before, the light table or the options.
bool BringsChoices() {
    return gGeneralSettings.generalKeepSetting ||
           gGeneralSettings.internalDefaultSettingRsrcId != 0 ||
           CurrentOrientation() != ReduceOrientation(gCurrentImage.upright);
}

// Only the first time: what a person has corrected before stays as it is.
void PrepareNewPicture(bool isWhole) {
    if (IsSessionLent()) return;  // the frame of a job, whose settings are there
    if (CountResources(gSessionFile, GetFrameListType(gOriginalKind)) > 0) return;
    // In Basic mode nobody is there who would correct it by hand. Where the reading was stopped,
    // the rest of the picture may have other tones.
    if (isWhole && (gGeneralSettings.autoAdjustOnOpen || IsBasicMode())) {
        SaveFrameSnapshot();
        ComputeAutoLevels({});
    }
    // As the picture is by itself.
    SaveCameraDevelopRecord();
    KeepChoicesOfPicture(gSessionFile);
    if (!BringsChoices()) RememberUntouchedFrame(gSessionFile, CurrentFrame());
}

}  // namespace

// --- Reading --------------------------------------------------------------------------------

bool OpenOtherPictureInPlace() {
    if (MainBusyState() != MainBusy::kIdle || IsSessionLent() ||
        CompareOpenPicture() == SamePhotograph::kYes)
        return false;
    OpenPicture(gCurrentImage.path);
    return true;
}

namespace {

void ReadPreviewBy(PreviewResult (*read)(const PreviewWatch&)) {
    if (MainBusyState() != MainBusy::kIdle || gCurrentImage.path.empty()) return;
    if (OpenOtherPictureInPlace()) return;
    constexpr int kReadingText = 60365;
    const BusyTime busy(MainBusy::kReadingPreview);
    const HWND window = GetMainWindow();
    SetHelpLine(LoadString(kReadingText));
    SetCursor(LoadCursor(IDC_WAIT));
    UpdateWindow(window);
    const PreviewWatch watch{PollPreviewInterrupt};
    const bool isFirst = !HasPreview();
    const FramedPicture before = DescribeFramedPicture();
    const bool isWhole = read(watch) == PreviewResult::kDone;
    // The file holds another picture now, and the window has the proportions of the old one.
    if (HasPreview() && DescribeFramedPicture() != before) ResizePreviewArea();
    WritableCurrentImage().needsPreview = false;
    if (isFirst && HasPreview()) PrepareNewPicture(isWhole);
    SetHelpLine("");
    SetCursor(LoadCursor(IDC_ARROW));
    DrawPreview();
    DrawFrameOverlay();
    RebuildZoomMenu();
    RefreshToolIcons();
    RefreshJobButtons();
}

}  // namespace

void ReadPreview() { ReadPreviewBy(gCurrentImage.needsPreview ? RebuildPreview : ShowPreview); }
void ReadPreviewFromFile() { ReadPreviewBy(RebuildPreview); }

void ShowCurrentImage() {
    if (!GetMainWindow()) return;
    PutPreviewToolDown();  // it was taken for the other picture
    ShowPictureSettingsPanel();
    ResizePreviewArea();
    if (!HasPreview() || IsPreviewStretched()) return ReadPreview();
    DrawPreview();
    DrawFrameOverlay();
    RebuildZoomMenu();
    RefreshToolIcons();
}

// --- Drawing --------------------------------------------------------------------------------

bool IsPreviewStretched() {
    const RECT picture = GetDibRect(PreviewDisplay()), place = gFrameSource.preview.area;
    return picture.right != place.right || picture.bottom != place.bottom;
}

void ReplacePreview(std::function<void()> paint) {
    gPaintInstead = std::move(paint);
    SetPreviewReplaced(gPaintInstead != nullptr);
    RebuildZoomMenu();
    DrawPreview();
}

void DrawPreview(const std::optional<RECT>& changed) {
    if (IsMainWindowResting()) return;
    if (gPaintInstead) return gPaintInstead();
    const HWND window = GetMainWindow();
    const PackedDib& picture = PreviewDisplay();
    if (!picture) {
        FillItem(window, kPreviewItem, GetSysColor(COLOR_APPWORKSPACE));
        return;
    }
    const RECT all = GetDibRect(picture);
    const RECT seen = FindSeenPart();
    if (!AreClose(seen, all) || IsPreviewStretched()) {
        DrawOldPreview(picture, seen);
    } else {
        DrawDibRect(picture, window, kPreviewItem, changed.value_or(all));
    }
}

}  // namespace qm
