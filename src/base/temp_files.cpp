/*
 * Gives the process one private folder, and in it paths that don't repeat and files without a
 * name. Every request goes through the same folder object, which makes the folder when first
 * asked, and again when it has vanished or the process is a forked child. The folder is removed
 * with the static object at a normal exit.
 */
#include "base/temp_files.h"

#include <stdlib.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <mutex>

namespace qm {
namespace {

class TempFolderOfProcess {
 public:
    ~TempFolderOfProcess() {
        // A forked child inherits the path but not the folder.
        if (m_path.empty() || m_owner != getpid()) return;
        // With an error code `remove_all` reports failures there instead of throwing from a
        // destructor.
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }

    std::optional<std::string> Path() {
        const std::lock_guard lock(m_mutex);
        // The owner starts as 0, which is never our own process, so the first call always makes
        // the folder.
        if (m_owner != getpid() || !GetFileStatus(m_path)) m_path = Make();
        if (m_path.empty()) return std::nullopt;
        return m_path;
    }

 private:
    std::string Make() {
        m_owner = getpid();
        // Spooled images are large, and /tmp often lies in memory.
        const char* chosen = getenv("TMPDIR");
        for (const char* parent : {chosen, "/var/tmp", "/tmp"}) {
            if (!parent || !*parent) continue;
            std::string name = std::string(parent) + "/quillomere_XXXXXX";
            // `mkdtemp` writes the final name over the X's in place and lets only this user in.
            if (mkdtemp(name.data())) return name + "/";
        }
        return {};
    }

    std::mutex m_mutex;
    std::string m_path;
    pid_t m_owner = 0;
};

}  // namespace

std::optional<std::string> SessionTempFolder() {
    static TempFolderOfProcess folder;
    return folder.Path();
}

std::optional<std::string> MakeTempFilePath(const std::string& extension) {
    // Keeps counting when the folder is made anew, so a number is not given twice.
    static std::atomic<unsigned> lastNumber = 0;
    const std::optional<std::string> folder = SessionTempFolder();
    if (!folder) return std::nullopt;
    return *folder + std::to_string(++lastNumber) + extension;
}

FileHandle OpenUnnamedTempFile() {
    const std::optional<std::string> path = MakeTempFilePath();
    if (!path) return {};
    FileHandle file = OpenFile(*path, FileAccess::CreateNew);
    // The open handle keeps the file alive; its space is freed once that is closed, even by a
    // crash.
    if (file) unlink(path->c_str());
    return file;
}

}  // namespace qm
