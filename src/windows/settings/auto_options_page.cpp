#include "dialogs/auto_options.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/auto_contrast.h"
#include "engine/source/current_image.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/places/control_places.h"
#include "windows/settings/middle_factor_dialog.h"
#include "windows/settings/options_page.h"

namespace qm {
using namespace dialogs::auto_options;
namespace {

class AutoOptionsPage : public OptionsPage {
 public:
    AutoOptionsPage(HWND dialog, OptionsEditor& editor) : OptionsPage(dialog, kDialog, editor) {}

 private:
    // Shown as what is left of the range.
    static NumberField ShadowField() {
        const PrefRange range = GetSettingRange(&GeneralSettings::autoShadow);
        return {.edit = 1144,
                .smallest = 100 - range.largest,
                .largest = 100 - range.smallest,
                .value = [] { return 100.0 - gGeneralSettings.autoShadow; },
                .setValue =
                    [](double value) {
                        WritableGeneralSettings().autoShadow = static_cast<uint16_t>(100 - value);
                    }};
    }

    // The arrows beside a field end where its range does.
    NumberField WithArrows(int arrows, NumberField field) const {
        SetArrowsRange(m_window, arrows, static_cast<int>(field.smallest),
                       static_cast<int>(field.largest));
        return field;
    }

    void InitPage() override {
        using Settings = GeneralSettings;
        const bool isCamera = gCurrentImage.isCameraRaw;
        SetNumbers({
            WithArrows(1129, NumberFor(1142, isCamera ? &Settings::autoThresholdWhiteDC
                                                      : &Settings::autoThresholdWhite)),
            WithArrows(1152, NumberFor(1153, isCamera ? &Settings::autoThresholdBlackDC
                                                      : &Settings::autoThresholdBlack)),
            WithArrows(1130, NumberFor(1143, &Settings::autoLight)),
            WithArrows(1131, ShadowField()),
            WithArrows(1133, NumberFor(1148, &Settings::autoColourCaseRemove)),
            WithArrows(1135, NumberFor(1149, &Settings::autoAutoFrameInset)),
            WithArrows(1161, NumberFor(1160, &Settings::internalFindFrameInset)),
            WithArrows(1132, NumberFor(1145, &Settings::autoMidKepFixedVal)),
        });
        m_switches = {
            SwitchFor(1277, &Settings::autoUseLevelThrWhite),
            SwitchFor(1278, &Settings::autoUseLevelThrBlack),
            SwitchFor(1280, &Settings::autoNoColourCaseRemove, true),
            {1138, [] { return GetAutoContrastForOriginal() != 0; },
             [](bool isOn) { SetAutoContrastForOriginal(isOn); }},
            SwitchFor(1140, &Settings::autoAdjustOnOpen),
            SwitchFor(kSetsSaturation, &Settings::autoUseACR),
            SwitchFor(1279, &Settings::autoMidKepFixedUse),
            SwitchFor(1156, &Settings::autoIT8Calib),
        };
        m_notForJobs = {1142, 1129, 1277, 1153, 1152, 1278, 1143, 1130, 1144, 1131, kMiddleFactors};
        // An entry is adjusted when its job runs.
        m_switches.push_back(SwitchFor(kAdjustsEntry, &Settings::autoWithADF));
        ShowItemUnlessOffscreen(m_window, kAdjustsEntry, IsEditingJobEntry());
        ShowItemUnlessOffscreen(m_window, kSetsSaturation, !IsEditingJobEntry());
    }

    void OnButton(int control) override {
        if (control != kMiddleFactors) return;
        RunMiddleFactorDialog(m_window);
        m_editor.OptionsChanged();
    }
};

}  // namespace

std::unique_ptr<OptionsPage> MakeAutoOptionsPage(HWND dialog, OptionsEditor& editor) {
    return std::make_unique<AutoOptionsPage>(dialog, editor);
}

}  // namespace qm
