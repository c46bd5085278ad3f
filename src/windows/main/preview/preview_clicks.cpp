/*
 * Turns a press of the mouse button on the preview into its action. `HandlePreviewMouseDown` has
 * the hover state worked out again for the pressed point, then goes by the active tool, and for
 * frames by that state and the keys held. Shift without Ctrl leads to the measuring points
 * instead, except with two of the tools. Picked places arrive in pixels of the preview and are
 * converted to places in the image with the geometry from `Preview()`.
 */
#include "windows/main/preview/preview_clicks.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/geometry/rects.h"
#include "engine/frames/extreme_point.h"
#include "engine/frames/frame_source.h"
#include "engine/image/orientation.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/measured_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/session_view.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/services.h"
#include "windows/frames/frame_mouse.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/preview_markers.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/tone/pipette_picks.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

constexpr int kPickReach = 8;  // pixels around a click that belong to the picked area
constexpr int kMoveStart = 4;  // pixels that a measuring point must be dragged

const PreviewGeometry& Preview() { return gFrameSource.preview; }

// With Alt, a click on another frame gives it the corrections of the current one; on an outline
// that crosses the current frame, all of them.
void SelectPressedFrame(POINT pressed) {
    const FrameHit hit = FindFrameAt(pressed);
    if (!hit.other) return;
    if (!IsKeyDown(VK_ALT) || IsKeyDown(VK_CONTROL))
        return SelectFrameAtCursor(*hit.other, pressed);
    // The copy must come before `SelectFrame`: it takes `CurrentFrame()` as its source, and after
    // selecting that would be the clicked frame itself.
    SaveFrameSnapshot();
    CopyFrameCorrections(CurrentFrame(), *hit.other, hit.place == FramePlace::kOtherOutline);
    // Without a drag, or undo would only take that back when the hand slips.
    SelectFrame(*hit.other);
    DrawFrameNumbers();
}

// A picture begins with one frame around all of it. What is drawn first is the new place of that
// frame, which keeps its corrections. It is sharpened like all that are drawn after it.
bool IsFirstPlace(POINT pressed) {
    return gFrameList.size() == 1 && FindFrameAt(pressed).place != FramePlace::kOutside;
}

// Draws a second frame, gives its place to the old one and removes it again. Whether this is the
// first place must be asked before drawing, because a new frame changes the length of the list.
void DrawFrame(POINT pressed) {
    const bool isFirst = IsFirstPlace(pressed);
    DrawNewFrame(pressed);
    if (!isFirst || gFrameList.size() != 2) return;
    // A copy, as the drawn frame leaves the list before its place and sharpening are used. After
    // that, `CurrentFrame()` is the old frame with its corrections.
    const FrameSettings drawn = CurrentFrame();
    RemoveHeadFrame(gFrameList);
    PlaceFrame(CurrentFrame(), drawn.frameRect);
    if (GetSharpenMode(CurrentFrame()) == SharpenMode::NoFilter)
        CopySharpenSettings(drawn, CurrentFrame());
    ShowChangedFrames();
    if (IsBasicMode()) PostCommand(GetMainWindow(), kAdjustToChangeCommand);
}

// Drawing and selecting first flush a correction still pending in a field, and stop if that fails;
// the other actions save a snapshot here. The last case takes the rotation, the only other state
// that `ActOnHoverState` passes on.
void EditFrames(PreviewHoverState state, POINT pressed) {
    const bool changesList =
        state == PreviewHoverState::kNewFrame || state == PreviewHoverState::kSelectFrame;
    if (changesList) {
        // Basic mode has one frame, which gets its place in the same way.
        const bool isPlaced =
            state == PreviewHoverState::kNewFrame && !IsKeyDown(VK_ALT) && IsFirstPlace(pressed);
        // Basic mode lets nothing through but the first placing: no copies with Alt, no selecting,
        // no second frame.
        if (IsBasicMode() && !isPlaced) return;
        if (!FlushPendingFieldCorrection()) return;
    } else {
        SaveFrameSnapshot();
    }
    switch (state) {
        case PreviewHoverState::kNewFrame:
            if (IsKeyDown(VK_ALT)) {
                DuplicateFrameAtCursor(pressed);
            } else {
                DrawFrame(pressed);
            }
            break;
        case PreviewHoverState::kSelectFrame:
            SelectPressedFrame(pressed);
            break;
        case PreviewHoverState::kMoveFrame:
            DragCurrentFrame(pressed);
            break;
        case PreviewHoverState::kResizeFrame:
            ResizeFrameWithMouse(pressed);
            break;
        default:
            RotateFrameWithMouse(pressed);
            break;
    }
}

void ActOnHoverState(POINT pressed) {
    switch (const PreviewHoverState state = HoverState()) {
        case PreviewHoverState::kNewFrame:
        case PreviewHoverState::kMoveFrame:
        case PreviewHoverState::kSelectFrame:
        case PreviewHoverState::kResizeFrame:
        case PreviewHoverState::kRotateFrame:
            return EditFrames(state, pressed);
        case PreviewHoverState::kZoomIn:
            return ZoomToolClick(pressed);
        case PreviewHoverState::kZoomOut:
            return ZoomOutToPercent();
        case PreviewHoverState::kLeaveZoom:
            return LeaveZoomIfZoomed();
        default:
            return;
    }
}

