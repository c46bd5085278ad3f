#include "windows/tone/contrast_dialog.h"

#include "dialogs/contrast.h"
#include "engine/frames/frame_list.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tool_dialog.h"

namespace qm {
using namespace dialogs::contrast;
namespace {

class ContrastDialog : public ToolDialog {
 public:
    explicit ContrastDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kContrast) {}

 private:
    void InitTool() override {
        // Who opens the tool wants to use it.
        CurrentFrame().contrastOptimisationOn = 1;
        SetFields(
            {PercentField(kStrength, kStrengthSlider, &FrameSettings::contrastStrength),
             PercentField(kShadowWidth, kShadowWidthSlider, &FrameSettings::contrastShadowWidth),
             PercentField(kSaturation, kSaturationSlider, &FrameSettings::contrastSaturation)});
        UpdateToolPreview();
    }
    static NumberField PercentField(int edit, int slider, uint8_t FrameSettings::*setting) {
        return {.edit = edit,
                .slider = slider,
                .value = [setting] { return CurrentFrame().*setting; },
                .setValue = [setting](double value) { CurrentFrame().*setting = uint8_t(value); }};
    }

    void ShowValues() override {
        const bool isOn = CurrentFrame().contrastOptimisationOn;
        SetItemCheck(m_window, kSwitch, isOn);
        for (const int item : {kStrength, kStrengthSlider, kShadowWidth, kShadowWidthSlider,
                               kSaturation, kSaturationSlider}) {
            EnableItem(m_window, item, isOn);
        }
    }

    bool OnToolCommand(int control, int) override {
        if (control != kSwitch) return false;
        TakeUndoPoint();
        CurrentFrame().contrastOptimisationOn = IsItemChecked(m_window, kSwitch);
        Changed();
        return true;
    }

    // The switch stays as it is.
    void ResetValues() override {
        FrameSettings& frame = CurrentFrame();
        frame.contrastStrength = SavedFrame().contrastStrength;
        frame.contrastShadowWidth = SavedFrame().contrastShadowWidth;
        frame.contrastSaturation = SavedFrame().contrastSaturation;
    }
};

}  // namespace

void RunContrastOptimisationDialog(HWND owner) { ContrastDialog(owner).RunTool(); }

}  // namespace qm
