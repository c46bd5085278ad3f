#include "engine/base/files/atomic_file.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <random>

#include "platform/base/volumes.h"

namespace qm {
namespace {

std::string FolderOf(const std::string& path) {
    const size_t slash = path.rfind('/');
    if (slash == std::string::npos) return ".";
    return slash == 0 ? "/" : path.substr(0, slash);
}

// A hidden name that doesn't depend on the file's own, which may already have the greatest length.
std::string TemporaryName(const std::string& path) {
    std::random_device random;
    char name[40];
    std::snprintf(name, sizeof(name), "/.qm-%08x%08x.part", random(), random());
    return FolderOf(path) + name;
}

constexpr int kNameAttempts = 16;

}  // namespace

AtomicFile::AtomicFile(std::string path) : m_path(std::move(path)) {
    std::optional<std::string> target = FollowOwnLinks(m_path);
    if (!target) return;
    m_path = std::move(*target);
    struct stat old;
    m_replaces = lstat(m_path.c_str(), &old) == 0;
    if (m_replaces && !S_ISREG(old.st_mode)) return;
    if (!m_replaces && IsDiskAway(m_path)) {
        errno = ENODEV;
        return;
    }

    m_file = CreateUnnamedFile(FolderOf(m_path));
    for (int i = 0; !m_file && i < kNameAttempts; ++i) {
        m_temporaryPath = TemporaryName(m_path);
        m_file = OpenFile(m_temporaryPath, FileAccess::CreateNew);
    }
    if (m_file && m_replaces) fchmod(m_file.Descriptor(), old.st_mode & 0777);
}

AtomicFile::~AtomicFile() {
    if (!m_temporaryPath.empty()) unlink(m_temporaryPath.c_str());
}

bool AtomicFile::Write(std::span<const uint8_t> bytes) {
    m_failed = m_failed || !m_file || !WriteFileBytes(m_file, bytes.data(), bytes.size());
    return !m_failed;
}

bool AtomicFile::Write(std::string_view text) {
    return Write(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
}

bool AtomicFile::WriteAt(uint64_t offset, std::span<const uint8_t> bytes) {
    m_failed = m_failed || !m_file ||
               !WriteFileBytesAt(m_file, bytes.data(), bytes.size(), static_cast<int64_t>(offset));
    return !m_failed;
}

bool AtomicFile::Commit(bool sparesNewer) {
    if (m_failed || !m_file || !SyncFile(m_file)) return false;
    if (m_temporaryPath.empty()) {
        RenameResult named = RenameResult::NameTaken;
        for (int i = 0; named == RenameResult::NameTaken && i < kNameAttempts; ++i) {
            m_temporaryPath = TemporaryName(m_path);
            named = NameFile(m_file, m_temporaryPath);
        }
        if (named != RenameResult::Done) {
            m_temporaryPath.clear();
            return false;
        }
    }
    // `RenameWithoutReplacing` shows an empty file first on many network disks, and programs that
    // wait for pictures there would take it.
    if (sparesNewer && !m_replaces && GetFileStatus(m_path)) {
        errno = EEXIST;
        return false;
    }
    if (rename(m_temporaryPath.c_str(), m_path.c_str()) != 0) return false;
    m_temporaryPath.clear();
    // The new file is in place whatever this says.
    SyncFolder(FolderOf(m_path));
    return true;
}

bool SaveFileAtomically(const std::string& path, std::span<const uint8_t> bytes) {
    AtomicFile file(path);
    return file.Write(bytes) && file.Commit();
}

bool SaveFileAtomically(const std::string& path, std::string_view text) {
    AtomicFile file(path);
    return file.Write(text) && file.Commit();
}

}  // namespace qm