// Alt is read at the start, so letting it go during the pick doesn't matter. The cast needs the
// pipette states to have the same values as `Pipette`; with this tool, `UpdateHoverState` sets no
// other states.
void UsePipette(POINT pressed) {
    const bool staysArmed = IsKeyDown(VK_ALT);
    SaveFrameSnapshot();
    ApplyPipettePick(static_cast<Pipette>(HoverState()), pressed);
    if (!staysArmed) SetActivePreviewTool(PreviewTool::kFrames);
    TheSessionView().FrameChanged();
}

void PickFocusPoint(POINT pressed) {
    SetActivePreviewTool(PreviewTool::kFrames);
    CurrentFrame().focusPoint = PreviewRectToImageRect(Preview(), TrackClickPoint(pressed));
    DrawFrameOverlay();
    TheSessionView().FrameChanged();
}

// Clips the area to the preview: in a large enough one, a click at (3, 100) gives 0 to 11 across
// and 92 to 108 down. `TakePreviewPick` has cleared the handler before it runs, so it can arm
// another pick.
void PickArea(POINT point) {
    RECT client;
    GetClientRect(PreviewItem(), &client);
    const RECT area{std::max(point.x - kPickReach, 0), std::max(point.y - kPickReach, 0),
                    std::min(point.x + kPickReach, client.right),
                    std::min(point.y + kPickReach, client.bottom)};
    if (const auto picked = TakePreviewPick()) {
        picked(PreviewRectToImageRect(Preview(), area));
    }
}

void ShowMeasuringPoints() {
    DrawFrameOverlay();
    OpenFixedPipetteDialog();
    TheSessionView().FrameChanged();
}

// Drags a measuring point; one that stays where it is, is taken away.
void DragMeasuringPoint(int index, POINT start) {
    bool isMoved = false;
    FollowDrag(PreviewItem(), start, [&](POINT point) {
        // Once true it stays true, so a point that was dragged away can come back to its start.
        // From (50, 50), the mouse at (53, 53) still makes a click, at (54, 50) a drag.
        isMoved = isMoved || std::abs(point.x - start.x) >= kMoveStart ||
                  std::abs(point.y - start.y) >= kMoveStart;
        if (!isMoved) return;
        MoveFixedPipette(index, Preview(), point);
        SetOverlayTool({.draw = nullptr, .hidesFrames = true});
        TheSessionView().FrameChanged();
    });
    if (!isMoved) TakePipetteAway(index);
    SetOverlayTool();
}

// With Shift, a click places, moves or removes a measuring point.
void PlaceMeasurePoint(POINT point) {
    if (!HasPreview()) return MessageBeep();
    const PreviewMarkerSet markers = MakePipetteMarkers();
    // The index serves both the list and the markers. Where markers overlap, the first active one
    // is taken, and the return ends the loop because the drag may have removed a point.
    for (int i = 0; i < static_cast<int>(gFixedPipettes.size()); ++i) {
        if (!gFixedPipettes[static_cast<size_t>(i)].isActive) continue;
        if (IsPointInRect(point, markers.GetMarkerRect(i))) {
            DragMeasuringPoint(i, point);
            return ShowMeasuringPoints();
        }
    }
    if (AddFixedPipette(Preview(), point) < 0) return MessageBeep();
    ShowMeasuringPoints();
}

}  // namespace

void HandlePreviewMouseDown(POINT pressed) {
    // What lies there may have changed since the mouse came.
    UpdateHoverState(pressed);
    const PreviewTool tool = ActivePreviewTool();
    const bool placesPoints = IsKeyDown(VK_SHIFT) && !IsKeyDown(VK_CONTROL);
    // The film strip tool reads Shift itself, to tell the last picture from the first.
    if (placesPoints && tool != PreviewTool::kFixedPipette &&
        tool != PreviewTool::kFilmStripOffset) {
        return PlaceMeasurePoint(pressed);
    }
    switch (tool) {
        case PreviewTool::kFrames:
            return ActOnHoverState(pressed);
        case PreviewTool::kFixedPipette:
            return UsePipette(pressed);
        case PreviewTool::kFocusPoint:
            return PickFocusPoint(pressed);
        case PreviewTool::kFilmStripOffset:
        case PreviewTool::kRawWhiteBalance:
            return PickArea(pressed);
    }
}

void PlaceExtremePoint(bool brightest) {
    auto point = FindExtremePoint(PreviewDisplay(), Preview(), CurrentFrame(),
                                  gGeneralSettings.autoAutoFrameInset, brightest);
    if (!point) return MessageBeep();
    // `AddFixedPipette` gets the point as the preview shows it, like one from a mouse press, so
    // the found place is mirrored first.
    MirrorPointInBounds(*point, Preview().area, Preview().orientation);
    if (AddFixedPipette(Preview(), *point) < 0) return MessageBeep();
    ShowMeasuringPoints();
}

}  // namespace qm
