/*
 * Searches the profile folders of the machine and of the user, and remembers the profile of the
 * monitor. For lists, `WalkProfiles` supplies the files, `Matches` sorts them out by their
 * headers, and only the rest are opened for their descriptions. Searches by file name go through
 * the same folders in the same order but stop at the first match. `NameProfile` and
 * `FindProfileByName` touch no files: they work on a list that was made before.
 */
#include "engine/color/profile_folders.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/color/standard_profiles.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// A default `ColorProfile` here stands for no usable profile; `GetMonitorProfile` then answers
// with sRGB.
ColorProfile gMonitorProfile;

// The user's folders come last, because of equal names the first is taken.
std::vector<std::string> GetProfileFolders() {
    // Each folder ends with a slash, because `WalkProfiles` joins folder and file name without
    // adding one.
    std::vector<std::string> folders{"/usr/share/color/icc/", "/usr/local/share/color/icc/"};
    if (const auto data = GetUserDataFolder()) folders.push_back(*data + "icc/");
    if (const char* home = std::getenv("HOME"))
        folders.push_back(std::string(home) + "/.color/icc/");
    return folders;
}

// Looks only at the header, so that folders with many big profiles are searched quickly.
bool Matches(const std::string& path, const ProfileFilter& filter) {
    // The device class fills bytes 12 to 15 and the colour space bytes 16 to 19, so 20 bytes are
    // just enough. Both fields lie within the array, which is why they are read below without a
    // check.
    uint8_t header[20];
    const FileHandle file = OpenFile(path, FileAccess::Read);
    if (!file || !ReadFileBytes(file, header, sizeof(header))) return false;
    const uint32_t deviceClass = *ReadField<uint32_t>(header, 12, std::endian::big);
    const uint32_t colorSpace = *ReadField<uint32_t>(header, 16, std::endian::big);
    // A field that isn't set isn't compared. A filter for input profiles also takes cameras, but
    // one for cameras doesn't take other input profiles.
    if (filter.deviceClass && deviceClass != *filter.deviceClass &&
        !(*filter.deviceClass == kInputClass && deviceClass == kCameraClass)) {
        return false;
    }
    return !filter.colorSpace || colorSpace == *filter.colorSpace;
}

void WalkProfiles(const std::string& folder,
                  const std::function<Walk(const std::string& path)>& visit) {
    WalkFolder(folder, 0, [&](const std::string& parent, const FolderEntry& entry) {
        const bool isProfile = !entry.status.isFolder && (HasFileExtension(entry.name, "icc") ||
                                                          HasFileExtension(entry.name, "icm"));
        // The answer of `visit` is handed on, so a visitor can end the walk with `Walk::Stop`.
        return isProfile ? visit(parent + entry.name) : Walk::Continue;
    });
}

void SortByName(std::vector<InstalledProfile>& profiles) {
    // Stable, so that namesakes stay in the order of their folders.
    std::ranges::stable_sort(profiles, {}, &InstalledProfile::name);
}

}  // namespace

// `GetProfileFolders` names the same folder, so profiles saved here appear in the lists.
std::string GetIcmColorDirectory() {
    const auto data = GetUserDataFolder();
    if (!data || !CreateFolderPath(*data + "icc/")) return {};
    return *data + "icc/";
}

std::vector<InstalledProfile> ScanProfileDirectory(const std::string& folder,
                                                   const ProfileFilter& filter) {
    std::vector<InstalledProfile> profiles;
    // `Matches` skips fields that aren't set, so without this line an empty filter would list
    // every profile.
    if (!filter.deviceClass && !filter.colorSpace) return profiles;
    WalkProfiles(folder, [&](const std::string& path) {
        if (!Matches(path, filter)) return Walk::Continue;
        // A fitting header doesn't prove that the rest can be read. Files that don't open are left
        // out of the list.
        if (const auto profile = ColorProfile(path).Open()) {
            const std::string name = profile->GetDescription();
            profiles.push_back({name.empty() ? SplitPath(path).name : name, path});
        }
        return Walk::Continue;
    });
    SortByName(profiles);
    return profiles;
}

std::vector<InstalledProfile> ListProfilesInColorDirectory(const ProfileFilter& filter) {
    std::vector<InstalledProfile> profiles;
    for (const std::string& folder : GetProfileFolders()) {
        std::ranges::move(ScanProfileDirectory(folder, filter), std::back_inserter(profiles));
    }
    // Each folder's list is sorted by itself, but they merely follow one another until now.
    SortByName(profiles);
    return profiles;
}

std::string FindDisplayProfilePath(std::string_view fileName) {
    return FindProfilePath(fileName, {kDisplayClass, kRgbSpace});
}

// Looks at name and header without opening the profile. Unlike in the lists, an empty filter here
// accepts each file of that name whose header can be read.
std::string FindProfilePath(std::string_view fileName, const ProfileFilter& filter) {
    std::string found;
    for (const std::string& folder : GetProfileFolders()) {
        WalkProfiles(folder, [&](const std::string& path) {
            if (!EqualsIgnoringCase(ExtractPathFileName(path), fileName) ||
                !Matches(path, filter)) {
                return Walk::Continue;
            }
            found = path;
            return Walk::Stop;
        });
        // `Walk::Stop` ends the walk through one folder only. Without this line a namesake in a
        // later folder would replace the path.
        if (!found.empty()) break;
    }
    return found;
}

std::string NameProfile(const std::vector<InstalledProfile>& profiles, const std::string& path) {
    const std::string name = ExtractPathFileName(path);
    // Tries whether the file name leads back to this path. Of two files a.icc in different
    // folders, the first in the list is named a.icc and the second by its whole path, which
    // `FindProfileByName` understands as well.
    return FindProfileByName(profiles, name) == path ? name : path;
}

std::string FindProfileByName(const std::vector<InstalledProfile>& profiles,
                              const std::string& name) {
    auto found = std::ranges::find_if(profiles, [&](const InstalledProfile& profile) {
        return profile.path == name || EqualsIgnoringCase(ExtractPathFileName(profile.path), name);
    });
    // Descriptions count only when no path or file name in the whole list fits, so a description
    // can't hide a file of that name. Here case matters.
    if (found == profiles.end()) found = std::ranges::find(profiles, name, &InstalledProfile::name);
    return found == profiles.end() ? std::string() : found->path;
}

ColorProfile GetMonitorProfile() {
    return gMonitorProfile.IsValid() ? gMonitorProfile : GetStandardProfile(StandardSpace::kSrgb);
}

void SetMonitorProfile(const ColorProfile& profile) {
    const auto opened = profile.Open();
    const bool isUsable = opened && opened->header.colorSpace == kRgbSpace;
    // A profile that can't be opened or isn't RGB also removes the one set before, so the monitor
    // falls back to sRGB.
    gMonitorProfile = isUsable ? profile : ColorProfile();
}

}  // namespace qm
