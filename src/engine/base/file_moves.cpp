#include "engine/base/file_moves.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <span>
#include <vector>

#include "engine/base/atomic_file.h"
#include "engine/base/file_names.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Makes a file of a name that nobody uses yet beside `path`.
FileHandle CreateBeside(const std::string& path, std::string& name) {
    for (int number = 1; number < 1000; ++number) {
        name = SplitPath(path).folder + ".qm_copy_" + std::to_string(getpid()) + "_" +
               std::to_string(number);
        if (FileHandle file = OpenFile(name, FileAccess::CreateNew)) return file;
        if (!GetFileStatus(name)) break;  // not taken: the folder refuses new files
    }
    return {};
}

// `write` takes one piece after the other and answers whether it is stored.
bool CopyContent(const FileHandle& source, int64_t size, const CopyProgress& progress,
                 const std::function<bool(std::span<const uint8_t>)>& write) {
    std::vector<uint8_t> piece(1 << 20);
    for (int64_t done = 0; done < size;) {
        const size_t count = static_cast<size_t>(std::min<int64_t>(size - done, piece.size()));
        if (!ReadFileBytes(source, piece.data(), count)) return false;
        if (!write(std::span(piece).first(count))) return false;
        done += static_cast<int64_t>(count);
        if (progress && !progress(done, size)) return false;
    }
    return true;
}

}  // namespace

MoveResult CopyFile(const std::string& from, const std::string& to, const CopyProgress& progress) {
    if (GetFileStatus(to)) return MoveResult::NameTaken;
    const FileHandle source = OpenFile(from, FileAccess::Read);
    const std::optional<FileStatus> status = GetFileStatus(source);
    struct stat permissions;
    if (!status || status->isFolder || fstat(source.Descriptor(), &permissions) != 0) {
        return MoveResult::Failed;
    }
    std::string name;
    FileHandle target = CreateBeside(to, name);
    if (!target) return MoveResult::Failed;

    MoveResult result = MoveResult::Failed;
    const auto write = [&](std::span<const uint8_t> bytes) {
        return WriteFileBytes(target, bytes.data(), bytes.size());
    };
    if (CopyContent(source, status->size, progress, write)) {
        // File systems without permissions refuse this, which is no reason to refuse the copy.
        [[maybe_unused]] const int ignored =
            fchmod(target.Descriptor(), permissions.st_mode & 0777);
        const bool safe = SyncFile(target);
        if (target.Close() && safe) {
            SetFileModifiedTime(name, status->modified);
            switch (RenameWithoutReplacing(name, to)) {
                case RenameResult::Done:
                    return MoveResult::Done;
                case RenameResult::NameTaken:
                    result = MoveResult::NameTaken;
                    break;
                default:
                    break;
            }
        }
    }
    unlink(name.c_str());
    return result;
}

bool CopyFileReportingProgress(const std::string& from, const std::string& to,
                               const CopyProgress& progress) {
    const FileHandle source = OpenFile(from, FileAccess::Read);
    const std::optional<FileStatus> status = GetFileStatus(source);
    if (!status || status->isFolder || AreSameFile(from, to)) return false;
    AtomicFile target(to);
    const auto write = [&](std::span<const uint8_t> bytes) { return target.Write(bytes); };
    if (!CopyContent(source, status->size, progress, write) || !target.Commit()) return false;
    SetFileModifiedTime(to, status->modified);
    return true;
}

MoveResult MoveFile(const std::string& from, const std::string& to, const CopyProgress& progress) {
    switch (RenameWithoutReplacing(from, to)) {
        case RenameResult::Done:
            return MoveResult::Done;
        case RenameResult::NameTaken:
            return MoveResult::NameTaken;
        case RenameResult::Failed:
            return MoveResult::Failed;
        case RenameResult::OtherFileSystem:
            break;
    }
    const MoveResult copied = CopyFile(from, to, progress);
    if (copied != MoveResult::Done) return copied;
    SyncFolder(SplitPath(to).folder);
    // Where the source is gone already, this is the only copy.
    if (unlink(from.c_str()) == 0 || !GetFileStatus(from)) return MoveResult::Done;
    // A source that can't be deleted wasn't moved; two copies would surprise the user.
    unlink(to.c_str());
    return MoveResult::Failed;
}

std::string PathAfterRenaming(const std::string& path, std::span<const RenamedFile> renamed) {
    for (const auto& [from, to] : renamed) {
        if (IsPathInside(path, from)) return to + path.substr(from.size());
    }
    return path;
}

}  // namespace qm
