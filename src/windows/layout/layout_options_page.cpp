#include "windows/layout/layout_options_page.h"

#include <algorithm>

#include "dialogs/layout_options_page.h"
#include "engine/base/files/file_names.h"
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

void ChooseGrid(HWND owner, OpenLayout& open) {
    GridSettings grid = open.layout.grid;
    const GridSettings before = grid;
    // Also while it is being changed, the grid belongs to the page that is shown.
    const bool isAccepted = RunGridDialog(owner, grid, [&] {
        open.layout.grid = grid;
        open.changed();
    });
    open.layout.grid = before;
    if (isAccepted && grid != before) {
        open.Edit([&] { open.layout.grid = grid; });
    } else {
        open.changed();
    }
}

std::string FindProfileByName(const std::vector<InstalledProfile>& profiles,
                              const std::string& name) {
    const auto found = std::ranges::find_if(profiles, [&](const InstalledProfile& profile) {
        return EqualsIgnoringCase(ExtractPathFileName(profile.path), name);
    });
    return found == profiles.end() ? "" : found->path;
}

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
        ShowWelcomeOnce(true);
        return true;
    }
    if (control != kProfile) return false;
    if (notification != CBN_SELCHANGE) return true;
    m_open.prefs.defaultProfile =
        ExtractPathFileName(GetSelectedProfile(m_window, kProfile, m_profiles));
    m_colorsChanged();
    return true;
}

}  // namespace qm
