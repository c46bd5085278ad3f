#include "windows/color/assign_profile_dialog.h"

#include <algorithm>
#include <vector>

#include "dialogs/assign_profile.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/filled_text.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "windows/color/profile_combo.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/places/control_places.h"

namespace qm {
using namespace dialogs::assign_profile;
namespace {

class AssignProfileDialog : public DialogPanelBase {
 public:
    AssignProfileDialog(HWND owner, ProfileQuestion& question)
        : DialogPanelBase(owner, kDialog), m_question(question) {}

    bool IsAnswered() const { return m_isAnswered; }

 private:
    bool OnInitDialog() override {
        FillTexts();
        for (const auto& [profile, choice, name] :
             {std::tuple(&m_question.embedded, kEmbedded, kEmbeddedName),
              std::tuple(&m_question.input, kInput, kInputName)}) {
            if (profile->IsValid()) continue;
            HideItemOffscreen(GetDlgItem(m_window, name));
            CloseGapBelowItem(m_window, choice);
            HideItemOffscreen(GetDlgItem(m_window, choice));
        }
        constexpr int kMargin = 10;
        FitWindowToChildren(m_window, kMargin, Fit::kHeight);

        // What pictures without a profile usually are.
        if (!m_question.other.Open())
            m_question.other = ColorProfile(InstallStandardProfile(StandardSpace::kSrgb));
        const std::string offered = m_question.other.GetPath();
        for (uint32_t deviceClass : {kInputClass, kDisplayClass}) {
            for (const InstalledProfile& profile :
                 ListProfilesInColorDirectory({deviceClass, kRgbSpace})) {
                AddProfile(profile, profile.path == offered);
            }
        }
        FillProfileCombo(m_window, kProfiles, m_profiles);
        SelectProfileInCombo(m_window, kProfiles, m_profiles, offered);
        Choose(InitialChoice());
        return true;
    }

    // Many profiles are installed in several folders; others only have the same name.
    void AddProfile(InstalledProfile profile, bool isOffered) {
        const auto namesake = std::ranges::find(m_profiles, profile.name, &InstalledProfile::name);
        if (namesake == m_profiles.end()) {
            m_profiles.push_back(std::move(profile));
        } else if (ReadWholeFile(namesake->path) != ReadWholeFile(profile.path)) {
            profile.name += " (" + profile.path + ")";
            m_profiles.push_back(std::move(profile));
        } else if (isOffered) {
            *namesake = std::move(profile);
        }
    }

    void FillTexts() {
        constexpr int kMissing = 2171, kMismatch = 2172;
        SetItemText(m_window, kMessage,
                    FillText(LoadString(m_question.embedded.IsValid() ? kMismatch : kMissing),
                             {ExtractPathFileName(m_question.imagePath)}));
        const auto showName = [this](int item, const ColorProfile& profile) {
            const std::string name = profile.GetDescription();
            SetItemText(m_window, item, name.empty() ? "---" : name);
        };
        showName(kEmbeddedName, m_question.embedded);
        showName(kInputName, m_question.input);
    }

    int InitialChoice() const {
        if (m_question.kind == ImageProfileKind::kEmbedded && m_question.embedded.IsValid()) {
            return kEmbedded;
        }
        if (m_question.kind != ImageProfileKind::kFile || !m_question.other.IsValid()) {
            return kNoProfile;
        }
        return m_question.input.IsValid() && m_question.input.Equals(m_question.other) ? kInput
                                                                                       : kOther;
    }

    void Choose(int choice) {
        for (int item : {kNoProfile, kEmbedded, kInput, kOther}) {
            SetItemCheck(m_window, item, item == choice);
        }
    }

    bool OnCommand(int control, int notification) override {
        if (control == kProfiles && notification == CBN_SELCHANGE) {
            Choose(kOther);
            return true;
        }
        if (control != kOk) return false;
        ReadChoice();
        m_isAnswered = true;
        return m_done = true;
    }

    void ReadChoice() {
        m_question.kind = ImageProfileKind::kNone;
        m_question.chosen.Clear();
        if (IsItemChecked(m_window, kEmbedded)) {
            m_question.kind = ImageProfileKind::kEmbedded;
            m_question.chosen = m_question.embedded;
        } else if (IsItemChecked(m_window, kInput)) {
            m_question.kind = ImageProfileKind::kFile;
            m_question.chosen = m_question.input;
        } else if (IsItemChecked(m_window, kOther)) {
            const std::string path = GetSelectedProfile(m_window, kProfiles, m_profiles);
            if (path.empty()) return;
            m_question.kind = ImageProfileKind::kFile;
            m_question.chosen = ColorProfile(path);
        }
    }

    ProfileQuestion& m_question;
    std::vector<InstalledProfile> m_profiles;
    bool m_isAnswered = false;
};

}  // namespace

bool AskImageProfile(HWND owner, ProfileQuestion& question) {
    AssignProfileDialog dialog(owner, question);
    return dialog.Run() && dialog.IsAnswered();
}

}  // namespace qm
