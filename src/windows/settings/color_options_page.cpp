/*
 * Sets up the options page for colour management: how colours are converted on input, for the
 * monitor and on output, and which profile files serve for that. InitPage fills the combo boxes
 * and binds them to the general settings or, for the monitor, to the editor's own choice.
 * ShowOtherOptions then derives from these values which controls are enabled and which profile
 * names are displayed. CheckOptions first clears profile paths that can't be read and then looks
 * for choices whose profiles are missing, and either finding makes it fail with a message.
 */
#include <algorithm>
#include <functional>
#include <iterator>
#include <optional>
#include <set>

#include "dialogs/color_options.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/embed_profile.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/options_block.h"
#include "engine/session/host_identity.h"
#include "engine/settings/original_kind.h"
#include "engine/source/current_image.h"
#include "platform/resources.h"
#include "windows/color/profile_combo.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/settings/options_page.h"

namespace qm {
using namespace dialogs::color_options;
namespace {

// Numbers of string resources. The two intents are the bounds of a run of consecutive strings that
// fills one combo box, so strings in between can't be moved on their own.
enum Text {
    kNone = 812,
    kProfilesText = 813,
    kEmbeddedProfileText = 835,
    kMonitorNoneText = 830,
    kMonitorProfilesText = 831,
    kMonitorAutomaticText = 832,
    kOutputRgbText = 814,
    kOutputProfilesText = 815,
    kOutputLabText = 817,
    kFirstIntent = 838,
    kLastIntent = 841,
    kKodachromeLabel = 854,
    kSynchronise = 834,
    kUnreadable = 60406,
    kYourChoice = 828,
    kIsMissing = 829,
};

// The values behind the entries of a combo box.
template <size_t Count>
int PositionOf(const int (&values)[Count], int value) {
    // Positions in a combo box count from 1. With the output modes, kLabOutput has index 2 and
    // gives 3, while a value that isn't in the table gives 1, so that the box still has a valid
    // entry selected.
    const auto* const found = std::find(values, values + Count, value);
    return found == values + Count ? 1 : static_cast<int>(found - values) + 1;
}

// Chinese has a colon of its own.
std::string WithoutColon(std::string label) {
    // The wide colon takes several bytes, so the length to cut comes from the colon found. Cutting
    // a single byte would leave a broken character at the end of the label.
    for (const std::string_view colon : {":", "："}) {
        if (label.ends_with(colon)) label.resize(label.size() - colon.size());
    }
    return label;
}

class ColorOptionsPage : public OptionsPage {
 public:
    ColorOptionsPage(HWND dialog, OptionsEditor& editor) : OptionsPage(dialog, kDialog, editor) {}

 private:
    // The order of these two tables has to match the order in which FillModes adds the entries,
    // since a position is turned into a setting by its index alone.
    static constexpr int kInputModes[] = {kPlainInput, kProfileInput, kEmbeddedInput};
    static constexpr int kOutputModes[] = {kRgbOutput, kProfileOutput, kLabOutput};
    // Values of the editor's monitorChoice, which counts from 0, while the combo box counts from
    // 1. Automatic is 2 here and the third entry there; 0 is the first entry, no conversion.
    enum MonitorMode { kProfileMonitor = 1, kAutomaticMonitor = 2 };

    using ProfilePath = char[260];

    // Returns the settings field itself, not a copy, so a caller can store a new path through it.
    // Kodachrome has a separate field, which replaces the one for other film while that option is
    // on.
    static ProfilePath& FilmProfile() {
        GeneralSettings& settings = WritableGeneralSettings();
        return settings.internalKodachrome ? settings.cmsProfileKodachrome
                                           : settings.cmsProfileScanT;
    }
    // Prints and film have profiles of their own; only that of the current original is in use.
    static ProfilePath& InputProfile() {
        return gOriginalKind.transparent ? FilmProfile()
                                         : WritableGeneralSettings().cmsProfileScanR;
    }

    // A negative is converted before any profile could describe it.
    static bool IsNegative() {
        // With the Nikon option on, a negative isn't treated as one here and keeps its input mode.
        return gGeneralSettings.internalNegative && !gGeneralSettings.internalNegativeNikon;
    }

