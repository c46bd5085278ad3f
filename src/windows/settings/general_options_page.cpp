#include "dialogs/general_options.h"
#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/frames/options_block.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/preview/preview.h"
#include "engine/session/host_identity.h"
#include "engine/session/option_sets.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/support/web_reminders.h"
#include "engine/support/web_services.h"
#include "engine/tone/tone_context.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/pick_color.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/presets/name_prompt.h"
#include "windows/kit/presets/preset_lists.h"
#include "windows/settings/options_page.h"

namespace qm {
using namespace dialogs::general_options;
namespace {

// The gamma depends on where the picture comes from.
TonePicture CurrentTonePicture() {
    return {.transparent = gOriginalKind.transparent, .fromCamera = gCurrentImage.isCameraRaw};
}

class GeneralOptionsPage : public OptionsPage {
 public:
    GeneralOptionsPage(HWND dialog, OptionsEditor& editor) : OptionsPage(dialog, kDialog, editor) {}

 private:
    enum Text {
        kFirstLength = 800,
        kLastLength = 801,
        kFirstPrintLength = 656,
        kLastPrintLength = 658,
        kFirstRadius = 807,
        kLastRadius = 809,
        kFirstColorModel = 826,
        kLastColorModel = 827,
        kFirstInterpolation = 836,
        kLastInterpolation = 837,
        kFirstLightness = 565,
        kLastLightness = 567,
        kProgramDefaults = 555,
        kSaveSet = 560,
        kDeleteSet = 561,
        kSetNamePrompt = 563,
        kFactorySettings = 564,
        kProfilesMissing = 60307,
        kSetDamaged = 60403,
        kSetNotStored = 60404,
        kScratchTitle = 1021,
        kCameraGamma = 60402,
    };

    void InitPage() override {
        FillLists();
        NameChoices();
        m_switches = {
            SwitchFor(kGammaForHdr, &GeneralSettings::generalGammaForHDR),
            SwitchFor(kReopen, &GeneralSettings::generalReopenQM),
            SwitchFor(kOpenLightTable, &GeneralSettings::generalOpenKWTStart),
            SwitchFor(kLaunchViewer, &GeneralSettings::generalLaunchViewer),
            SwitchFor(kRealtime, &GeneralSettings::generalNoRealtime, true),
            SwitchFor(kKeepSetting, &GeneralSettings::generalKeepSetting),
        };
        SetNumbers({
            GammaField(),
            NumberFor(kGamma48Bit, &GeneralSettings::generalGamma48Bit, 2),
            QFactorField(),
            NumberFor(kSoftMaskEdge, &GeneralSettings::generalSizeSoftMask, 2),
        });
        m_notForJobs = {kColorModel, kUnits,  kDensitometerRadius, kDefaultSetting, kOptionSets,
                        kQFactor,    kReopen, kOpenLightTable,     kLaunchViewer};

        if (gCurrentImage.isCameraRaw) SetItemString(m_window, kGammaLabel, kCameraGamma);
        ShowItemUnlessOffscreen(m_window, kGammaForHdr, gCurrentImage.isDeep);
        ShowItemUnlessOffscreen(m_window, kLaunchViewer, IsOwnHostApplication());
        ShowItemUnlessOffscreen(m_window, kWelcomeLabel, HasWebServices());
        ShowItemUnlessOffscreen(m_window, kOpenWelcome, HasWebServices());
    }

    void FillLists() {
        const auto fill = [this](int combo, int firstText, int lastText) {
            AddStringResourcesToCombo(m_window, combo, firstText, lastText);
        };
        fill(kColorModel, kFirstColorModel, kLastColorModel);
        fill(kUnits, kFirstLength, kLastLength);
        fill(kUnits, kFirstPrintLength, kLastPrintLength);
        fill(kDensitometerRadius, kFirstRadius, kLastRadius);
        fill(kInterpolation, kFirstInterpolation, kLastInterpolation);
        fill(kPreviewLight, kFirstLightness, kLastLightness);
        ComboAddString(m_window, kDefaultSetting, LoadString(kProgramDefaults));
        FillComboWithStoredNames(m_window, kDefaultSetting, {.leading = 1},
                                 {.store = gPreferenceFile, .type = kSettingsSetType});
    }

