/*
 * Lets the person mark red eyes with a rectangle tool on the preview and set how they are detected
 * and darkened. The frame holds only the name of a stored text with its marks; a press on the
 * preview runs the mask tool on a copy of them and stores the result under a new choice of name.
 * Everything goes through `CurrentFrame()` at the time of use, so the dialog keeps working when a
 * press selects another frame.
 */
#include "windows/retouch/red_eye_dialog.h"

#include "dialogs/red_eyes.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/retouching.h"
#include "engine/frames/selection_masks.h"
#include "engine/session/frame_edits.h"
#include "windows/frames/frame_mouse.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/mask_tools.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"

namespace qm {
using namespace dialogs::red_eyes;
namespace {

constexpr uint8_t kUsualDetection = 25, kUsualDarkness = 30;

class RedEyeDialog : public ToolDialog {
 public:
    explicit RedEyeDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kRedEyes) {}

 private:
    static std::string Marks() { return LoadText(CurrentFrame().redEyeName); }

    // The functions keep the pointer to the member, not a frame, so a slider follows the
    // selection. Values must fit 0 to 255, and fractions are cut off.
    static NumberField Slider(int slider, uint8_t FrameSettings::*setting) {
        return {.slider = slider,
                .value = [setting] { return CurrentFrame().*setting; },
                .setValue = [setting](double value) { CurrentFrame().*setting = uint8_t(value); }};
    }

    void InitTool() override {
        SetFields({Slider(kDetection, &FrameSettings::redEyeDetection),
                   Slider(kDarkness, &FrameSettings::redEyeDarkness)});
        SetTimer(m_window, kCursorTimer, kCursorInterval);
    }

    void ShowValues() override {
        EnableItem(m_window, kOff, !Marks().empty());
        ShowRedEyeMarks();
    }

    bool OnToolCommand(int control, int) override {
        // Other controls stop at the comparison and are reported as not handled. Only the name is
        // cleared here, not the stored text.
        return control == kOff && Change([] { CurrentFrame().redEyeName = {}; });
    }

    // Resets the two strengths and leaves the marks as they are.
    void ResetValues() override {
        CurrentFrame().redEyeDetection = kUsualDetection;
        CurrentFrame().redEyeDarkness = kUsualDarkness;
    }

    // Shift adds to the marks, Alt cuts out of them, and a click removes them.
    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (mouse.kind != MouseInput::Press || mouse.isRightButton) return false;
        // Taken before the selection or the marks can change.
        TakeUndoPoint();
        // Each picture of an album page has its own marks.
        const FrameHit hit = FindFrameAt(mouse.point);
        // The other frame must be selected before `Marks()` is read below, or the tool would start
        // from the marks of the wrong picture.
        if (hit.place == FramePlace::kOtherFrame) BeginAgain([&] { SelectFrame(*hit.other); });
        const auto name =
            RunMaskSelectionTool(MaskTool::kRectangle, true, kRedEyeType, CopyRedEyes(Marks()));
        // Without a result from the tool the frame keeps its marks; `Changed` runs in both cases.
        if (name) StoreText(CurrentFrame().redEyeName, *name);
        Changed();
        return true;
    }

    int PreviewCursor() override { return GetMaskToolCursor(MaskTool::kRectangle, true); }

    // Refreshes the cursor even while the mouse rests. Other timers are left to the caller by
    // answering false.
    bool OnToolTimer(uintptr_t id) override {
        if (id != kCursorTimer) return false;
        UpdatePreviewCursor();
        return true;
    }

    // Undoes what `InitTool` and the mask tool set up, the timer and the overlay, then clears away
    // records that are no longer used.
    void OnToolClosed() override {
        KillTimer(m_window, kCursorTimer);
        SetOverlayTool();
        RemoveUnusedFrameRecords();
    }

    static constexpr unsigned kCursorInterval = 100;  // ms
};

}  // namespace

void RunRedEyeDialog(HWND owner) { RedEyeDialog(owner).RunTool(); }

}  // namespace qm
