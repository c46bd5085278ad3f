/*
 * Reads the system's mount tables to tell which removable volumes are there, whether a path lies
 * on one, and whether it leads into the empty mount point of an absent disk. The tables are read
 * afresh for each question, so a disk that comes or goes counts from the next call on. Lists set
 * by the test functions take the place of the tables and share one mutex with the readers.
 */
#include "platform/base/volumes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <optional>
#include <sstream>

#include "platform/base/files.h"

namespace qm {
namespace {

std::mutex gLock;
// Without a value the real table is read; an empty list is a value too and means "none".
std::optional<std::vector<std::string>> gPreparedVolumes, gPreparedDisks;

// The system writes blanks and the like as "\040".
std::string DecodeMountPoint(const std::string& text) {
    std::string path;
    for (size_t i = 0; i < text.size(); ++i) {
        // "\040" gives 0 * 64 + 4 * 8 + 0 = 32, a blank. A backslash with fewer than three
        // characters after it stays as it is.
        if (text[i] == '\\' && i + 3 < text.size()) {
            path += static_cast<char>((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 +
                                      (text[i + 3] - '0'));
            i += 3;
        } else {
            path += text[i];
        }
    }
    return path;
}

// The folders in the second column of /etc/fstab or /proc/self/mounts, without a closing "/".
std::vector<std::string> ReadMountPoints(const char* table) {
    std::vector<std::string> folders;
    std::ifstream mounts(table);
    for (std::string line; std::getline(mounts, line);) {
        std::istringstream fields(line);
        std::string device, folder;
        fields >> device >> folder;
        // Drops comments, blank lines and entries without a folder, such as swap space with
        // "none".
        if (device.starts_with('#') || !folder.starts_with('/')) continue;
        while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();  // typed by people
        folders.push_back(DecodeMountPoint(folder));
    }
    return folders;
}

std::vector<std::string> ListExpectedDisks() {
    const std::scoped_lock lock(gLock);
    return gPreparedDisks ? *gPreparedDisks : ReadMountPoints("/etc/fstab");
}

}  // namespace

std::vector<std::string> ListRemovableVolumes() {
    {
        const std::scoped_lock lock(gLock);
        if (gPreparedVolumes) return *gPreparedVolumes;
    }
    std::vector<std::string> volumes;
    for (const std::string& folder : ReadMountPoints("/proc/self/mounts")) {
        if (folder.starts_with("/media/") || folder.starts_with("/run/media/")) {
            volumes.push_back(folder + "/");
        }
    }
    // std::unique drops only neighbours, so equal folders must first stand together.
    std::ranges::sort(volumes);
    // One may be mounted over another.
    volumes.erase(std::unique(volumes.begin(), volumes.end()), volumes.end());
    return volumes;
}

bool IsOnRemovableVolume(const std::string& path) {
    std::error_code error;
    // Links are resolved, and the end of the path needn't exist yet. The added "/" lets the
    // volume's own folder match, while "/media/a" doesn't match "/media/ab/".
    const std::string real = std::filesystem::weakly_canonical(path, error).string() + "/";
    return std::ranges::any_of(ListRemovableVolumes(),
                               [&](const std::string& volume) { return real.starts_with(volume); });
}

bool IsDiskAway(const std::string& path) {
    std::error_code error;
    const std::string real = std::filesystem::weakly_canonical(path, error).string() + "/";
    // The root folder never counts as away, since "/" + "/" starts no resolved path. A folder that
    // is missing or can't be read doesn't either.
    return std::ranges::any_of(ListExpectedDisks(), [&](const std::string& disk) {
        return real.starts_with(disk + "/") &&
               std::ranges::count(ReadMountPoints("/proc/self/mounts"), disk) == 0 &&
               std::filesystem::is_empty(disk, error) && !error;
    });
}

bool AreOnOneDisk(const std::string& a, const std::string& b) {
    const std::optional<FileStatus> one = GetFileStatus(a), other = GetFileStatus(b);
    return one && other && one->device == other->device;
}

void test::UseExpectedDisks(std::vector<std::string> folders) {
    const std::scoped_lock lock(gLock);
    gPreparedDisks = std::move(folders);
}

void test::UseRemovableVolumes(std::vector<std::string> folders) {
    const std::scoped_lock lock(gLock);
    gPreparedVolumes = std::move(folders);
}

}  // namespace qm
