#include "engine/settings/session_stores.h"

#include <map>
#include <optional>
#include <set>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/session_value.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/resource_content.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kPreferencesInUse = 219, kPictureInUse = 60308, kCannotBeSaved = 60303;  // texts
constexpr int kDamaged = 60304, kCannotBeRead = 60306;

std::map<std::string, ResourceFile> gCopies;  // by path
std::set<int> gTold;                          // both stores of a session may have the same obstacle

// Another run of the program has the store open, it can't be read, or the disk doesn't take it.
int FindObstacle(const std::string& path, int inUse) {
    const bool exists = static_cast<bool>(OpenFile(path, FileAccess::Read));
    if (exists && !OpenFileExclusively(path, FileAccess::Read)) return inUse;
    // A full disk leaves an empty file.
    const std::optional<FileStatus> status = GetFileStatus(path);
    const bool isEmpty = status ? status->isFolder || status->size == 0 : IsMissing(path);
    return isEmpty || ResourceFile().OpenReadOnly(path) ? kCannotBeSaved : kCannotBeRead;
}

bool OpenInPrefsFolder(ResourceFile& file, const std::string& name, int inUse) {
    file.Close();
    const std::optional<std::string> folder = CreatePrefsFolder();
    const std::string path = folder.value_or("") + name;
    if (const auto copy = gCopies.find(path); copy != gCopies.end()) {
        file = copy->second;
        return false;
    }
    // A network disk may answer only the second time.
    if (folder && (file.Open(path) || file.Open(path))) {
        if (!file.IsSound() && gTold.insert(kDamaged).second)
            ShowError(LoadString(kDamaged) + "\n" + path);
        return true;
    }
    const int obstacle = FindObstacle(path, inUse);
    file.OpenCopy(path);
    gCopies[path] = file;
    if (gTold.insert(obstacle).second) {
        const std::string place = folder ? path : GetUserDataFolder().value_or("");
        ShowError(obstacle == kCannotBeSaved ? TextWithWriteObstacle(obstacle, place)
                                             : LoadString(obstacle));
    }
    return false;
}

}  // namespace

ResourceFile gPreferenceFile;
ResourceFile gSessionFile;
const SessionValue kSessionFileValue(gSessionFile);

void LeaveSessionFile() {
    gSessionFile.OpenCopy(gSessionFile);
    ResourceBatch batch(gSessionFile);
    if (ResourceContent* const content = batch.Content()) *content = {};
    batch.Commit();
    gCopies[gSessionFile.Path()] = gSessionFile;
}

void ForgetStoreCopies() {
    gCopies.clear();
    gTold.clear();
    ForgetDocumentsOfCopies();
}

bool OpenPreferenceFile() {
    return OpenInPrefsFolder(gPreferenceFile, GetAppPrefFileName(), kPreferencesInUse);
}

bool OpenSessionFile(const std::string& deviceName) {
    return OpenInPrefsFolder(gSessionFile, GetDevicePrefFileName(deviceName), kPictureInUse);
}

ResourceFile ReadSessionFile(const std::string& deviceName) {
    const std::string path = CreatePrefsFolder().value_or("") + GetDevicePrefFileName(deviceName);
    if (const auto copy = gCopies.find(path); copy != gCopies.end()) return copy->second;
    ResourceFile file;
    file.OpenReadOnly(path);
    return file;
}

}  // namespace qm
