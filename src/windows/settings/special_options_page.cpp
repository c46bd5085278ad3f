/*
 * Fills and runs one page of the Options dialog. InitPage puts most of the controls into the
 * tables of OptionsPage, which then shows and stores them without further code here. What doesn't
 * fit a table, the album folder and the pair of full-screen buttons, is shown by ShowOtherOptions
 * and changed by OnButton. The monochrome switch also decides whether one entry of the filter list
 * can be chosen.
 */
#include "dialogs/special_options.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/options_block.h"
#include "engine/session/general_preferences.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/settings/options_page.h"

namespace qm {
using namespace dialogs::special_options;
namespace {

class SpecialOptionsPage : public OptionsPage {
 public:
    SpecialOptionsPage(HWND dialog, OptionsEditor& editor) : OptionsPage(dialog, kDialog, editor) {}

 private:
    static constexpr int kWhite = 0;  // filter
    // These are the stored values of the setting, not positions of the buttons.
    enum FullScreen { kFitScreenValue = 2, kFullSizeValue = 3 };
    enum Text { kFirstFilterName = 802, kLastFilterName = 805, kAlbumTitle = 27055 };

    void InitPage() override {
        // The four names, 802 to 805, get positions 1 to 4, which ChoiceFor stores as 0 to 3. The
        // order of the strings must therefore follow the values of the setting.
        AddStringResourcesToCombo(m_window, kColorFilter, kFirstFilterName, kLastFilterName);
        m_choices = {ChoiceFor(kColorFilter, &GeneralSettings::specialColourFilter)};
        m_switches = {
            {kMonochrome, [] { return gGeneralSettings.specialPrescanMonochrome != 0; },
             [](bool isOn) { SetMonochromePreview(WritableGeneralSettings(), isOn); }},
            SwitchFor(kFinePreview, &GeneralSettings::specialUseHiReQQ),
            SwitchFor(kLimitGamma, &GeneralSettings::specialLimitGammaslope),
        };
        SetNumbers({NumberFor(kCacheSize, &GeneralSettings::specialMaxCacheSize)});
        m_notForJobs = {kMonochrome, kFinePreview, kChooseAlbumFolder, kCacheSize};
    }

    void ShowOtherOptions() override {
        const GeneralSettings& settings = gGeneralSettings;
        // Positions count from 1, so filter 0 is entry 1. While the preview is monochrome the grey
        // bit makes Choose refuse this entry; writing 0 lifts that again.
        ComboSetItemData(m_window, kColorFilter, kWhite + 1,
                         settings.specialPrescanMonochrome ? kComboGreyedBit : 0);
        SetItemTextIfChanged(m_window, kAlbumFolder, LoadText(settings.specialAlbumFolder));
        // Any stored value other than 3 shows as fit to screen, so one of the two buttons is
        // always marked.
        CheckRadioButton(m_window, kFitScreen, kFullSize,
                         settings.specialFSPreviewType == kFullSizeValue ? kFullSize : kFitScreen);
    }

    void OnButton(int control) override {
        GeneralSettings& settings = WritableGeneralSettings();
        switch (control) {
            case kFitScreen:
            case kFullSize:
                SaveOptionsSnapshot();
                settings.specialFSPreviewType =
                    control == kFullSize ? kFullSizeValue : kFitScreenValue;
                break;
            case kChooseAlbumFolder: {
                const std::string folder = ChooseWritableFolder(
                    m_window, kAlbumTitle, LoadText(settings.specialAlbumFolder));
                // Cancelling ends here, before the snapshot, and so leaves no undo point behind.
                if (folder.empty()) return;
                SaveOptionsSnapshot();
                StorePath(settings.specialAlbumFolder, folder);
                break;
            }
            default:
                return;
        }
        m_editor.OptionsChanged();
    }
};

}  // namespace

std::unique_ptr<OptionsPage> MakeSpecialOptionsPage(HWND dialog, OptionsEditor& editor) {
    return std::make_unique<SpecialOptionsPage>(dialog, editor);
}

}  // namespace qm
