#include "engine/settings/store_migration.h"

#include <fstream>
#include <optional>
#include <sstream>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/settings/device_file_names.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kPreferencesFound = 189;  // texts
constexpr int kPreferencesMove = 190;

// What can't be moved stays where it is; the session then begins with new settings.
bool MoveInto(const std::string& folder, const std::string& name, const std::string& from) {
    return MoveFile(from + name, folder + name) == MoveResult::Done;
}

}  // namespace

std::string OldProductFolder() { return GetModuleFolder() + "Quillomere/"; }

void MovePreferenceFileToPrefs(const std::string& oldFolder) {
    const std::optional<std::string> prefs = CreatePrefsFolder();
    if (!prefs) return;
    const std::string name = GetAppPrefFileName();
    MoveInto(*prefs, name, oldFolder);
    if (!IsMissing(*prefs + name) || !GetFileStatus(oldFolder + "Prefs/" + name)) return;

    RunCustomAlert(0, AlertIcon::Information, LoadString(kPreferencesFound),
                   LoadString(kPreferencesMove), AlertButtons::Ok);
    MoveInto(*prefs, name, oldFolder + "Prefs/");
    const std::optional<std::string> product = GetProductDataFolder();
    if (product && IsFolder(oldFolder + "Jobs") && CreateFolderPath(*product + "Jobs"))
        CopyFolderContents(oldFolder + "Jobs/", *product + "Jobs/");
}

void MoveSessionFileToPrefs(const std::string& deviceName, const std::string& oldFolder) {
    const std::optional<std::string> prefs = CreatePrefsFolder();
    if (!prefs) return;
    const std::string name = GetDevicePrefFileName(deviceName);
    MoveInto(*prefs, name, oldFolder);
    if (GetFileStatus(*prefs + name)) return;
    MoveInto(*prefs, name, oldFolder + "Prefs/");

    // Previews, zooms and dust files of every kind of original are named "QM... (DEVICE)".
    const std::optional<std::string> previews = CreatePreviewsFolder();
    const std::string example = GetDustTempFileName(deviceName, false);
    const std::string ending = example.substr(example.find(" ("));
    if (!previews) return;
    for (const FolderEntry& entry : ListFolder(oldFolder + "Previews/")) {
        if (entry.name.starts_with("QM") && entry.name.ends_with(ending))
            MoveInto(*previews, entry.name, oldFolder + "Previews/");
    }
}

void MigrateScannerModelFiles(const std::string& vendor, const std::string& product) {
    const std::optional<std::string> prefs = CreatePrefsFolder();
    if (!prefs) return;
    // Old maker and model, then the new ones.
    std::ifstream file(ResourceFolder() + "/devices/renamed_devices.txt");
    for (std::string line; std::getline(file, line);) {
        std::istringstream fields(line);
        std::string names[4];
        for (std::string& name : names) std::getline(fields, name, '\t');
        if (names[3].empty() || names[2] != vendor || names[3] != product) continue;
        const std::string before = GetDevicePrefFileName(names[0] + " " + names[1]);
        const std::string now = GetDevicePrefFileName(names[2] + " " + names[3]);
        if (MoveFile(*prefs + before, *prefs + now) == MoveResult::Done) return;
    }
}

}  // namespace qm
