#include "engine/settings/session_stores.h"

#include <map>
#include <optional>
#include <set>

#include "engine/base/alerts.h"
#include "engine/base/app_folders.h"
#include "engine/settings/device_file_names.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kErrorCaption = 100, kStoreInUse = 219, kCannotBeSaved = 60303;  // texts

// Another run of the program has the store open, or the disk doesn't take it.
int FindObstacle(const std::string& path) {
    const bool exists = static_cast<bool>(OpenFile(path, FileAccess::Read));
    return exists && !OpenFileExclusively(path, FileAccess::Read) ? kStoreInUse : kCannotBeSaved;
}

bool OpenInPrefsFolder(ResourceFile& file, const std::string& name) {
    static std::map<std::string, ResourceFile> copies;
    static std::set<int> told;  // both stores of a session may have the same obstacle
    file.Close();
    const std::optional<std::string> folder = CreatePrefsFolder();
    const std::string path = folder.value_or("") + name;
    if (const auto copy = copies.find(path); copy != copies.end()) {
        file = copy->second;
        return false;
    }
    if (folder && file.Open(path)) return true;
    const int obstacle = FindObstacle(path);
    file.OpenCopy(path);
    copies[path] = file;
    if (told.insert(obstacle).second) ShowAlert(kErrorCaption, obstacle);
    return false;
}

}  // namespace

ResourceFile gPreferenceFile;
ResourceFile gSessionFile;

bool OpenPreferenceFile() { return OpenInPrefsFolder(gPreferenceFile, GetAppPrefFileName()); }

bool OpenSessionFile(const std::string& deviceName) {
    return OpenInPrefsFolder(gSessionFile, GetDevicePrefFileName(deviceName));
}

}  // namespace qm
