// Open files, locks, file facts, folder listings and renames as the operating system gives them.
// The record store, the writers and everything that looks through folders stand on these.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace qm {

// Owns an open file; closes it at the end of its life.
class FileHandle {
 public:
    FileHandle() = default;
    explicit FileHandle(int descriptor) : m_descriptor(descriptor) {}
    FileHandle(FileHandle&& other) noexcept : m_descriptor(std::exchange(other.m_descriptor, -1)) {}
    FileHandle& operator=(FileHandle&& other) noexcept {
        if (this != &other) {
            Close();
            m_descriptor = std::exchange(other.m_descriptor, -1);
        }
        return *this;
    }
    ~FileHandle() { Close(); }

    explicit operator bool() const { return m_descriptor >= 0; }
    int Descriptor() const { return m_descriptor; }
    // False when the system reports a write error only now.
    bool Close();

 private:
    int m_descriptor = -1;
};

enum class FileAccess {
    Read,
    ReadWrite,    // the file must exist
    Create,       // read and write; made when missing, an existing one keeps its content
    CreateNew,    // read and write; fails when the name is taken
    CreateEmpty,  // read and write; an existing file loses its content
};

// Files and folders only.
FileHandle OpenFile(const std::string& path, FileAccess access);

// Like `OpenFile`, but fails while anyone else, in this process or another, holds the file open in
// this way. The lock ends with the handle.
FileHandle OpenFileExclusively(const std::string& path, FileAccess access);
// Takes the same lock on a file that is already open; false when someone else holds it.
bool LockFile(const FileHandle& file);

// All `count` bytes from or to the current position; false when there are fewer or on an error.
bool ReadFileBytes(const FileHandle& file, void* buffer, size_t count);
bool WriteFileBytes(const FileHandle& file, const void* buffer, size_t count);
// The same at a given place; the current position stays. Several threads may use one handle.
bool ReadFileAt(const FileHandle& file, void* buffer, size_t count, int64_t offset);
bool WriteFileBytesAt(const FileHandle& file, const void* buffer, size_t count, int64_t offset);
// The whole file; nothing when it can't be read or is longer than `limit`.
std::optional<std::vector<uint8_t>> ReadWholeFile(const std::string& path,
                                                  int64_t limit = int64_t{1} << 32);
// Waits until the file, or the names in a folder, have reached the disk.
bool SyncFile(const FileHandle& file);
bool SyncFolder(const std::string& folder);

struct FileStatus {
    bool isFolder = false;
    bool isRegularFile = false;  // neither a folder nor a pipe or a device
    bool isLink = false;         // the other facts are those of the target, if there is one
    int64_t size = 0;
    // Nanoseconds since 1970. The time of creation is that of the last change where the file system
    // doesn't keep it.
    int64_t modified = 0;
    int64_t created = 0;
    // Also by a program that sets the time of modification back, where the file system notes it.
    int64_t changed = 0;
    uint64_t device = 0;
    uint64_t inode = 0;
    bool operator==(const FileStatus&) const = default;
};
std::optional<FileStatus> GetFileStatus(const std::string& path);
std::optional<FileStatus> GetFileStatus(const FileHandle& file);
// True when both paths lead to one existing file, by whatever names or links.
bool AreSameFile(const std::string& a, const std::string& b);
// The file that a path leads to, which may not be there yet, when its last name is a link. Nothing,
// with EACCES, when another person has made a link on the way: who may write into a shared folder
// could lead the program to any file of its user.
std::optional<std::string> FollowOwnLinks(const std::string& path);
bool SetFileModifiedTime(const std::string& path, int64_t nanoseconds);
// 100-nanosecond steps since 1601, as stored records and cache names have them.
uint64_t FileTimeFromNanoseconds(int64_t nanoseconds);
// Bytes that this user may still write to the file system of `path`. Nothing where it doesn't tell,
// as some places on the network.
std::optional<int64_t> GetFreeDiskSpace(const std::string& path);

struct FolderEntry {
    std::string name;
    FileStatus status;
};
// Files and folders in `folder`, sorted by name; empty when it can't be read.
std::vector<FolderEntry> ListFolder(const std::string& folder);

enum class Walk { Continue, Stop };
// Calls `visit` for each entry and then walks into it if it is a folder. Links to folders are
// reported but not entered, so a walk always ends. `folder` arrives with its closing "/". A depth
// of 1 stays in the folder itself, 0 has no limit.
void WalkFolder(
    const std::string& folder, int depth,
    const std::function<Walk(const std::string& folder, const FolderEntry& entry)>& visit);

// A new file in `folder` that has no name yet, so that it vanishes by itself when the program is
// killed. Not every file system has such files.
FileHandle CreateUnnamedFile(const std::string& folder);

enum class RenameResult { Done, NameTaken, OtherFileSystem, Failed };
// Gives such a file its name, in the same folder.
RenameResult NameFile(const FileHandle& unnamed, const std::string& path);
// Gives a file or folder a new name and never replaces what already has it.
RenameResult RenameWithoutReplacing(const std::string& from, const std::string& to);

}  // namespace qm
