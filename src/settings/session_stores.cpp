/*
 * Opens the two session stores in the preferences folder, or a copy where that fails. The result
 * is true only for the real file.
 */
#include "settings/session_stores.h"

#include <map>
#include <optional>

#include "base/alerts.h"
#include "frames/device_file_names.h"
#include "support/app_folders.h"

namespace qm {
namespace {

bool OpenInPrefsFolder(ResourceFile& file, const std::string& name) {
    static std::map<std::string, ResourceFile> copies;
    file.Close();
    const std::optional<std::string> folder = CreatePrefsFolder();
    const std::string path = folder.value_or("") + name;
    // A path that once failed keeps its copy while the program runs: later calls take it without
    // trying the file again and without a second alert.
    if (const auto copy = copies.find(path); copy != copies.end()) {
        file = copy->second;
        return false;
    }
    if (folder && file.Open(path)) return true;
    file.OpenCopy(path);
    copies[path] = file;
    constexpr int kErrorCaption = 100, kStoreInUse = 219;  // texts
    ShowAlert(kErrorCaption, kStoreInUse);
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
