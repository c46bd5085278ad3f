#include "engine/base/files/system_folders.h"

#include <dlfcn.h>
#include <pwd.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"

namespace qm {
namespace {

// The desktop's own rule: these variables count only when they hold an absolute path.
std::string FolderFromEnvironment(const char* variable) {
    const char* value = getenv(variable);
    if (!value || *value != '/') return {};
    const std::string path = value;
    return path.ends_with('/') ? path : path + "/";
}

std::string HomeFolder() {
    const std::string home = FolderFromEnvironment("HOME");
    if (!home.empty()) return home;
    passwd entry;
    passwd* found = nullptr;
    char texts[4096];
    if (getpwuid_r(getuid(), &entry, texts, sizeof texts, &found) != 0 || !found) return {};
    return *found->pw_dir == '/' ? std::string(found->pw_dir) + "/" : std::string();
}

// Looks up a line like XDG_PICTURES_DIR="$HOME/Bilder" in the file where desktops keep these.
std::string UserFolder(const std::string& key) {
    const std::string home = HomeFolder();
    std::string config = FolderFromEnvironment("XDG_CONFIG_HOME");
    if (config.empty()) config = home + ".config/";
    std::ifstream file(config + "user-dirs.dirs");
    const std::string start = key + "=\"";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(start)) continue;
        std::string path = line.substr(start.size(), line.rfind('"') - start.size());
        if (path.starts_with("$HOME/")) path = home + path.substr(6);
        if (!path.starts_with('/')) return {};
        return path.ends_with('/') ? path : path + "/";
    }
    return {};
}

}  // namespace

std::string GetModulePath() {
    Dl_info info;
    if (!dladdr(reinterpret_cast<const void*>(&GetModulePath), &info) || !info.dli_fname) return {};
    std::error_code error;
    const std::filesystem::path path = std::filesystem::canonical(info.dli_fname, error);
    return error ? std::string() : path.string();
}

std::string GetModuleFolder() { return SplitPath(GetModulePath()).folder; }

std::optional<std::string> GetUserDataFolder() {
    const std::string data = FolderFromEnvironment("XDG_DATA_HOME");
    if (!data.empty()) return data;
    const std::string home = HomeFolder();
    if (home.empty()) return std::nullopt;
    return home + ".local/share/";
}

std::optional<std::string> GetDesktopFolder() {
    std::string folder = UserFolder("XDG_DESKTOP_DIR");
    if (folder.empty()) folder = HomeFolder() + "Desktop/";
    if (!IsFolder(folder)) return std::nullopt;
    return folder;
}

std::optional<std::string> GetPicturesFolder() {
    const std::string home = HomeFolder();
    std::string pictures = UserFolder("XDG_PICTURES_DIR");
    if (pictures.empty() && !home.empty()) pictures = home + "Pictures/";
    for (const std::string& folder : {pictures, UserFolder("XDG_DOCUMENTS_DIR"), home}) {
        if (!folder.empty() && CreateFolderPath(folder)) return folder;
    }
    return std::nullopt;
}

std::optional<std::string> ResolveShellLink(const std::string& path) {
    std::error_code error;
    const std::filesystem::path target = std::filesystem::canonical(path, error);
    if (error) return std::nullopt;
    return target.string();
}

}  // namespace qm
