// Finds installed colour profiles: those of the machine and those of the user. The lists of the
// Options dialog, the default profiles and the soft proof come from here.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/color/color_profile.h"

namespace qm {

// The user's own profile folder, where new profiles are saved; made when it is missing. Empty when
// that isn't possible.
std::string GetIcmColorDirectory();

struct InstalledProfile {
    std::string name;  // its description, else the file name
    std::string path;
};

// Which profiles to list. Input profiles include those of cameras. Nothing set lists nothing.
struct ProfileFilter {
    std::optional<uint32_t> deviceClass;
    std::optional<uint32_t> colorSpace;
};

// Sorted by name. The folder is searched with all folders below it.
std::vector<InstalledProfile> ScanProfileDirectory(const std::string& folder,
                                                   const ProfileFilter& filter);
// The same for all folders where this machine keeps profiles.
std::vector<InstalledProfile> ListProfilesInColorDirectory(const ProfileFilter& filter);

// The path of an installed profile with that file name, without regard to case; empty when there is
// none. The second looks for RGB display profiles.
std::string FindProfilePath(std::string_view fileName, const ProfileFilter& filter);
std::string FindDisplayProfilePath(std::string_view fileName);

// Stored settings name a profile of a list by its file. Namesakes stand in several folders, so all
// but the first are named by their paths.
std::string NameProfile(const std::vector<InstalledProfile>& profiles, const std::string& path);
// Also by its description. Empty when it isn't installed.
std::string FindProfileByName(const std::vector<InstalledProfile>& profiles,
                              const std::string& name);

// The profile of the monitor: what the windows have found out, else sRGB.
ColorProfile GetMonitorProfile();
void SetMonitorProfile(const ColorProfile& profile);

}  // namespace qm
