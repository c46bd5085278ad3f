/*
 * Carries out the palette's commands on the current frame. Modifier keys are read at the moment of
 * the call and choose between variants of a command. Functions that change the frame save a
 * snapshot first, which `UndoFrameChange` swaps with the present state.
 */
#include "host/windows/palette_tools.h"

#include "base/alerts.h"
#include "frames/frame_geometry.h"
#include "frames/frame_list.h"
#include "frames/frame_snapshots.h"
#include "frames/frame_source.h"
#include "frames/windows/frame_mouse.h"
#include "host/windows/frame_fields.h"
#include "host/windows/palette.h"
#include "host/windows/preview_cursor.h"
#include "host/windows/preview_zoom.h"
#include "pipeline/preview.h"
#include "pipeline/session_view.h"
#include "platform/services.h"
#include "settings/windows/options_dialog.h"
#include "tone/auto_adjust.h"
#include "ui/windows/alert_dialogs.h"
#include "ui/windows/main_window.h"
#include "ui/windows/window_places.h"

namespace qm {
namespace {

constexpr int kPipetteButton = 1066;
constexpr int kShadowCursor = 121, kHighlightCursor = 122, kNeutralCursor = 264;

}  // namespace

void ToggleFrameZoom() {
    if (!HasPreview()) return MessageBeep();
    if (IsPreviewZoomed()) return LeaveZoomIfZoomed();
    ShowZoomNotice();
    ZoomToCurrentFrame();
}

void AdjustFrameAutomatically() {
    SaveFrameSnapshot();
    const bool control = IsKeyDown(VK_CONTROL);
    // Alt with Ctrl doesn't reset, since the accelerator Ctrl+Alt+2 holds both keys down; it
    // computes levels with `followsColors` set.
    if (IsKeyDown(VK_MENU) && !control) return ResetAutoValues();
    if (!ComputeAutoLevels({.invertsCast = IsKeyDown(VK_SHIFT), .followsColors = control})) {
        MessageBeep();
    }
}

// Zero when the mouse isn't on the button, as when the command came from the keyboard.
int PipetteCursorUnderMouse() {
    RECT button;
    const POINT mouse = GetCursorPos();
    const HWND palette = GetControlPalette();
    if (!IsPointInItem(palette, kPipetteButton, mouse) ||
        !GetItemWindowRect(palette, kPipetteButton, &button)) {
        return 0;
    }
    // Adds the fractions of the way across and down, from 0 at the top left to 2 at the bottom
    // right. On a 30 by 30 button, (6, 9) gives 0.5 and the highlight, (15, 15) gives 1.0 and
    // neutral, (24, 21) gives 1.5 and the shadow.
    const double way = double(mouse.x - button.left) / (button.right - button.left) +
                       double(mouse.y - button.top) / (button.bottom - button.top);
    return way < 0.66 ? kHighlightCursor : way > 1.2 ? kShadowCursor : kNeutralCursor;
}

void TogglePipettes() {
    if (ActivePreviewTool() == PreviewTool::kFixedPipette) {
        SetActivePreviewTool(PreviewTool::kFrames);
    } else {
        // Saved on switching on, not on switching off, so ending the tool doesn't replace the
        // state to go back to.
        SaveFrameSnapshot();
        const int cursor = PipetteCursorUnderMouse();
        SetActivePreviewTool(PreviewTool::kFixedPipette, cursor ? cursor : kNeutralCursor);
        // The next click goes to the preview.
        SetActiveWindow(GetMainWindow());
    }
    TheSessionView().FrameChanged();
}

void UndoFrameChange() {
    FlushPendingFieldCorrection();
    // A swap rather than a restore, so a second call brings the change back.
    SwapFrameSnapshot();
    ShowChangedFrames();
}

void SelectWholeImage() {
    // Flushed before the snapshot, so that pending input would belong to the state that undo
    // returns to.
    FlushPendingFieldCorrection();
    SaveFrameSnapshot();
    const PreviewGeometry& image = gFrameSource.preview;
    ResetFrameRect(CurrentFrame(), image.imageWidth, image.imageHeight);
    ShowChangedFrames();
}

// Without modifiers this opens the dialog. Alt resets the current frame's corrections, Shift
// resets all, and Shift wins if both are down.
void OpenOptions() {
    const bool resetsAll = IsKeyDown(VK_SHIFT);
    if (!resetsAll && !IsKeyDown(VK_MENU)) return RunOptionsDialog(GetControlPalette());
    FlushPendingFieldCorrection();
    constexpr int kWarning = 500, kLosesFrames = 62026;
    // Asked before the snapshot is saved, so a refusal leaves the undo state alone.
    if (resetsAll && gFrameList.size() > 1 &&
        ShowAlert(kWarning, kLosesFrames, true) != kAlertYes) {
        return;
    }
    SaveFrameSnapshot();
    if (resetsAll) {
        LeaveZoomIfZoomed();
        // Everything but `simulatesOutput` goes back to its default.
        SetPreviewColors({.simulatesOutput = GetPreviewColors().simulatesOutput});
    }
    ResetFrameCorrections(resetsAll, true);
}

}  // namespace qm
