#include "windows/tone/motive_dialog.h"

#include <string>

#include "dialogs/motive.h"
#include "engine/base/files/write_problem.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/motive_presets.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/presets/name_prompt.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
using namespace dialogs::motive;
namespace {

class MotiveDialog : public ToolDialog {
 public:
    explicit MotiveDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kMotive) {}

    int Choose() {
        RunTool();
        return m_chosen;
    }

 private:
    struct Value {
        int check;
        int slider;
        int label;
        int step;  // of the value for one of the slider
        int16_t MotivePreset::*value;
        uint8_t MotivePreset::*isUsed;
    };
    static constexpr Value kValues[] = {{kUseContrast, kContrastSlider, kContrast, 1,
                                         &MotivePreset::contrast, &MotivePreset::useContrast},
                                        {kUseBrightness, kBrightnessSlider, kBrightness, 2,
                                         &MotivePreset::brightness, &MotivePreset::useBrightness},
                                        {kUseHighlights, kHighlightsSlider, kHighlights, 1,
                                         &MotivePreset::highlights, &MotivePreset::useHighlights},
                                        {kUseShadows, kShadowsSlider, kShadows, 1,
                                         &MotivePreset::shadows, &MotivePreset::useShadows}};
    struct Flag {
        int check;
        uint8_t MotivePreset::*flag;
    };
    static constexpr Flag kFlags[] = {
        {kPreserveCast, &MotivePreset::preserveCast},
        {kPreserveHighlightCast, &MotivePreset::preserveHighlightCast},
        {kPreserveShadowCast, &MotivePreset::preserveShadowCast}};
    static constexpr int kMostSteps = 50;

    void InitTool() override {
        for (const Value& value : kValues)
            SetTrackbarRange(m_window, value.slider, -kMostSteps, kMostSteps);
        FillMotives();
    }

    // Only motives that people have made can be changed here.
    void FillMotives() {
        FillMotivePresetCombo(m_window, kMotives);
        for (int motive = 0; motive < kUserDefinedMotive; ++motive)
            ComboSetItemData(m_window, kMotives, motive + 1, kComboGreyedBit);
    }

    void ShowValues() override {
        for (const Value& value : kValues) {
            const bool isUsed = m_preset.*value.isUsed;
            SetItemCheck(m_window, value.check, isUsed);
            EnableItem(m_window, value.slider, isUsed);
            SetTrackbarPos(m_window, value.slider, m_preset.*value.value / value.step);
            SetItemIntIfChanged(m_window, value.label, m_preset.*value.value);
        }
        for (const Flag& flag : kFlags) SetItemCheck(m_window, flag.check, m_preset.*flag.flag);
        SelectMatchingMotive();
        const int motive = SelectedMotive();
        EnableItem(m_window, kSave, motive == kUserDefinedMotive);
        EnableItem(m_window, kRemove, motive >= kFirstStoredMotive);
    }

    int SelectedMotive() const { return ComboGetSelection(m_window, kMotives) - 1; }

    // Among those that can be chosen here.
    void SelectMatchingMotive() {
        int match = kUserDefinedMotive;
        for (int motive = ComboGetCount(m_window, kMotives) - 1; motive >= kFirstStoredMotive;
             --motive) {
            const auto preset = GetMotivePreset(gPreferenceFile, motive);
            if (preset && MotivePresetsEqual(*preset, m_preset)) match = motive;
        }
        ComboSelect(m_window, kMotives, match + 1);
    }

    bool OnToolScroll(int control, int) override {
        for (const Value& value : kValues) {
            if (control != value.slider) continue;
            m_preset.*value.value =
                static_cast<int16_t>(GetTrackbarPos(m_window, control) * value.step);
            ShowValues();
            return true;
        }
        return false;
    }

    bool OnToolCommand(int control, int notification) override {
        for (const Value& value : kValues)
            if (control == value.check) return TakeFlag(control, value.isUsed);
        for (const Flag& flag : kFlags)
            if (control == flag.check) return TakeFlag(control, flag.flag);
        switch (control) {
            case kMotives:
                if (notification == CBN_SELCHANGE) ChooseMotive();
                return true;
            case kSave:
                SaveMotive();
                return true;
            case kRemove:
                RemoveMotive(SelectedMotive());
                FillMotives();
                ShowValues();
                return true;
            default:
                return false;
        }
    }
    // Those behind it move up. So it must stay when any frame names one of them.
    void RemoveMotive(int motive) {
        const RecordsInUse inUse = FindRecordsInUse([motive](const Use& use) {
            return use.frame ? std::min<int>(use.frame->imageType, motive) : 0;
        });
        if (MayDelete(m_window, inUse, motive)) RemoveUserMotivePreset(gPreferenceFile, motive);
    }

    bool TakeFlag(int control, uint8_t MotivePreset::*flag) {
        m_preset.*flag = IsItemChecked(m_window, control);
        ShowValues();
        return true;
    }
    void ChooseMotive() {
        if (const auto preset = GetMotivePreset(gPreferenceFile, SelectedMotive()))
            m_preset = *preset;
        ShowValues();
    }

    void SaveMotive() {
        constexpr int kDefaultName = 5300, kPrompt = 5301;
        constexpr int kNotSaved = 60370;
        const auto name = PromptForName(m_window, LoadString(kDefaultName), kPrompt);
        if (!name) return;
        MotiveSaveResult result = SaveUserMotivePreset(gPreferenceFile, m_preset, *name);
        if (result == MotiveSaveResult::NameTaken) {
            if (!ConfirmReplacing(m_window, *name)) return;
            result = SaveUserMotivePreset(gPreferenceFile, m_preset, *name, SameName::kReplace);
        }
        if (result != MotiveSaveResult::Saved)
            ShowError(TextWithWriteObstacle(kNotSaved, gPreferenceFile.Path()));
        FillMotives();
        ShowValues();
    }

    void ResetValues() override { m_preset = {}; }
    bool CanClose(bool keepsChanges) override {
        if (keepsChanges) m_chosen = SelectedMotive();
        return true;
    }

    MotivePreset m_preset;
    int m_chosen = kUserDefinedMotive;
};

}  // namespace

void FillMotivePresetCombo(HWND window, int combo) {
    constexpr int kNames[] = {15, 16, 17, 18, 19, 20, 21, 22, 27, 34, 35, 40};  // texts
    ComboReset(window, combo);
    for (const int text : kNames) ComboAddString(window, combo, LoadString(text));
    for (const std::string& name : GetStoredMotiveNames(gPreferenceFile))
        ComboAddString(window, combo, name);
    FitComboDroppedWidth(window, combo);
}

int RunMotiveDialog(HWND owner) { return MotiveDialog(owner).Choose(); }

}  // namespace qm
