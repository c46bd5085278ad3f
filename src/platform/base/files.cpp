#include "platform/base/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <filesystem>

namespace qm {
namespace {

int OpenFlags(FileAccess access) {
    switch (access) {
        case FileAccess::Read:
            return O_RDONLY;
        case FileAccess::ReadWrite:
            return O_RDWR;
        case FileAccess::Create:
            return O_RDWR | O_CREAT;
        case FileAccess::CreateNew:
            return O_RDWR | O_CREAT | O_EXCL;
        case FileAccess::CreateEmpty:
            return O_RDWR | O_CREAT | O_TRUNC;
    }
    return O_RDONLY;
}

int64_t Nanoseconds(const statx_timestamp& time) {
    return time.tv_sec * int64_t{1'000'000'000} + time.tv_nsec;
}

bool QueryStatus(int folder, const char* name, int flags, FileStatus& status) {
    struct statx facts;
    if (statx(folder, name, flags, STATX_BASIC_STATS | STATX_BTIME, &facts) != 0) return false;
    status.isFolder = S_ISDIR(facts.stx_mode);
    status.isRegularFile = S_ISREG(facts.stx_mode);
    status.isLink = S_ISLNK(facts.stx_mode);
    status.size = static_cast<int64_t>(facts.stx_size);
    status.modified = Nanoseconds(facts.stx_mtime);
    status.created = facts.stx_mask & STATX_BTIME ? Nanoseconds(facts.stx_btime) : status.modified;
    status.changed = Nanoseconds(facts.stx_ctime);
    status.device = uint64_t{facts.stx_dev_major} << 32 | facts.stx_dev_minor;
    status.inode = facts.stx_ino;
    return true;
}

std::optional<FileStatus> StatusOfName(int folder, const char* name) {
    FileStatus status;
    if (!QueryStatus(folder, name, AT_SYMLINK_NOFOLLOW, status)) return std::nullopt;
    if (status.isLink) {
        QueryStatus(folder, name, 0, status);
        status.isLink = true;
    }
    return status;
}

// Reads or writes until all is done, the file ends or an error comes. `transfer` moves one piece.
template <class Byte, class Transfer>
bool TransferAll(Byte* bytes, size_t count, Transfer transfer) {
    size_t done = 0;
    while (done < count) {
        const ssize_t moved = transfer(bytes + done, count - done, done);
        if (moved < 0 && errno == EINTR) continue;
        if (moved <= 0) return false;
        done += static_cast<size_t>(moved);
    }
    return true;
}

void WalkInto(const std::string& folder, int depth, bool& stopped,
              const std::function<Walk(const std::string&, const FolderEntry&)>& visit) {
    for (const FolderEntry& entry : ListFolder(folder)) {
        stopped = visit(folder, entry) == Walk::Stop;
        if (!stopped && entry.status.isFolder && !entry.status.isLink && depth != 1) {
            WalkInto(folder + entry.name + "/", depth == 0 ? 0 : depth - 1, stopped, visit);
        }
        if (stopped) return;
    }
}

RenameResult RenameFailure(int error) {
    if (error == EEXIST) return RenameResult::NameTaken;
    return error == EXDEV ? RenameResult::OtherFileSystem : RenameResult::Failed;
}

// For file systems whose rename can't refuse to replace.
RenameResult RenameByReserving(const std::string& from, const std::string& to) {
    const std::optional<FileStatus> source = GetFileStatus(from);
    if (!source) return RenameResult::Failed;
    if (source->isFolder && !source->isLink) {
        // rename() replaces only an empty folder, and the one it replaces here is our own.
        if (mkdir(to.c_str(), 0777) != 0) {
            return RenameFailure(errno);
        }
        if (rename(from.c_str(), to.c_str()) == 0) return RenameResult::Done;
        const RenameResult failure = RenameFailure(errno);
        rmdir(to.c_str());
        return failure;
    }
    const int reserved = open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (reserved < 0) return RenameFailure(errno);
    close(reserved);
    if (rename(from.c_str(), to.c_str()) == 0) return RenameResult::Done;
    const RenameResult failure = RenameFailure(errno);
    // A network disk may have carried it out and answered a repeated request with an error.
    const std::optional<FileStatus> arrived = GetFileStatus(to);
    if (arrived && arrived->inode == source->inode) return RenameResult::Done;
    // What can't be looked at now may be the renamed file. Only our own empty one goes.
    if (arrived && arrived->size == 0 && GetFileStatus(from)) unlink(to.c_str());
    return failure;
}

}  // namespace

bool FileHandle::Close() { return m_descriptor < 0 || close(std::exchange(m_descriptor, -1)) == 0; }

FileHandle OpenFile(const std::string& path, FileAccess access) {
    // Opening a pipe would wait for its other end.
    FileHandle file(open(path.c_str(), OpenFlags(access) | O_CLOEXEC | O_NONBLOCK, 0666));
    const std::optional<FileStatus> status = GetFileStatus(file);
    return status && (status->isRegularFile || status->isFolder) ? std::move(file) : FileHandle();
}

bool LockFile(const FileHandle& file) {
    return file && flock(file.Descriptor(), LOCK_EX | LOCK_NB) == 0;
}

FileHandle OpenFileExclusively(const std::string& path, FileAccess access) {
    const bool empties = access == FileAccess::CreateEmpty;
    // The holder of the lock may put a new file in this place; then the lock is on the old one.
    for (int attempt = 0; attempt < 100; ++attempt) {
        FileHandle file = OpenFile(path, empties ? FileAccess::Create : access);
        if (!LockFile(file)) return {};
        const std::optional<FileStatus> opened = GetFileStatus(file);
        const std::optional<FileStatus> named = GetFileStatus(path);
        if (!opened || !named || opened->inode != named->inode || opened->device != named->device) {
            continue;
        }
        if (empties && ftruncate(file.Descriptor(), 0) != 0) return {};
        return file;
    }
    return {};
}

bool ReadFileBytes(const FileHandle& file, void* buffer, size_t count) {
    return TransferAll(static_cast<uint8_t*>(buffer), count, [&](uint8_t* to, size_t n, size_t) {
        return read(file.Descriptor(), to, n);
    });
}

bool WriteFileBytes(const FileHandle& file, const void* buffer, size_t count) {
    return TransferAll(
        static_cast<const uint8_t*>(buffer), count,
        [&](const uint8_t* from, size_t n, size_t) { return write(file.Descriptor(), from, n); });
}

bool ReadFileAt(const FileHandle& file, void* buffer, size_t count, int64_t offset) {
    return TransferAll(
        static_cast<uint8_t*>(buffer), count, [&](uint8_t* to, size_t n, size_t done) {
            return pread(file.Descriptor(), to, n, offset + static_cast<int64_t>(done));
        });
}

bool WriteFileBytesAt(const FileHandle& file, const void* buffer, size_t count, int64_t offset) {
    return TransferAll(static_cast<const uint8_t*>(buffer), count,
                       [&](const uint8_t* from, size_t n, size_t done) {
                           return pwrite(file.Descriptor(), from, n,
                                         offset + static_cast<int64_t>(done));
                       });
}

std::optional<std::vector<uint8_t>> ReadWholeFile(const std::string& path, int64_t limit) {
    const FileHandle file = OpenFile(path, FileAccess::Read);
    if (!file) return std::nullopt;
    const std::optional<FileStatus> status = GetFileStatus(file);
    if (!status || status->isFolder || status->size > limit) return std::nullopt;
    std::vector<uint8_t> bytes(status->size);
    if (!ReadFileBytes(file, bytes.data(), bytes.size())) return std::nullopt;
    return bytes;
}

bool SyncFile(const FileHandle& file) { return file && fsync(file.Descriptor()) == 0; }

bool SyncFolder(const std::string& folder) {
    const FileHandle handle(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // Some file systems don't sync folders; they answer EINVAL and need none.
    return handle && (fsync(handle.Descriptor()) == 0 || errno == EINVAL);
}

std::optional<FileStatus> GetFileStatus(const std::string& path) {
    return StatusOfName(AT_FDCWD, path.c_str());
}

std::optional<FileStatus> GetFileStatus(const FileHandle& file) {
    FileStatus status;
    if (!file || !QueryStatus(file.Descriptor(), "", AT_EMPTY_PATH, status)) return std::nullopt;
    return status;
}

bool AreSameFile(const std::string& a, const std::string& b) {
    FileStatus first;
    FileStatus second;
    return QueryStatus(AT_FDCWD, a.c_str(), 0, first) &&
           QueryStatus(AT_FDCWD, b.c_str(), 0, second) && first.device == second.device &&
           first.inode == second.inode;
}

std::optional<std::string> FollowOwnLinks(const std::string& path) {
    constexpr int kMostLinks = 40;  // as the system has it
    std::filesystem::path file = path;
    for (int links = 0; links < kMostLinks; ++links) {
        // Held open, so that nobody can put another link in its place meanwhile.
        const FileHandle link(open(file.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
        struct stat facts;
        if (!link || fstat(link.Descriptor(), &facts) != 0 || !S_ISLNK(facts.st_mode))
            return file.string();
        if (facts.st_uid != geteuid() && facts.st_uid != 0) {
            errno = EACCES;
            return std::nullopt;
        }
        std::array<char, PATH_MAX> target;
        const ssize_t size = readlinkat(link.Descriptor(), "", target.data(), target.size());
        if (size <= 0) return std::nullopt;
        file = file.parent_path() / std::string_view(target.data(), static_cast<size_t>(size));
    }
    errno = ELOOP;
    return std::nullopt;
}

bool SetFileModifiedTime(const std::string& path, int64_t nanoseconds) {
    constexpr int64_t kSecond = 1'000'000'000;
    const int64_t fraction = (nanoseconds % kSecond + kSecond) % kSecond;
    timespec times[2] = {};
    times[0].tv_nsec = UTIME_OMIT;
    times[1].tv_sec = (nanoseconds - fraction) / kSecond;
    times[1].tv_nsec = fraction;
    return utimensat(AT_FDCWD, path.c_str(), times, 0) == 0;
}

uint64_t FileTimeFromNanoseconds(int64_t nanoseconds) {
    constexpr int64_t kStepsFrom1601To1970 = 116'444'736'000'000'000;
    return static_cast<uint64_t>(nanoseconds / 100 + kStepsFrom1601To1970);
}

std::optional<int64_t> GetFreeDiskSpace(const std::string& path) {
    struct statvfs facts;
    if (statvfs(path.c_str(), &facts) != 0 || facts.f_blocks == 0) return std::nullopt;
    return static_cast<int64_t>(facts.f_bavail) * static_cast<int64_t>(facts.f_frsize);
}

std::vector<FolderEntry> ListFolder(const std::string& folder) {
    std::vector<FolderEntry> entries;
    DIR* stream = opendir(folder.c_str());
    if (!stream) return entries;
    while (const dirent* found = readdir(stream)) {
        const std::string name = found->d_name;
        if (name == "." || name == "..") continue;
        if (const std::optional<FileStatus> status = StatusOfName(dirfd(stream), name.c_str())) {
            entries.push_back({name, *status});
        }
    }
    closedir(stream);
    std::sort(entries.begin(), entries.end(),
              [](const FolderEntry& a, const FolderEntry& b) { return a.name < b.name; });
    return entries;
}

void WalkFolder(const std::string& folder, int depth,
                const std::function<Walk(const std::string&, const FolderEntry&)>& visit) {
    bool stopped = false;
    WalkInto(folder.ends_with('/') ? folder : folder + "/", depth, stopped, visit);
}

FileHandle CreateUnnamedFile(const std::string& folder) {
    return FileHandle(open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0666));
}

RenameResult NameFile(const FileHandle& unnamed, const std::string& path) {
    const std::string open = "/proc/self/fd/" + std::to_string(unnamed.Descriptor());
    if (linkat(AT_FDCWD, open.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0)
        return RenameResult::Done;
    return RenameFailure(errno);
}

RenameResult RenameWithoutReplacing(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) {
        return RenameResult::Done;
    }
    const int error = errno;
    return error == EINVAL || error == ENOSYS ? RenameByReserving(from, to) : RenameFailure(error);
}

}  // namespace qm