    void InitPage() override {
        FillModes();
        AddStringResourcesToCombo(m_window, kRenderingIntent, kFirstIntent, kLastIntent);
        GeneralSettings& settings = WritableGeneralSettings();
        m_choices = {
            {kInputMode,
             [&settings] {
                 // A negative shows the first entry without touching the stored mode, so the
                 // user's choice reappears once the original is no longer a negative.
                 return IsNegative() ? 1 : PositionOf(kInputModes, settings.cmsInputToInternal);
             },
             [&settings](int position) {
                 settings.cmsInputToInternal = static_cast<uint16_t>(kInputModes[position - 1]);
             }},
            {kMonitorMode, [this] { return m_editor.monitorChoice + 1; },
             [this](int position) {
                 // The choice must be stored before the warning, which reads it to see whether
                 // automatic was picked.
                 m_editor.monitorChoice = static_cast<uint8_t>(position - 1);
                 WarnAboutHostProfile();
             }},
            {kOutputMode,
             [&settings] { return PositionOf(kOutputModes, settings.cmsInternalToOutput); },
             [this, &settings](int position) {
                 // Remembers that the user has picked the output colours here, whatever the entry.
                 m_editor.takenAsShown.insert(ChosenFiles::kOutputColors);
                 settings.cmsInternalToOutput = static_cast<uint16_t>(kOutputModes[position - 1]);
                 // Lab output has no output profile to choose, but it still builds on the working
                 // space, which is therefore loaded from its profile now.
                 if (settings.cmsInternalToOutput == kLabOutput) {
                     LoadWorkingSpaceFromProfile(settings);
                 }
             }},
            ChoiceFor(kRenderingIntent, &GeneralSettings::cmsRenderingIntent),
        };
        m_switches = {
            SwitchFor(kAskMismatch, &GeneralSettings::specialCmPoliciesAskMismatch),
            SwitchFor(kAskMissing, &GeneralSettings::specialCmPoliciesAskMissing),
            SwitchFor(kEmbedsProfile, &GeneralSettings::cmsEmbedProfile),
        };
        AddProfileList(kReflectiveProfile, settings.cmsProfileScanR, kInputClass, {kRgbSpace});
        // The field is picked while the page is set up, and the list stays bound to it. The label
        // below follows the same Kodachrome setting, so the two agree.
        AddProfileList(kFilmProfile, FilmProfile(), kInputClass, {kRgbSpace});
        if (settings.internalKodachrome) SetItemString(m_window, kFilmLabel, kKodachromeLabel);
        // What photo labs and websites expect isn't on every system.
        InstallStandardProfile(StandardSpace::kSrgb);
        // The list is read from the colour directory during this call, so the standard profile has
        // to be installed before it to be offered.
        AddProfileList(kWorkingProfile, settings.cmsProfileInternal, kDisplayClass, {kRgbSpace});
        // No device class is given for grey profiles, so only the colour space narrows this list.
        AddProfileList(kGreyProfile, settings.cmsProfileGrey, {}, {kGreySpace});
        AddProfileList(kOutputProfile, settings.cmsProfilePrinter, kOutputClass,
                       {kRgbSpace, kCmykSpace});
        m_notForJobs = {kMonitorMode};
    }

    void FillModes() {
        // An entry that isn't available is added greyed instead of being left out. Leaving it out
        // would shift the positions of those after it, and the tables of modes would no longer
        // fit.
        const auto add = [this](int combo, int text, bool isAvailable = true) {
            ComboAddItem(m_window, combo, LoadString(text), isAvailable ? 0 : kComboGreyedBit);
        };
        const PreferenceContext host = HostPreferenceContext();
        for (int text : {kNone, kProfilesText, kEmbeddedProfileText}) add(kInputMode, text);
        add(kMonitorMode, kMonitorNoneText);
        add(kMonitorMode, kMonitorProfilesText);
        add(kMonitorMode, kMonitorAutomaticText, host.hostManagesColor);
        add(kOutputMode, kOutputRgbText);
        add(kOutputMode, kOutputProfilesText, !host.isPicturePublisher);
        add(kOutputMode, kOutputLabText, !host.isPicturePublisher);
    }

