#include "windows/main/preview/preview_zoom.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/view_records.h"
#include "engine/preview/preview.h"
#include "engine/settings/session_stores.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_dialog.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/preview/shown_preview.h"
#include "windows/main/preview/zoom_menu.h"

namespace qm {
namespace {

constexpr int kRubberBandStart = 10;  // pixels of a drag
constexpr int kClickText = 60367;

const PreviewGeometry& Preview() { return gFrameSource.preview; }

SIZE FullPixels() {
    const double resolution = gFrameSource.xResolution;
    return {static_cast<int32_t>(resolution * Preview().imageWidth + 0.5),
            static_cast<int32_t>(resolution * Preview().imageHeight + 0.5)};
}

DoubleRect AreaAround(const DoublePoint& centre, double factor) {
    const SIZE pixels = FullPixels();
    return ZoomedArea(Preview(), pixels.cx, pixels.cy, factor, centre);
}

// The preview lacks rows, since the next zoom was expected to come at once.
bool gIsOvertaken = false;

// A further click with Ctrl makes the zoom under way out of date.
PreviewWatch WatchInput() {
    gIsOvertaken = false;
    return {[] {
        gIsOvertaken = gIsOvertaken || IsPressWaiting(PreviewItem(), MK_CONTROL);
        return gIsOvertaken || PollPreviewInterrupt();
    }};
}

void ShowZoomed() {
    DrawFrameOverlay();
    RebuildZoomMenu();
    RefreshJobButtons();
}

void ShowWhole() {
    WritableFrameSource().preview.visible.reset();
    if (IsMainDialogOpen()) ResizePreviewArea();
    ZoomPreviewOut(WatchInput());
}

void ReadZoomed(const DoubleRect& area) {
    // Until it has been read, what is there of it is shown enlarged.
    WritableFrameSource().preview.visible = FindZoomedPart(area, ZoomMargin::kNone);
    ClearOverlay(PreviewItem());
    DrawPreview();
    UpdateWindow(PreviewItem());
    // An interrupted one is followed by the click that has interrupted it.
    ZoomPreviewTo(area, ZoomMargin::kNone, WatchInput());
    // The file has another picture now, and the window the proportions of the old one's part.
    if (!IsPreviewZoomed()) ShowWhole();
    ShowZoomed();
}

// In the preview as it is.
void ZoomTo(const DoubleRect& area) {
    if (OpenOtherPictureInPlace()) return;
    const BusyTime busy(MainBusy::kReadingPreview);
    SaveZoomInfo(gPreferenceFile, Preview().orientation.swapAxes,
                 {area, {GetRectWidth(Preview().area), GetRectHeight(Preview().area)}});
    ReadZoomed(area);
}

// In a preview that takes the proportions of the area.
void ZoomWindowTo(const DoubleRect& area) {
    if (OpenOtherPictureInPlace()) return;
    const BusyTime busy(MainBusy::kReadingPreview);
    if (IsMainDialogOpen()) {
        WritableFrameSource().preview.visible = area;
        FitWindowToZoom();
    }
    ReadZoomed(area);
}

void RubberBandZoom(POINT start) {
    RECT band{};
    FollowDrag(PreviewItem(), start, [&](POINT point) {
        band = {std::min(start.x, point.x), std::min(start.y, point.y), std::max(start.x, point.x),
                std::max(start.y, point.y)};
        SetOverlayTool({[band](HDC dc) { DrawRubberRect(dc, band); }});
    });
    SetOverlayTool();
    if (GetRectWidth(band) > 0 && GetRectHeight(band) > 0) {
        ZoomWindowTo(PreviewRectToImageRect(Preview(), band));
    }
}

}  // namespace

ZoomRange CurrentZoomRange() {
    const SIZE pixels = FullPixels();
    if (pixels.cx <= 0 || pixels.cy <= 0) return {};
    const double full = std::min(double(GetRectWidth(Preview().area)) / pixels.cx,
                                 double(GetRectHeight(Preview().area)) / pixels.cy);
    return {static_cast<int>(GetPreviewScaleFactor() * 100 + 0.5),
            static_cast<int>(full * 100 + 0.5)};
}

void ZoomToolClick(POINT start) {
    while (IsKeyDown(VK_LBUTTON)) {
        const POINT now = CursorInWindow(PreviewItem());
        if (std::abs(now.x - start.x) >= kRubberBandStart ||
            std::abs(now.y - start.y) >= kRubberBandStart) {
            return RubberBandZoom(start);
        }
    }
    ZoomInAtPoint(start);
}

void ZoomInAtPoint(POINT shown) {
    const double factor = NextZoomPercent(CurrentZoomRange());
    if (factor > 0) ZoomTo(AreaAround(PreviewPointToImage(Preview(), shown), factor));
}

void ZoomOutToPercent(double factor) {
    if (factor <= 0) factor = PreviousZoomPercent(CurrentZoomRange());
    if (factor <= 0) return LeaveZoomIfZoomed();
    const DoubleRect visible = Preview().VisiblePart();
    const DoubleRect area =
        AreaAround({visible.x + visible.width / 2, visible.y + visible.height / 2}, factor);
    // The whole width or height is seen without zooming.
    const bool isWhole = area.width >= Preview().imageWidth || area.height >= Preview().imageHeight;
    if (isWhole) return LeaveZoomIfZoomed();
    ZoomTo(area);
}

void ZoomBoxAtPercent(int percent) {
    if (percent <= 0 || !HasPreview()) return;
    const auto areaAt = [percent](POINT point) {
        return AreaAround(PreviewPointToImage(Preview(), point), percent / 100.0);
    };
    SetHelpLine(LoadString(kClickText));
    const auto click = FollowCursorToClick(PreviewItem(), [&](POINT point) {
        const RECT box = ImageRectToPreviewRect(Preview(), areaAt(point));
        SetOverlayTool({[box](HDC dc) { DrawRubberRect(dc, box); }});
    });
    SetOverlayTool();
    SetHelpLine("");
    if (click) ZoomTo(areaAt(*click));
}

void FinishOvertakenZoom() {
    if (!gIsOvertaken || IsKeyDown(VK_LBUTTON)) return;
    gIsOvertaken = false;
    ReadPreviewFromFile();
}

void ZoomToCurrentFrame() {
    ZoomWindowTo(AddZoomMargin(Preview(), CurrentFrame().frameRect, ZoomMargin::kNormal));
}

void ZoomToImageRect(const DoubleRect& area) { ZoomTo(area); }

bool ShowWholeFor(const FrameSettings& frame) {
    if (!IsPreviewZoomed() || DoRectsMeet(frame.frameRect, Preview().VisiblePart())) return false;
    LeaveZoomIfZoomed();
    return true;
}

void LeaveZoomIfZoomed() {
    if (!IsPreviewZoomed()) return;
    if (OpenOtherPictureInPlace()) return;
    const BusyTime busy(MainBusy::kReadingPreview);
    ShowWhole();
    ShowZoomed();
}

}  // namespace qm
