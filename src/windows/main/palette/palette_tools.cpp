#include "windows/main/palette/palette_tools.h"

#include "engine/base/alerts.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/retouching.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_snapshots.h"
#include "engine/source/session_view.h"
#include "platform/services.h"
#include "windows/frames/frame_mouse.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/selective/grey_dialog.h"
#include "windows/selective/selective_dialog.h"
#include "windows/settings/options_dialog.h"
#include "windows/tone/color_balance_dialog.h"
#include "windows/tone/expert_dialog.h"
#include "windows/tone/gradation_dialog.h"
#include "windows/tone/histogram_dialog.h"
#include "windows/tone/midkep_dialog.h"

namespace qm {

void ToggleFrameZoom() {
    if (IsPreviewZoomed()) return LeaveZoomIfZoomed();
    ShowZoomNotice();
    ZoomToCurrentFrame();
}

void AdjustFrameAutomatically() {
    SaveFrameSnapshot();
    AdjustFrameToChange();
}

void AdjustFrameToChange() {
    const bool control = IsKeyDown(VK_CONTROL);
    // Nobody has set corrections by hand there.
    if (IsBasicMode()) ResetFrameCorrections(Reset::kCorrections);
    if (IsKeyDown(VK_ALT) && !control) return ResetAutoValues();
    if (!ComputeAutoLevels({.invertsCast = IsKeyDown(VK_SHIFT), .followsColors = control})) {
        MessageBeep();
    }
}

int PipetteCursorUnderMouse() {
    // With Alt the button resets, and these images have no levels to choose.
    const FrameSettings& frame = CurrentFrame();
    if (IsKeyDown(VK_ALT) || frame.bitsPerChannel == 1 || IsUnprocessed(frame)) return 0;
    RECT button;
    const POINT mouse = GetCursorPos();
    const HWND palette = GetControlPalette();
    if (!IsPointInItem(palette, kPipettesCommand, mouse) ||
        !GetItemWindowRect(palette, kPipettesCommand, &button)) {
        return 0;
    }
    const double way = double(mouse.x - button.left) / (button.right - button.left) +
                       double(mouse.y - button.top) / (button.bottom - button.top);
    return way < 0.66 ? kHighlightCursor : way > 1.2 ? kShadowCursor : kNeutralCursor;
}

void CorrectSelectively() {
    const bool isColor = CurrentFrame().imageKind == kColorImageKind;
    (isColor ? RunSelectiveColorDialog : RunGreyConversionDialog)(GetMainWindow());
}

void TogglePipettes() {
    static DoubleClicks clicks(250);
    const bool isSecond = clicks.IsSecond(kPipettesCommand);
    if (ActivePreviewTool() == PreviewTool::kFixedPipette) {
        const bool wasNeutral = ActivePipetteCursor() == kNeutralCursor;
        SetActivePreviewTool(PreviewTool::kFrames);
        if (isSecond && wasNeutral) RunMidKepDialog(GetControlPalette());
    } else {
        SaveFrameSnapshot();
        if (IsKeyDown(VK_ALT) && !IsKeyDown(VK_CONTROL)) return ResetAutoValues();
        const int cursor = PipetteCursorUnderMouse();
        SetActivePreviewTool(PreviewTool::kFixedPipette, cursor ? cursor : kNeutralCursor);
        // The next click goes to the preview.
        SetActiveWindow(GetMainWindow());
    }
    TheSessionView().FrameChanged();
}

void PutPreviewToolDown() {
    if (ActivePreviewTool() == PreviewTool::kFrames) return;
    SetActivePreviewTool(PreviewTool::kFrames);
    TheSessionView().FrameChanged();
}

void OpenHistogram() { RunHistogramDialog(GetControlPalette()); }
void OpenGradation() { RunGradationDialog(GetControlPalette()); }
void OpenGlobalColors() { RunGlobalColorDialog(GetControlPalette()); }
void OpenExpertSettings() { RunExpertDialog(GetControlPalette()); }

void UndoFrameChange() {
    if (ShowWholeFor(CurrentFrame()) || ShowWholeFor(FrameSnapshot())) return;
    const PictureChoices before = PictureChoices::Present();
    if (!SwapFrameSnapshot()) return MessageBeep();
    ChangeWithoutUndo([&before] {
        ForgetMissingRetouching(gFrameList);
        if (PictureChoices::Present() != before) ShowPictureChoices(before);
        ShowChangedFrames();
    });
}

void SelectWholeImage() {
    SaveFrameSnapshot();
    const PreviewGeometry& image = gFrameSource.preview;
    ResetFrameRect(CurrentFrame(), image.imageWidth, image.imageHeight);
    ShowChangedFrames();
    if (IsBasicMode()) PostCommand(GetMainWindow(), kAdjustToChangeCommand);
}

void OpenOptions() {
    const bool resetsAll = IsKeyDown(VK_SHIFT);
    if (!resetsAll && !IsKeyDown(VK_ALT)) return RunOptionsDialog(GetControlPalette());
    SaveFrameSnapshot();
    if (resetsAll) {
        LeaveZoomIfZoomed();
        SetPreviewColors({.simulatesOutput = GetPreviewColors().simulatesOutput});
    }
    ResetFrameCorrections(resetsAll ? Reset::kAll : Reset::kCorrectionsAndScale);
}

}  // namespace qm