    // The field is kept by reference in the choice added below, so it must outlive the page, as
    // the fields of the general settings do. Profiles are listed space by space: for output, the
    // RGB ones come before the CMYK ones.
    void AddProfileList(int combo, ProfilePath& field, std::optional<uint32_t> deviceClass,
                        std::initializer_list<uint32_t> colorSpaces) {
        std::vector<InstalledProfile> found;
        for (const uint32_t colorSpace : colorSpaces) {
            for (auto& profile : ListProfilesInColorDirectory({deviceClass, colorSpace}))
                found.push_back(std::move(profile));
        }
        // Both functions below run long after this method has returned and need the same list in
        // the same order as the combo box. They share one constant copy, which lives as long as
        // either of them.
        const auto profiles =
            std::make_shared<const std::vector<InstalledProfile>>(std::move(found));
        FillProfileCombo(m_window, combo, *profiles);
        m_choices.push_back(
            {combo,
             [this, combo, &field, profiles] {
                 // Reading the choice also selects the entry for the stored path, so the box
                 // follows changes to the field made elsewhere, such as a path cleared by
                 // CheckProfileFiles.
                 SelectProfileInCombo(m_window, combo, *profiles, LoadText(field));
                 return ComboGetSelection(m_window, combo);
             },
             [this, combo, &field, profiles](int) {
                 if (combo == kWorkingProfile)
                     m_editor.takenAsShown.insert(ChosenFiles::kWorkingProfile);
                 if (combo == kGreyProfile) m_editor.takenAsShown.insert(ChosenFiles::kGreyProfile);
                 // StorePath has to come first in this condition, as it does the storing for every
                 // combo box; the comparison only limits what follows to the working profile. An
                 // emptied path reloads the working space too but gives no warning about the host.
                 if (StorePath(field, GetSelectedProfile(m_window, combo, *profiles)) &&
                     combo == kWorkingProfile) {
                     LoadWorkingSpaceFromProfile(WritableGeneralSettings());
                     if (field[0] != 0) WarnAboutHostProfile();
                 }
             }});
    }

    // "Automatic" is right only when host and program work in the same colours.
    void WarnAboutHostProfile() {
        if (m_editor.monitorChoice != kAutomaticMonitor || gGeneralSettings.dontWarnSyncWithHost) {
            return;
        }
        bool isUnderstood = false;
        RunWarningDialog(m_window, {.messageId = kSynchronise}, isUnderstood);
        // The answer is kept in the general settings, so once the user has ticked it the test
        // above ends this method early.
        WritableGeneralSettings().dontWarnSyncWithHost = isUnderstood;
    }

    void ShowOtherOptions() override {
        GeneralSettings& settings = WritableGeneralSettings();
        // Derived from the output settings each time, since the user may just have changed the
        // output mode or its profile.
        settings.generalColourModelRGBModel = IsOutputProfileRgb(settings);
        EnableItem(m_window, kInputMode, !IsNegative());
        // The questions about profiles make sense only where profiles are used: a mismatch can be
        // asked about in profile mode, a missing profile in embedded mode as well.
        const int inputMode = GetInputMode(settings, gOriginalKind.transparent);
        EnableItem(m_window, kAskMismatch, inputMode == kProfileInput);
        EnableItem(m_window, kAskMissing,
                   inputMode == kEmbeddedInput || inputMode == kProfileInput);
        EnableProfiles();
        ShowImageProfiles();
    }

    // What is embedded into images without a profile assignment of their own.
    static EmbedProfileKind KindByPreferences() {
        EmbedProfileContext image = MakeEmbedProfileContext(CurrentFrame());
        image.hasAssignment = false;
        return GetEmbedProfileKind(gGeneralSettings, image);
    }

