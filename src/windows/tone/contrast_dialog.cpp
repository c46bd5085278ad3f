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
    static constexpr int kSettings[] = {1649, 1212, 1651, 1214, 1653, 1215};

    void InitTool() override {
        // Who opens the tool wants to use it.
        CurrentFrame().contrastOptimisationOn = 1;
        const auto field = [](int edit, int slider, uint8_t FrameSettings::*setting) {
            return NumberField{.edit = edit,
                               .slider = slider,
                               .value = [setting] { return CurrentFrame().*setting; },
                               .setValue =
                                   [setting](double value) {
                                       CurrentFrame().*setting = static_cast<uint8_t>(value);
                                   }};
        };
        SetFields({field(1212, 1649, &FrameSettings::contrastStrength),
                   field(1214, 1651, &FrameSettings::contrastShadowWidth),
                   field(1215, 1653, &FrameSettings::contrastSaturation)});
        UpdateToolPreview(false);
    }

    void ShowValues() override {
        const bool isOn = CurrentFrame().contrastOptimisationOn;
        SetItemCheck(m_window, kSwitch, isOn);
        for (int item : kSettings) EnableItem(m_window, item, isOn);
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
