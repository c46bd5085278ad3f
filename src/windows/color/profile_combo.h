// Combo boxes from which a person chooses an installed colour profile, or none.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/color/profile_folders.h"
#include "platform/window.h"

namespace qm {

// "<None>" and the profiles by name. The other functions need the same list.
void FillProfileCombo(HWND window, int combo, const std::vector<InstalledProfile>& profiles);
// "<None>" when the profile isn't in the list.
void SelectProfileInCombo(HWND window, int combo, const std::vector<InstalledProfile>& profiles,
                          std::string_view path);
// Its path; empty for "<None>".
std::string GetSelectedProfile(HWND window, int combo,
                               const std::vector<InstalledProfile>& profiles);

}  // namespace qm
