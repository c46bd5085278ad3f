#include "settings/session_stores.h"

#include "frames/device_file_names.h"
#include "support/app_folders.h"

namespace qm {
namespace {

bool OpenInPrefsFolder(ResourceFile& file, const std::string& name) {
    file.Close();
    const std::optional<std::string> folder = CreatePrefsFolder();
    return folder && file.Open(*folder + name);
}

}  // namespace

ResourceFile gPreferenceFile;
ResourceFile gSessionFile;

bool OpenPreferenceFile() { return OpenInPrefsFolder(gPreferenceFile, GetAppPrefFileName()); }

bool OpenSessionFile(const std::string& deviceName) {
    return OpenInPrefsFolder(gSessionFile, GetDevicePrefFileName(deviceName));
}

}  // namespace qm