    // Only the profiles that take part can be chosen.
    void EnableProfiles() {
        const GeneralSettings& settings = gGeneralSettings;
        const EmbedProfileKind kind = KindByPreferences();
        const int input = IsNegative() ? 0 : settings.cmsInputToInternal;
        const bool usesInput =
            kind == EmbedProfileKind::kInput || input == kPlainInput || input == kProfileInput;
        const bool usesOutput =
            kind == EmbedProfileKind::kOutput || settings.cmsInternalToOutput == kProfileOutput;
        // The working profile lies between input and output, so using either end needs it too.
        // With output by profile, for example, the output list, the working list and the rendering
        // intent are all enabled, whatever the input mode.
        const bool usesWorking = usesInput || usesOutput || kind == EmbedProfileKind::kWorking ||
                                 kind == EmbedProfileKind::kEmbedded ||
                                 settings.cmsInternalToOutput == kLabOutput ||
                                 settings.cmsInternalToMonitor != 0;
        // Whether the original is transparent decides between these two, so at most one is
        // enabled.
        EnableItem(m_window, kReflectiveProfile, usesInput && !gOriginalKind.transparent);
        EnableItem(m_window, kFilmProfile, usesInput && gOriginalKind.transparent);
        EnableItem(m_window, kWorkingProfile, usesWorking);
        EnableItem(m_window, kOutputProfile, usesOutput);
        EnableItem(m_window, kRenderingIntent, usesWorking);
    }

    void ShowImageProfiles() {
        const auto show = [this](int item, const std::string& text) {
            // An empty text is shown as the word for none, so callers can pass on a missing
            // description as it is.
            SetItemTextIfChanged(m_window, item, text.empty() ? LoadString(kNone) : text);
        };
        const ImageProfileAssignment& image = gCurrentImage.profile;
        show(kImageMode, image.kind == ImageProfileKind::kEmbedded
                             ? LoadString(kEmbeddedProfileText)
                         : image.kind == ImageProfileKind::kFile ? LoadString(kProfilesText)
                                                                 : "");
        // An image without a conversion has no transform, and the pointer has to be tested before
        // its source is asked for.
        show(kImageProfile,
             image.transform ? image.transform->GetSource().GetDescription() : std::string());
        // Assigning a profile needs an image that comes from a file and at least one choice that
        // is possible for it.
        EnableItem(m_window, kAssignProfile,
                   !gCurrentImage.path.empty() && CheckImageProfileChoice().Any());
        show(kEmbeddedProfileName, image.embedded.GetDescription());

        // In the next image, if these options are accepted.
        EmbedProfileContext next = MakeEmbedProfileContext(CurrentFrame());
        // Uses the working profile as it stands in the options now, which can differ from the one
        // the current image was opened with.
        next.assignedDestination = ColorProfile(LoadText(gGeneralSettings.cmsProfileInternal));
        const ColorProfile profile = AssignEmbedProfile(gGeneralSettings, next);
        // The name is looked up again only when the profile has changed. On the first call nothing
        // is remembered yet, so even an empty profile gets past this line and the item is filled.
        if (profile == m_describedProfile) return;
        m_describedProfile = profile;
        const std::string description = profile.GetDescription();
        show(kEmbedProfileName,
             description.empty() ? ExtractPathFileName(profile.GetPath()) : description);
    }

    // A profile that can't be read would switch off all colour conversions.
    bool CheckOptions() override { return CheckProfileFiles() && CheckMissingProfiles(); }

    // Goes through all six paths before reporting, so one message names every unreadable file.
    // Each of them is cleared in the settings as well: on the next attempt an empty path passes
    // here, and CheckMissingProfiles decides whether that profile is needed.
    bool CheckProfileFiles() {
        GeneralSettings& settings = WritableGeneralSettings();
        std::string unreadable;
        for (ProfilePath* field : {&settings.cmsProfileScanR, &settings.cmsProfileScanT,
                                   &settings.cmsProfileKodachrome, &settings.cmsProfileInternal,
                                   &settings.cmsProfileGrey, &settings.cmsProfilePrinter}) {
            const std::string path = LoadText(*field);
            const ColorProfile profile(path);
            // One whose disk is away counts again as soon as it is back.
            if (path.empty() || profile.Open() || profile.IsAway()) continue;
            unreadable += "\n" + path;
            StoreText(*field, "");
        }
        if (unreadable.empty()) return true;
        // The working profile may be among those just cleared, so what was loaded from it has to
        // be brought up to date.
        LoadWorkingSpaceFromProfile(settings);
        ShowError(LoadString(kUnreadable) + "\n" + unreadable);
        return false;
    }

