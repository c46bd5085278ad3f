/*
 * Decides what a click on the preview will do and shows it with the cursor. Both come from one
 * `Announcement`, worked out from the active tool, the keys held and what lies under the mouse.
 * `HandleMainDialogSetCursor` keeps the state in `gHover` and sets the cursor; `UpdateHoverState`
 * renews the state alone, for a point that was pressed. A tool can be armed with a handler for the
 * picked area, which `TakePreviewPick` hands out once while it puts the tool back to frames.
 */
#include "windows/main/preview/preview_cursor.h"

#include <utility>

#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/frames/frame_mouse.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/main/tool_column.h"

namespace qm {
namespace {

// Cursors that only the preview has.
enum Cursor {
    kOtherFrame = 118,
    kMeasurePoint = 428,
    kRotate = 615,
    kLeaveZoom = 1009,
};

PreviewTool gTool = PreviewTool::kFrames;
// Stays as it is when a tool is set with cursor 0. `AnnouncePipette` tells the pipettes apart by
// it and takes anything but the shadow and highlight cursors as neutral.
int gToolCursor = 0;
PreviewHoverState gHover = PreviewHoverState::kNothing;
std::function<void(const DoubleRect&)> gPicked;

// What is under the mouse: the state for the next click, and the cursor that announces it (0: none
// of its own).
struct Announcement {
    PreviewHoverState state = PreviewHoverState::kNothing;
    int cursor = 0;
};

Announcement AnnouncePipette() {
    if (gToolCursor == kShadowCursor) return {PreviewHoverState::kShadowPipette, gToolCursor};
    if (gToolCursor == kHighlightCursor) {
        return {PreviewHoverState::kHighlightPipette, gToolCursor};
    }
    return {PreviewHoverState::kNeutralPipette, kNeutralCursor};
}

// The marks for the first and last picture of a film strip, as the preview shows the strip.
Announcement AnnounceFilmStrip() {
    constexpr int kAtTop = 415, kAtBottom = 416, kAtLeft = 417, kAtRight = 418;
    const Orientation& shown = gFrameSource.preview.orientation;
    const bool isEnd = IsKeyDown(VK_SHIFT);
    // A mirrored strip swaps its ends. Without Shift the mark is at the top, or at the bottom with
    // `mirrorY`; with swapped axes these become right and left.
    const bool atFarSide = isEnd != shown.mirrorY;
    const int cursor =
        shown.swapAxes ? (atFarSide ? kAtLeft : kAtRight) : (atFarSide ? kAtBottom : kAtTop);
    return {isEnd ? PreviewHoverState::kFilmStripEnd : PreviewHoverState::kFilmStripStart, cursor};
}

int CursorOfHandle(FrameHandle handle) {
    if (handle == kTop || handle == kBottom) return kResizeHeightCursor;
    return handle == kLeft || handle == kRight ? kResizeWidthCursor : kResizeCursor;
}

// True only if the frame reaches beyond all four edges of the preview; one that ends exactly at an
// edge doesn't count. `AnnounceFrames` then offers no move inside it.
bool CoversZoomedPreview(const FrameSettings& frame) {
    if (!IsPreviewZoomed()) return false;
    const RECT rect = ImageRectToPreviewRect(gFrameSource.preview, frame.frameRect);
    RECT client;
    GetClientRect(PreviewItem(), &client);
    return rect.left < 0 && rect.top < 0 && rect.right > client.right &&
           rect.bottom > client.bottom;
}

// Compares size and rotation, not the place. A press inside such a frame starts a new one, and if
// it was the only frame, `DrawFrame` in preview_clicks.cpp gives it the new place.
bool IsWholeImage(const FrameSettings& frame) {
    const PreviewGeometry& image = gFrameSource.preview;
    return frame.fineRotation == 0 && frame.frameRect.width >= image.imageWidth &&
           frame.frameRect.height >= image.imageHeight;
}

// An entry of a job is one frame.
Announcement AnnounceNewFrame() {
    if (IsEditingJobEntry()) return {};
    return {PreviewHoverState::kNewFrame, kNewFrameCursor};
}

Announcement AnnounceFrames(POINT shown) {
    const FrameHit hit = FindFrameAt(shown);
    switch (hit.place) {
        case FramePlace::kRotationMark:
            return {PreviewHoverState::kRotateFrame, kRotate};
        case FramePlace::kHandle:
            return {PreviewHoverState::kResizeFrame, CursorOfHandle(hit.handle)};
        case FramePlace::kInside:
            if (CoversZoomedPreview(gFrameList.front())) return {};
            // It can't be moved anywhere.
            if (IsWholeImage(gFrameList.front())) return AnnounceNewFrame();
            return {PreviewHoverState::kMoveFrame, kMoveCursor};
        case FramePlace::kOtherFrame:
        case FramePlace::kOtherOutline:
            if (IsBasicMode()) return {};
            return {PreviewHoverState::kSelectFrame, kOtherFrame};
        case FramePlace::kOutside:
            break;
    }
    if (IsBasicMode()) return {};  // there is but one frame
    return AnnounceNewFrame();
}

// Shift alone has no state, since `HandlePreviewMouseDown` tests that key itself. With Ctrl, Shift
// is asked before Alt, so all three together zoom out.
Announcement AnnounceByKeys(POINT shown) {
    const bool control = IsKeyDown(VK_CONTROL);
    const bool shift = IsKeyDown(VK_SHIFT);
    if (shift && !control) return {PreviewHoverState::kNothing, kMeasurePoint};
    if (!control) return AnnounceFrames(shown);
    if (shift) {
        if (IsPreviewZoomed()) return {PreviewHoverState::kZoomOut, kZoomOutCursor};
        return {PreviewHoverState::kNothing, kNoZoomCursor};
    }
    if (IsKeyDown(VK_ALT) && IsPreviewZoomed()) {
        return {PreviewHoverState::kLeaveZoom, kLeaveZoom};
    }
    // The state is the same at the end of the zoom range; only the cursor shows that there is no
    // further step.
    return {PreviewHoverState::kZoomIn,
            NextZoomPercent(CurrentZoomRange()) > 0 ? kZoomInCursor : kNoZoomCursor};
}

// The focus point and the white balance need no state, as their click goes by the tool.
Announcement AnnounceOnPreview(POINT shown) {
    switch (gTool) {
        case PreviewTool::kFixedPipette:
            return AnnouncePipette();
        case PreviewTool::kFocusPoint:
            return {PreviewHoverState::kNothing, kTargetCursor};
        case PreviewTool::kRawWhiteBalance:
            return {PreviewHoverState::kNothing, kNeutralCursor};
        case PreviewTool::kFilmStripOffset:
            return AnnounceFilmStrip();
        default:
            return AnnounceByKeys(shown);
    }
}

// With Shift, a click on the icon puts a measuring point on the brightest or the darkest place.
Announcement AnnounceExtremePoint(HWND mainWindow) {
    constexpr int kBrightest = 429, kDarkest = 430;
    if (!IsKeyDown(VK_SHIFT) || !IsPointInItem(mainWindow, kExtremePointsCommand, GetCursorPos())) {
        return {};
    }
    return {PreviewHoverState::kNothing,
            IsOnUpperHalf(kExtremePointsCommand) ? kBrightest : kDarkest};
}

// Not a button or a field, which have cursors of their own.
bool IsFreePlace(HWND mainWindow, HWND under) {
    return under == mainWindow || GetWindowType(under) == WindowType::Static ||
           GetWindowType(under) == WindowType::Picture;
}

}  // namespace

PreviewTool ActivePreviewTool() { return gTool; }

// Drops a handler armed for an earlier pick, so that it can't get a click meant for this tool.
void SetActivePreviewTool(PreviewTool tool, int cursor) {
    gTool = tool;
    gPicked = nullptr;
    if (cursor) gToolCursor = cursor;
}

int ActivePipetteCursor() { return gToolCursor; }

// The number of a text is the base plus the tool's value, so the values of the tools and the
// numbers of the texts belong together. 0 means no text.
int FindPickHelp() {
    constexpr int kPickTexts = 20000;
    const PreviewTool tool = ActivePreviewTool();
    const bool hasText = tool == PreviewTool::kFocusPoint || tool == PreviewTool::kRawWhiteBalance;
    return hasText ? kPickTexts + static_cast<int>(tool) : 0;
}

void ArmPreviewPick(PreviewTool tool, std::function<void(const DoubleRect&)> picked) {
    gTool = tool;
    gPicked = std::move(picked);
}

// Clears the handler while returning it, so a second call gives an empty function; callers must
// test for that.
std::function<void(const DoubleRect&)> TakePreviewPick() {
    gTool = PreviewTool::kFrames;
    return std::exchange(gPicked, nullptr);
}

PreviewHoverState HoverState() { return gHover; }

// Goes by the pressed point but by the keys as they are now, and leaves the cursor alone.
void UpdateHoverState(POINT pressed) { gHover = AnnounceOnPreview(pressed).state; }

bool HandleMainDialogSetCursor(HWND mainWindow) {
    const HWND under = WindowFromPoint(GetCursorPos());
    if (!IsActiveWindowOwn() || GetTopWindow(under) != mainWindow) return false;
    gHover = PreviewHoverState::kNothing;
    Announcement found;
    // `AnnounceFrames` reads the front of the frame list, so an empty list must not get that far.
    if (!gFrameList.empty() && PreviewItem()) {
        // A pipette is announced across the whole main window. Over buttons and fields only its
        // cursor gives way; the state stays.
        if (gTool == PreviewTool::kFixedPipette) {
            found = AnnouncePipette();
            if (!IsFreePlace(mainWindow, under)) found.cursor = 0;
        } else if (IsCursorOverPreview()) {
            found = AnnounceOnPreview(CursorOnPreview());
        } else {
            found = AnnounceExtremePoint(mainWindow);
        }
    }
    gHover = found.state;
    // Without a cursor to announce, a free place gets the arrow, while a button or field keeps its
    // own.
    if (found.cursor) return SetCursorShape(found.cursor);
    if (IsFreePlace(mainWindow, under)) SetCursorShape(IDC_ARROW);
    return false;
}

}  // namespace qm
