#include "windows/layout/layout_options_page.h"

#include "dialogs/layout_options_page.h"
#include "engine/color/icc_profile.h"
#include "engine/source/session_view.h"
#include "engine/support/web_reminders.h"
#include "engine/support/web_services.h"
#include "platform/controls.h"
#include "windows/color/profile_combo.h"
#include "windows/kit/places/control_places.h"
#include "windows/layout/grid_dialog.h"

namespace qm {
using namespace dialogs::layout_options_page;

bool LayoutOptionsPage::OnInitDialog() {
    m_profiles = ListProfilesInColorDirectory({.colorSpace = kRgbSpace});
    FillProfileCombo(m_window, kProfile, m_profiles);
    SelectProfileInCombo(m_window, kProfile, m_profiles,
                         FindProfileByName(m_profiles, m_open.prefs.defaultProfile));
    m_softProof.emplace(m_window, kSoftProofPicture, true);
    for (const int item : {kWelcomeLabel, kWelcome}) {
        ShowItemUnlessOffscreen(m_window, item, HasWebServices());
    }
    return true;
}

void LayoutOptionsPage::ShowLayout() const {
    if (m_softProof) m_softProof->UpdateImage();
}

bool LayoutOptionsPage::OnCommand(int control, int notification) {
    if (control == kSoftProofPicture || control == kSoftProof) {
        m_softProof->OpenSettings();
        TheSessionView().SettingsChanged();  // the picture in the main window
        m_colorsChanged();
        return true;
    }
    if (control == kGrid) {
        ChooseGrid(m_window, m_open);
        return true;
    }
    if (control == kWelcome) {
        ShowWelcomePage();
        return true;
    }
    if (control != kProfile) return false;
    if (notification != CBN_SELCHANGE) return true;
    m_open.prefs.defaultProfile =
        NameProfile(m_profiles, GetSelectedProfile(m_window, kProfile, m_profiles));
    m_colorsChanged();
    return true;
}

}  // namespace qm
