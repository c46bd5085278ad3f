#include "engine/base/files/folders.h"

#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

// With a closing "/" a link to a folder would be taken for the folder.
std::string WithoutClosingSlash(const std::string& folder) {
    return folder.substr(0, folder.find_last_not_of('/') + 1);
}

}  // namespace

FileHandle OpenFileInFolder(const std::string& name, const std::string& path) {
    if (!path.empty()) {
        return OpenFileExclusively(ReplacePathFileName(path, name), FileAccess::Create);
    }
    const std::optional<std::string> folder = GetProductDataFolder();
    return folder ? OpenFileExclusively(*folder + name, FileAccess::Create) : FileHandle();
}

FileHandle OpenExistingFile(const std::string& path) {
    return OpenFileExclusively(path, FileAccess::ReadWrite);
}

bool IsFolder(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    return status && status->isFolder;
}

bool IsMissing(const std::string& path) {
    struct stat facts;
    if (lstat(path.c_str(), &facts) == 0) return false;
    return errno == ENOENT || errno == ENOTDIR || errno == ENAMETOOLONG;
}

bool CheckPathExists(const std::string& path) {
    return path.ends_with('/') ? !ListFolder(path).empty() : GetFileStatus(path).has_value();
}

bool IsOffCdrom(const std::string& path) {
    constexpr uint32_t kIso9660 = 0x9660;
    constexpr uint32_t kUdf = 0x15013346;
    struct statfs facts;
    if (statfs(path.c_str(), &facts) != 0) return true;
    const uint32_t type = static_cast<uint32_t>(facts.f_type);
    return type != kIso9660 && type != kUdf;
}

bool CreateFolderPath(const std::string& path) {
    if (path.empty() || IsFolder(path)) return true;
    if (IsDiskAway(path)) return false;
    std::error_code ignored;
    std::filesystem::create_directories(path, ignored);
    return IsFolder(path);
}

std::optional<std::string> CreateFolderBelow(const std::optional<std::string>& parent,
                                             const std::string& name) {
    if (!parent || !CreateFolderPath(*parent + name)) return std::nullopt;
    return *parent + name + "/";
}

void DeleteFolderFiles(const std::string& folder) {
    WalkFolder(folder, 1, [](const std::string& path, const FolderEntry& entry) {
        if (!entry.status.isFolder || entry.status.isLink) unlink((path + entry.name).c_str());
        return Walk::Continue;
    });
}

bool DeleteFolder(const std::string& folder) {
    const std::string name = WithoutClosingSlash(folder);
    const std::optional<FileStatus> status = GetFileStatus(name);
    if (status && status->isLink) return status->isFolder && unlink(name.c_str()) == 0;
    if (FindFirstSubfolder(folder)) return false;
    DeleteFolderFiles(folder);
    return rmdir(folder.c_str()) == 0;
}

bool DeleteFolderTree(const std::string& folder) {
    if (!IsFolder(folder)) return false;
    const std::string name = WithoutClosingSlash(folder);
    std::error_code error;
    if (!name.empty()) std::filesystem::remove_all(name, error);
    return !name.empty() && !error;
}

bool CopyFolderContents(const std::string& from, const std::string& to) {
    using std::filesystem::copy_options;
    std::error_code error;
    std::filesystem::copy(
        from, to,
        copy_options::recursive | copy_options::overwrite_existing | copy_options::copy_symlinks,
        error);
    return !error;
}

bool MoveFileToFolder(const std::string& name, const std::string& from, const std::string& to) {
    return MoveFile(ReplacePathFileName(from, name), ReplacePathFileName(to, name)) ==
           MoveResult::Done;
}

int64_t GetFolderSize(const std::string& folder, int depth) {
    int64_t total = 0;
    WalkFolder(folder, depth, [&](const std::string&, const FolderEntry& entry) {
        if (!entry.status.isFolder) total += entry.status.size;
        return Walk::Continue;
    });
    return total;
}

std::optional<std::string> FindOldestFile(const std::string& folder, int depth) {
    std::optional<std::string> oldest;
    int64_t created = 0;
    WalkFolder(folder, depth, [&](const std::string& path, const FolderEntry& entry) {
        if (!entry.status.isFolder && (!oldest || entry.status.created < created)) {
            oldest = path + entry.name;
            created = entry.status.created;
        }
        return Walk::Continue;
    });
    return oldest;
}

std::optional<std::string> FindFileInTree(const std::string& folder, const std::string& name,
                                          int depth) {
    std::optional<std::string> found;
    WalkFolder(folder, depth, [&](const std::string& path, const FolderEntry& entry) {
        if (entry.status.isFolder || !EqualsIgnoringCase(entry.name, name)) return Walk::Continue;
        found = path + entry.name;
        return Walk::Stop;
    });
    return found;
}

std::optional<std::string> FindFirstSubfolder(const std::string& folder) {
    std::optional<std::string> found;
    WalkFolder(folder, 1, [&](const std::string&, const FolderEntry& entry) {
        if (!entry.status.isFolder) return Walk::Continue;
        found = entry.name;
        return Walk::Stop;
    });
    return found;
}

}  // namespace qm
