/*
 * Fills a combo box with "<None>" and the installed profiles, and turns a position in it into a
 * profile's path and back, which works only while the list keeps its order.
 */
#include "windows/color/profile_combo.h"

#include <algorithm>

#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"

namespace qm {
namespace {

constexpr int kNone = 812;
constexpr int kFirstProfile = 2;  // position of the first profile, behind "<None>"

}  // namespace

void FillProfileCombo(HWND window, int combo, const std::vector<InstalledProfile>& profiles) {
    ComboReset(window, combo);
    ComboAddString(window, combo, LoadString(kNone));
    for (const InstalledProfile& profile : profiles) ComboAddString(window, combo, profile.name);
    FitComboDroppedWidth(window, combo);
}

void SelectProfileInCombo(HWND window, int combo, const std::vector<InstalledProfile>& profiles,
                          std::string_view path) {
    const auto found = std::ranges::find(profiles, path, &InstalledProfile::path);
    const auto index = static_cast<int>(found - profiles.begin());
    // Positions count from 1: "<None>" is 1, and the profile at index 0 is 2.
    ComboSelect(window, combo, found == profiles.end() ? 1 : index + kFirstProfile);
}

std::string GetSelectedProfile(HWND window, int combo,
                               const std::vector<InstalledProfile>& profiles) {
    const int index = ComboGetSelection(window, combo) - kFirstProfile;
    // "<None>" gives 1 - 2 = -1. That and a position behind a shorter list both give an empty
    // path.
    if (index < 0 || static_cast<size_t>(index) >= profiles.size()) return {};
    return profiles[index].path;
}

}  // namespace qm