    void NameChoices() {
        GeneralSettings& settings = WritableGeneralSettings();
        m_choices = {
            {kColorModel, [&settings] { return settings.generalColourModelRGB ? 1 : 2; },
             [&settings](int position) { settings.generalColourModelRGB = position != 2; }},
            ChoiceFor(kUnits, &GeneralSettings::generalMeasureUnits),
            ChoiceFor(kDensitometerRadius, &GeneralSettings::generalDensioRadius),
            ChoiceFor(kInterpolation, &GeneralSettings::generalInterpolation),
            {kPreviewLight, [&settings] { return settings.generalPreviewLight; },
             [&settings](int position) {
                 settings.generalPreviewLight = static_cast<uint16_t>(position);
                 RefreshPreviewFromStore();
             }},
            {kDefaultSetting, [this] { return DefaultSettingPosition(); },
             [this, &settings](int position) {
                 settings.internalDefaultSettingRsrcId = static_cast<int32_t>(
                     position == 1 ? 0 : ComboGetItemData(m_window, kDefaultSetting, position));
                 m_editor.choseDefaults = true;
             }},
            {kOptionSets, [this] { return OptionSetPosition(); },
             [this](int position) { ChooseOptionSet(position); }},
        };
    }

    // That of the current picture's kind; all kinds have the same range. New frames get it too.
    static NumberField GammaField() {
        NumberField field = NumberFor(kGamma, &GeneralSettings::generalGammaR, 2);
        field.value = [] { return GetCurrentGamma(gGeneralSettings, CurrentTonePicture()); };
        field.setValue = [](double value) {
            SetCurrentGamma(WritableGeneralSettings(), CurrentTonePicture(), value);
            for (auto& block : WritableDefaultFrameSettings().toneBlocks) block.gamma = value;
        };
        return field;
    }

    static NumberField QFactorField() {
        NumberField field = NumberFor(kQFactor, &GeneralSettings::generalQFactor, 1);
        field.setValue = [](double value) {
            WritableGeneralSettings().generalQFactor = value;
            FrameSettings& frame = WritableDefaultFrameSettings();
            frame.qFactor = value;
            frame.inputResolution = static_cast<int16_t>(frame.outputResolution * value);
        };
        return field;
    }

    void ShowOtherOptions() override {
        SetItemTextIfChanged(m_window, kScratchFolder,
                             LoadText(gGeneralSettings.generalScratchDisk));
        ShowButtonColor(m_window, kFrameColor,
                        static_cast<COLORREF>(gGeneralSettings.internalFrameColor));
    }

    int DefaultSettingPosition() const {
        const auto id = static_cast<uint32_t>(gGeneralSettings.internalDefaultSettingRsrcId);
        for (int position = ComboGetCount(m_window, kDefaultSetting); position > 1; --position) {
            if (ComboGetItemData(m_window, kDefaultSetting, position) == id) return position;
        }
        return 1;
    }

    void OnButton(int control) override {
        switch (control) {
            case kChooseScratchFolder: {
                char(&field)[256] = WritableGeneralSettings().generalScratchDisk;
                const std::string folder =
                    ChooseWritableFolder(m_window, kScratchTitle, LoadText(field));
                if (folder.empty()) return;
                SaveOptionsSnapshot();
                StorePath(field, folder);
                break;
            }
            case kFrameColor: {
                int32_t& setting = WritableGeneralSettings().internalFrameColor;
                const auto color = PickColor(m_window, static_cast<COLORREF>(setting));
                if (!color) return;
                SaveOptionsSnapshot();
                setting = static_cast<int32_t>(*color);
                break;
            }
            case kOpenWelcome:
                return ShowWelcomePage();
            default:
                return;
        }
        m_editor.OptionsChanged();
    }