    // A choice in a combo box and the profiles without which it can't work, by their labels.
    struct ProfileNeed {
        int label = 0;
        int choice = 0;
        std::vector<int> profiles = {};
    };
    // Lists only the choices that depend on profiles. If input and output both go by profile for a
    // reflective original, the result has two entries: input with the reflective and working
    // labels, output with the working and output labels.
    std::vector<ProfileNeed> NeededProfiles() const {
        const GeneralSettings& settings = gGeneralSettings;
        const int inputLabel = gOriginalKind.transparent ? kFilmLabel : kReflectiveLabel;
        std::vector<ProfileNeed> needs;
        if (settings.cmsInputToInternal == kProfileInput)
            needs.push_back({kInputModeLabel, kInputMode, {inputLabel, kWorkingLabel}});
        if (settings.cmsInputToInternal == kEmbeddedInput)
            needs.push_back({kInputModeLabel, kInputMode, {kWorkingLabel}});
        // The monitor's need is left out when the input profile would be embedded into images.
        if (m_editor.monitorChoice == kProfileMonitor &&
            KindByPreferences() != EmbedProfileKind::kInput) {
            needs.push_back({kMonitorModeLabel, kMonitorMode, {kWorkingLabel}});
        }
        if (settings.cmsInternalToOutput == kProfileOutput)
            needs.push_back({kOutputModeLabel, kOutputMode, {kWorkingLabel, kOutputLabel}});
        return needs;
    }

    // Labels stand for profiles here. The film and the reflective label both end at the last
    // return, where any one of the three input profiles is enough: a film original passes with
    // only the reflective profile set.
    static bool IsProfileChosen(int label) {
        const GeneralSettings& settings = gGeneralSettings;
        if (label == kWorkingLabel) return settings.cmsProfileInternal[0] != 0;
        if (label == kOutputLabel) return settings.cmsProfilePrinter[0] != 0;
        // Kinds of originals without one go by the profiles of their pictures.
        return settings.cmsProfileScanR[0] || settings.cmsProfileScanT[0] ||
               settings.cmsProfileKodachrome[0];
    }

    bool CheckMissingProfiles() {
        std::string choices;
        // A set, because several choices can lack the same profile. If input and output both miss
        // the working profile, the message has two lines of choices but names that profile once.
        std::set<int> missing;
        for (const ProfileNeed& need : NeededProfiles()) {
            if (std::ranges::all_of(need.profiles, IsProfileChosen)) continue;
            choices += GetItemText(m_window, need.label) + "\t" +
                       ComboGetSelectedText(m_window, need.choice) + "\n";
            // Only the profiles that are really absent are collected, not everything the choice
            // needs.
            std::ranges::copy_if(need.profiles, std::inserter(missing, missing.end()),
                                 std::not_fn(IsProfileChosen));
        }
        // A choice gets past the test in the loop only if it lacks at least one profile, so an
        // empty set means that no choice was noted either.
        if (missing.empty()) return true;
        std::string text = LoadString(kYourChoice) + "\n" + choices + "\n" + LoadString(kIsMissing);
        for (const int label : missing) text += "\n" + WithoutColon(GetItemText(m_window, label));
        ShowError(text);
        return false;
    }

    void OnButton(int control) override {
        if (control != kAssignProfile) return;
        // The snapshot is taken before the dialog opens, so it holds the options as they were
        // before an assignment.
        SaveOptionsSnapshot();
        RunAssignProfileDialog();
        m_editor.OptionsChanged();
    }

    // The profile whose name is on display, empty until ShowImageProfiles has run once.
    std::optional<ColorProfile> m_describedProfile;
};

}  // namespace

std::unique_ptr<OptionsPage> MakeColorOptionsPage(HWND dialog, OptionsEditor& editor) {
    return std::make_unique<ColorOptionsPage>(dialog, editor);
}

}  // namespace qm
