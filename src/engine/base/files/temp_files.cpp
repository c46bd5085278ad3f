#include "engine/base/files/temp_files.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <mutex>
#include <string>
#include <vector>

#include "platform/base/files.h"

namespace qm {
namespace {

// What is named like this is deleted, so it must be a name that no person gives to a folder.
constexpr std::string_view kNameStart = "quillomere-scratch-";
constexpr std::string_view kNameEnd = "XXXXXX";  // mkdtemp replaces it

FileHandle OpenFolder(const std::string& path) {
    return FileHandle(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
}

void RemoveLeftFolders(const std::string& parent) {
    constexpr time_t kSecondsToLock = 60;  // a new folder isn't locked yet
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(parent, error)) {
        const std::string name = entry.path().filename().string();
        if (!name.starts_with(kNameStart) || name.size() != kNameStart.size() + kNameEnd.size())
            continue;
        const FileHandle folder = OpenFolder(entry.path());
        struct stat facts;
        if (!folder || fstat(folder.Descriptor(), &facts) != 0 || facts.st_uid != geteuid() ||
            (facts.st_mode & 0777) != 0700 || facts.st_mtime + kSecondsToLock > time(nullptr) ||
            !LockFile(folder)) {
            continue;
        }
        std::filesystem::remove_all(entry.path(), error);
    }
}

class TempFolderOfProcess {
 public:
    ~TempFolderOfProcess() {
        // A forked child inherits the path but not the folder.
        if (m_owner != getpid()) return;
        std::error_code ignored;
        for (const std::string& path : m_earlier) std::filesystem::remove_all(path, ignored);
        if (!m_path.empty()) std::filesystem::remove_all(m_path, ignored);
    }

    void SetParent(const std::string& folder) {
        const std::lock_guard lock(m_mutex);
        if (folder == m_parent) return;
        m_parent = folder;
        if (!m_path.empty() && m_owner == getpid()) m_earlier.push_back(m_path);
        m_path.clear();
    }

    std::optional<std::string> Path() {
        const std::lock_guard lock(m_mutex);
        if (m_owner != getpid() || !GetFileStatus(m_path)) m_path = Make();
        if (m_path.empty()) return std::nullopt;
        return m_path;
    }

 private:
    std::string Make() {
        if (m_owner != getpid()) m_earlier.clear();
        m_owner = getpid();
        for (const std::string& parent : {m_parent, GetDefaultTempParent(), std::string("/tmp/")}) {
            if (parent.empty()) continue;
            const std::string folder = MakePrivateFolder(parent, m_locks.emplace_back());
            if (!folder.empty()) return folder + "/";
        }
        return {};
    }

    std::mutex m_mutex;
    std::string m_path;
    std::string m_parent;
    std::vector<std::string> m_earlier;  // in other parents
    pid_t m_owner = 0;
    std::vector<FileHandle> m_locks;  // of all its folders
};

TempFolderOfProcess& FolderOfProcess() {
    static TempFolderOfProcess folder;
    return folder;
}

}  // namespace

std::string MakePrivateFolder(const std::string& parent, FileHandle& lock) {
    RemoveLeftFolders(parent);
    std::string name = parent + std::string(kNameStart) + std::string(kNameEnd);
    if (!mkdtemp(name.data())) return {};
    lock = OpenFolder(name);
    LockFile(lock);
    return name;
}

std::string GetDefaultTempParent() {
    // Spooled images are large, and /tmp often lies in memory.
    const char* const chosen = getenv("TMPDIR");
    for (const char* parent : {chosen, "/var/tmp"}) {
        if (parent && *parent && access(parent, W_OK | X_OK) == 0) return std::string(parent) + "/";
    }
    return "/tmp/";
}

std::optional<std::string> EnsureTempFolder() { return FolderOfProcess().Path(); }
void SetTempParent(const std::string& folder) { FolderOfProcess().SetParent(folder); }

}  // namespace qm
