/*
 * Sets up the options page for automatic adjustment, in which number fields, arrows and switches
 * are bound to members of the general settings. InitPage builds these bindings once and hands them
 * to the base class OptionsPage, so the page itself holds no values. The current image decides
 * which pair of threshold settings is edited, and whether a job entry is being edited decides
 * which of two switches is visible. The button for the middle factors opens a dialog of its own,
 * after which the editor is told that options have changed.
 */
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
        // The field shows 100 minus the setting, so a stored 95 appears as 5 and an entered 5 is
        // stored as 95. Because of this reversal the largest setting gives the smallest number of
        // the field and the other way round.
        const PrefRange range = GetSettingRange(&GeneralSettings::autoShadow);
        return {.edit = kShadowOffset,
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
        // The field is passed on unchanged, so a call can wrap a field right inside the list given
        // to SetNumbers. The arrows take whole numbers, hence the casts.
        SetArrowsRange(m_window, arrows, static_cast<int>(field.smallest),
                       static_cast<int>(field.largest));
        return field;
    }

    void InitPage() override {
        using Settings = GeneralSettings;
        // Camera raw images have thresholds of their own. The choice is made here once, and the
        // two threshold fields keep editing that pair.
        const bool isCamera = gCurrentImage.isCameraRaw;
        SetNumbers({
            WithArrows(kHighlightThresholdArrows,
                       NumberFor(kHighlightThreshold, isCamera ? &Settings::autoThresholdWhiteDC
                                                               : &Settings::autoThresholdWhite)),
            WithArrows(kShadowThresholdArrows,
                       NumberFor(kShadowThreshold, isCamera ? &Settings::autoThresholdBlackDC
                                                            : &Settings::autoThresholdBlack)),
            WithArrows(kHighlightOffsetArrows, NumberFor(kHighlightOffset, &Settings::autoLight)),
            WithArrows(kShadowOffsetArrows, ShadowField()),
            WithArrows(kCastRemovalArrows,
                       NumberFor(kCastRemoval, &Settings::autoColourCaseRemove)),
            WithArrows(kAutoFrameInsetArrows,
                       NumberFor(kAutoFrameInset, &Settings::autoAutoFrameInset)),
            WithArrows(kFindFrameInsetArrows,
                       NumberFor(kFindFrameInset, &Settings::internalFindFrameInset)),
            WithArrows(kMidKepTargetArrows,
                       NumberFor(kMidKepTarget, &Settings::autoMidKepFixedVal)),
        });
        // Auto contrast is read and written through a pair of functions instead of a settings
        // member. Any number but 0 counts as on.
        m_switches = {
            SwitchFor(kHighlightLevels, &Settings::autoUseLevelThrWhite),
            SwitchFor(kShadowLevels, &Settings::autoUseLevelThrBlack),
            SwitchFor(kRemovesCast, &Settings::autoNoColourCaseRemove, true),
            {kAutoContrast, [] { return GetAutoContrastForOriginal() != 0; },
             [](bool isOn) { SetAutoContrastForOriginal(isOn); }},
            SwitchFor(kAdjustsOnOpening, &Settings::autoAdjustOnOpen),
            SwitchFor(kSetsSaturation, &Settings::autoUseACR),
            SwitchFor(kUsesMidKepTarget, &Settings::autoMidKepFixedUse),
            SwitchFor(kAutoCalibration, &Settings::autoIT8Calib),
        };
        // A field and its arrows are separate controls, so both have to be listed.
        m_notForJobs = {kHighlightThreshold,    kHighlightThresholdArrows,
                        kHighlightLevels,       kShadowThreshold,
                        kShadowThresholdArrows, kShadowLevels,
                        kHighlightOffset,       kHighlightOffsetArrows,
                        kShadowOffset,          kShadowOffsetArrows,
                        kMiddleFactors};
        // An entry is adjusted when its job runs.
        m_switches.push_back(SwitchFor(kAdjustsEntry, &Settings::autoWithADF));
        // These two calls use opposite conditions, so just one of the two switches is shown.
        ShowItemUnlessOffscreen(m_window, kAdjustsEntry, IsEditingJobEntry());
        ShowItemUnlessOffscreen(m_window, kSetsSaturation, !IsEditingJobEntry());
    }

    void OnButton(int control) override {
        if (control != kMiddleFactors) return;
        // The dialog's result isn't looked at, so the editor is notified however it was closed.
        RunMiddleFactorDialog(m_window);
        m_editor.OptionsChanged();
    }
};

}  // namespace

std::unique_ptr<OptionsPage> MakeAutoOptionsPage(HWND dialog, OptionsEditor& editor) {
    return std::make_unique<AutoOptionsPage>(dialog, editor);
}

}  // namespace qm