    // --- Named sets of options --------------------------------------------------------------

    // Behind the stored sets stand "<Delete...>", "<Save...>" and "<Load factory settings>".
    int OptionSetPosition() {
        const std::vector<OptionSet> sets = ListOptionSets(gPreferenceFile);
        ComboReset(m_window, kOptionSets);
        for (const OptionSet& set : sets) ComboAddString(m_window, kOptionSets, set.name);
        for (int text : {kDeleteSet, kSaveSet, kFactorySettings}) {
            ComboAddString(m_window, kOptionSets, LoadString(text));
        }
        FitComboDroppedWidth(m_window, kOptionSets);
        const int32_t matching = FindMatchingOptionSet(gPreferenceFile, WithMonitorChoice());
        for (size_t i = 0; i < sets.size(); ++i) {
            if (sets[i].id == matching) return static_cast<int>(i) + 1;
        }
        return static_cast<int>(sets.size()) + 2;
    }

    GeneralSettings WithMonitorChoice() const {
        GeneralSettings settings = gGeneralSettings;
        settings.cmsInternalToMonitor = m_editor.monitorChoice;
        return settings;
    }

    void ChooseOptionSet(int position) {
        const std::vector<OptionSet> sets = ListOptionSets(gPreferenceFile);
        const auto index = static_cast<size_t>(position) - 1;
        if (index < sets.size()) {
            LoadSet(sets[index]);
        } else if (index == sets.size()) {
            RunDeleteResourcesDialog(m_window, {.store = gPreferenceFile,
                                                .type = kOptionSetType,
                                                .lowestId = kFirstOptionSetId,
                                                .inUse = FindRecordsInUse(&Use::optionSet)});
        } else if (index == sets.size() + 1) {
            SaveSet();
        } else {
            m_editor.LoadFactorySettings();
        }
    }

    void LoadSet(const OptionSet& set) {
        std::string missing;
        auto settings = LoadOptionSet(gPreferenceFile, set.id, gGeneralSettings,
                                      HostPreferenceContext(), &missing);
        if (!settings) {
            ShowError(kSetDamaged);
            return;
        }
        // The open picture is on the film that it is on. Only hot folders take that from a set.
        settings->internalNegative = gGeneralSettings.internalNegative;
        settings->internalNegativeNikon = gGeneralSettings.internalNegativeNikon;
        settings->internalKodachrome = gGeneralSettings.internalKodachrome;
        m_editor.monitorChoice = settings->cmsInternalToMonitor;
        m_editor.choseDefaults = false;
        const uint8_t monitor = gGeneralSettings.cmsInternalToMonitor;
        WritableGeneralSettings() = *settings;
        WritableGeneralSettings().cmsInternalToMonitor = monitor;
        m_editor.takenAsShown.insert(ChosenFiles::kAll);
        RefreshPreviewFromStore();
        if (!missing.empty()) ShowWarning(LoadString(kProfilesMissing) + "\n\n" + missing);
    }

    void SaveSet() {
        const auto name =
            PromptForName(m_window, ProposeOptionSetName(gPreferenceFile), kSetNamePrompt);
        if (!name) return;
        if (FindResourceByName(gPreferenceFile, kOptionSetType, *name) &&
            !ConfirmReplacing(m_window, *name)) {
            return;
        }
        const auto id = SaveOptionSet(gPreferenceFile, *name, WithMonitorChoice());
        if (id) {
            WritableGeneralSettings().internalSaveOptRsrcId = *id;
        } else {
            ShowError(TextWithWriteObstacle(kSetNotStored, gPreferenceFile.Path()));
        }
    }
};

}  // namespace

std::unique_ptr<OptionsPage> MakeGeneralOptionsPage(HWND dialog, OptionsEditor& editor) {
    return std::make_unique<GeneralOptionsPage>(dialog, editor);
}

}  // namespace qm
