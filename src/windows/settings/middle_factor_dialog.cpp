#include "windows/settings/middle_factor_dialog.h"

#include "dialogs/middle_factors.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/options_block.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/settings/general_settings.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {
using namespace dialogs::middle_factors;
namespace {

class MiddleFactorDialog : public DialogPanelBase {
 public:
    explicit MiddleFactorDialog(HWND owner) : DialogPanelBase(owner, kDialog) {
        RememberPlace(DialogPlace::kMiddleFactors);
        m_takesUndoKey = true;
    }

 private:
    // People see the whole factor in tenths; the setting holds how much it differs from the usual.
    static NumberField Factor(int edit, int slider, float GeneralSettings::*setting,
                              float usualFactor, double smallest, double largest) {
        return {.edit = edit,
                .slider = slider,
                .smallest = smallest,
                .largest = largest,
                .value = [=] { return usualFactor * 10 + double(gGeneralSettings.*setting); },
                .setValue =
                    [=](double value) {
                        WritableGeneralSettings().*setting =
                            static_cast<float>(value) - usualFactor * 10;
                    }};
    }

    bool OnInitDialog() override {
        const AutoLevelsInput usual;
        m_fields.Attach(
            m_window,
            {Factor(kHighlight, kHighlightSlider, &GeneralSettings::autoMiddleFactorLight,
                    usual.lightBaseFactor, -100, 0),
             Factor(kShadow, kShadowSlider, &GeneralSettings::autoMiddleFactorShadow,
                    usual.shadowBaseFactor, 0, 100)},
            {.beforeChange = SaveOptionsSnapshot, .changed = [this](bool) { ShowEffect(); }});
        SaveOptionsSnapshot();
        ShowEffect();
        return true;
    }

    void ShowEffect() {
        m_fields.Show();
        if (ComputeAutoLevels({})) UpdatePreview(CurrentFrame());
    }

    bool OnCommand(int control, int notification) override {
        if (m_fields.HandleCommand(control, notification)) return true;
        switch (control) {
            case IDOK:
                m_fields.Correct();
                return m_done = true;
            case IDCANCEL:
                WritableGeneralSettings().autoMiddleFactorLight = m_light;
                WritableGeneralSettings().autoMiddleFactorShadow = m_shadow;
                WritableMasterToneRecord() = m_tone;
                CurrentFrame() = m_frame;
                UpdatePreview(CurrentFrame());
                return m_done = true;
            case kReset:
                SaveOptionsSnapshot();
                WritableGeneralSettings().autoMiddleFactorLight = 0;
                WritableGeneralSettings().autoMiddleFactorShadow = 0;
                ShowEffect();
                return true;
            case kUndoCommand:
                m_fields.EndTyping();
                SwapOptionsSnapshot();
                ShowEffect();
                return true;
            default:
                return false;
        }
    }
    bool OnScroll(int control, int code) override { return m_fields.HandleScroll(control, code); }
    bool OnTimer(uintptr_t id) override { return m_fields.HandleTimer(id); }

    NumberFields m_fields;
    // For Cancel.
    float m_light = gGeneralSettings.autoMiddleFactorLight;
    float m_shadow = gGeneralSettings.autoMiddleFactorShadow;
    ToneChannelBlock m_tone = gMasterToneRecord;
    FrameSettings m_frame = CurrentFrame();
};

}  // namespace

void RunMiddleFactorDialog(HWND owner) { MiddleFactorDialog(owner).Run(); }

}  // namespace qm
