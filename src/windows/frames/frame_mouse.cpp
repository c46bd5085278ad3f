#include "windows/frames/frame_mouse.h"

#include <optional>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/session_value.h"
#include "engine/frames/frame_hits.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/retouching.h"
#include "engine/frames/session_frames.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_numbers.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/source/session_view.h"
#include "platform/drag_picture.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/frame_picture.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"

namespace qm {
namespace {

// A frame that is dragged over the preview.
struct FrameDrag {
    FrameSettings start;
    POINT from;
    bool isOwn = false;  // it comes from this preview
};
std::optional<FrameDrag> gDrag;

const PreviewGeometry& Preview() { return gFrameSource.preview; }

// Frames that keep the pixels of the picture have one scale.
FrameSizeLocks CurrentLocks() {
    return {gGeneralSettings.outputWidthLock != 0, gGeneralSettings.internalProplock != 0,
            gGeneralSettings.internalLock != 0 || CurrentFrame().lockPixelDimension != 0};
}

// While the mouse is still down: the picture follows when it is released.
void ShowDraggedFrame(const FrameSettings& frame) {
    CurrentFrame() = frame;
    DrawFrameOverlay();
    TheSessionView().FrameChanged();
}

void ComputePreview() {
    if (HasPreview()) RefreshPreviewFromStore();
    DrawFrameOverlay();
}

void ShowMovedFrame() {
    ComputePreview();
    TheSessionView().FrameChanged();
    // Basic mode has no other way to suit the tones to another part of the picture.
    if (IsBasicMode()) PostCommand(GetMainWindow(), kAdjustToChangeCommand);
}

void ShowOtherCurrentFrame() {
    SelectTonesOfCurrentFrame();
    ShowChangedFrames();
}

// An entry of a job, for which the session is lent, is one frame, and so are pictures in Basic
// mode.
bool CanAddDroppedFrames() { return !IsSessionLent() && !IsBasicMode(); }

// What a drop with these keys does.
unsigned EffectOf(const Drop& drop) {
    const bool copies = drop.keys & MK_CONTROL;
    const bool moves = drop.keys & MK_SHIFT;
    if (!drop.Has(kFrameFormat) || (copies && moves)) return DROPEFFECT_NONE;
    // Frames of other programs and windows can only be added.
    unsigned allowed =
        gDrag && gDrag->isOwn ? drop.allowed : drop.allowed & ~unsigned{DROPEFFECT_MOVE};
    if (!CanAddDroppedFrames()) allowed &= ~unsigned{DROPEFFECT_COPY};
    if (copies) return allowed & DROPEFFECT_COPY;
    if (moves) return allowed & DROPEFFECT_MOVE;
    return allowed & DROPEFFECT_MOVE ? allowed & DROPEFFECT_MOVE : allowed & DROPEFFECT_COPY;
}

std::optional<FrameSettings> ReadDroppedFrame(const Drop& drop) {
    FrameSettings frame;
    const std::vector<uint8_t> bytes = drop.data(kFrameFormat);
    if (!RecordFromBytes(bytes, frame) || frame.version != kFrameSettingsVersion) return {};
    ForgetRetouching(frame);  // belongs to the other picture
    RepairStoredFrame(frame, gFrameSource);
    FrameList checked{frame};
    ValidateFrameList(checked, gFrameSource, gGeneralSettings.saveFileToFile != 0);
    return checked.front();
}

void EndFrameDrag() {
    if (!gDrag || !gDrag->isOwn) gDrag.reset();
    SetOverlayTool();
}

unsigned FrameOver(const Drop& drop) {
    const unsigned effect = EffectOf(drop);
    if (!gDrag) {
        const auto frame = effect ? ReadDroppedFrame(drop) : std::nullopt;
        if (!frame) return DROPEFFECT_NONE;
        gDrag = FrameDrag{*frame, drop.point};
    }
    if (!effect) return DROPEFFECT_NONE;
    const FrameSettings moved = MoveFrame(gDrag->start, Preview(), gDrag->from, drop.point);
    SetOverlayTool(
        {.draw = [moved](HDC dc) { DrawFrameOutline(dc, moved, true); }, .dimsCurrentFrame = true});
    return effect;
}

unsigned FrameDropped(const Drop& drop) {
    const unsigned effect = FrameOver(drop);
    if (!effect) {
        EndFrameDrag();
        return DROPEFFECT_NONE;
    }
    const bool isOwn = gDrag->isOwn;
    const FrameSettings frame = MoveFrame(gDrag->start, Preview(), gDrag->from, drop.point);
    if (effect == DROPEFFECT_MOVE) {
        CurrentFrame() = frame;
    } else {
        SaveFrameSnapshot();
        PushFrameCopy(gFrameList, frame, isOwn);
    }
    EndFrameDrag();
    // An own drag does this when it has ended.
    if (!isOwn) ShowOtherCurrentFrame();
    return effect;
}

}  // namespace

void ShowChangedFrames() {
    ComputePreview();
    TheSessionView().FrameListChanged();
}

// What can be gripped grows with the scale of the screen, as what is drawn does.
FrameHit FindFrameAt(POINT shown) {
    const FrameSizeLocks locks = CurrentLocks();
    const int scale = GetWindowScale(PreviewItem());
    PreviewGeometry preview = Preview();
    preview.area.right /= scale;
    preview.area.bottom /= scale;
    return HitTestFrames(gFrameList, preview, {shown.x / scale, shown.y / scale},
                         locks.outputWidth && locks.outputHeight && locks.equalScales);
}

void DrawNewFrame(POINT pressed) {
    bool isThere = false;
    FollowDrag(PreviewItem(), pressed, [&](POINT point) {
        const auto area = DrawFrameArea(Preview(), pressed, point);
        if (!area) {
            // Too small for a frame, perhaps again.
            if (isThere) gFrameList.pop_front();
            isThere = false;
            DrawFrameOverlay();
            return;
        }
        if (!isThere) {
            SaveFrameSnapshot();
            AddFrame(gFrameList, gDefaultFrameSettings, *area);
        }
        isThere = true;
        FrameSettings frame = CurrentFrame();
        PlaceFrame(frame, *area);
        ShowDraggedFrame(frame);
    });
    if (!isThere) return TheSessionView().FrameChanged();
    ShowOtherCurrentFrame();
    DrawFrameNumbers();
}

void SelectFrame(const FrameSettings& frame) {
    ChangeWithoutUndo([&frame] {
        MoveFrameToFront(gFrameList, frame);
        ShowOtherCurrentFrame();
    });
}

void SelectFrameAtCursor(const FrameSettings& frame, POINT pressed) {
    SelectFrame(frame);
    DrawFrameNumbers();
    DragCurrentFrame(pressed, false);
}

void DragCurrentFrame(POINT pressed, bool allowCopy) {
    const HWND item = PreviewItem();
    POINT onScreen = pressed;
    ClientToScreen(item, &onScreen);
    // A press while a frame hangs on the mouse belongs to that drag.
    if (gDrag || !DragDetect(item, onScreen)) return;  // only a click
    const FrameSettings start = CurrentFrame();
    gDrag = FrameDrag{start, pressed, true};
    const auto bytes = RecordBytes(start);
    const unsigned allowed = DROPEFFECT_MOVE | (allowCopy ? unsigned{DROPEFFECT_COPY} : 0U);
    const size_t frames = gFrameList.size();
    // Other programs get its finished image.
    DragWithPicture(item, {{std::string(kFrameFormat), {bytes.begin(), bytes.end()}}}, allowed,
                    [start] { return RenderFramePicture(start); });
    const bool isMoved = CurrentFrame().frameRect != start.frameRect;
    gDrag.reset();
    SetOverlayTool();
    if (gFrameList.size() != frames) {
        ShowOtherCurrentFrame();
    } else if (isMoved) {
        ShowMovedFrame();
    }
}

void ResizeFrameWithMouse(POINT pressed) {
    const FrameHandle handle = FindFrameAt(pressed).handle;
    if (handle == kNoHandle) return;
    const FrameSettings start = CurrentFrame();
    const ScaleRange scales = AllowedFrameScales(start);
    const FrameNumberContext numbers = CurrentFrameNumbers();
    const auto end = FollowDrag(PreviewItem(), pressed, [&](POINT point) {
        FrameSettings frame = ResizeFrame(start, Preview(), handle, point, CurrentLocks(), scales);
        if (frame.lockPixelDimension && frame.scaleX != start.scaleX)
            ScaleWithPixels(frame, frame.scaleX, numbers);
        ShowDraggedFrame(frame);
    });
    if (!end) ShowDraggedFrame(start);
    if (CurrentFrame() != start) ShowMovedFrame();
}

void RotateFrameWithMouse(POINT pressed) {
    const FrameSettings start = CurrentFrame();
    const auto end = FollowDrag(PreviewItem(), pressed, [&](POINT point) {
        const auto turned = TurnFrame(start, Preview(), pressed, point, IsKeyDown(VK_SHIFT));
        if (turned) ShowDraggedFrame(*turned);
    });
    if (!end) ShowDraggedFrame(start);
    if (CurrentFrame() == start) return;
    FinishTurn(CurrentFrame());
    ShowMovedFrame();
}

void DuplicateFrameAtCursor(POINT pressed) {
    SaveFrameSnapshot();
    DuplicateFrame(gFrameList, Preview(), pressed);
    ShowChangedFrames();
}

void DeleteCurrentFrame() {
    if (gFrameList.size() < 2) return;
    SaveFrameSnapshot();
    RemoveHeadFrame(gFrameList);
    ShowOtherCurrentFrame();
}

void AcceptFrameDrops() {
    RegisterDragDrop(PreviewItem(), {FrameOver, EndFrameDrag, FrameDropped});
}

}  // namespace qm
