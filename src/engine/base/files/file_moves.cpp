#include "engine/base/files/file_moves.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <span>
#include <vector>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/name_spelling.h"
#include "engine/base/files/renamed_paths.h"
#include "engine/base/files/seen_files.h"
#include "platform/base/file_attributes.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

// A file that gets its name when it is complete.
class NewFile {
 public:
    explicit NewFile(std::string path)
        : m_path(std::move(path)), m_file(CreateUnnamedFile(SplitPath(m_path).folder + ".")) {
        // On file systems without unnamed files it has another name until then.
        for (int number = 1; !m_file && number < 1000; ++number) {
            m_temporaryPath = SplitPath(m_path).folder + ".qm_copy_" + std::to_string(getpid()) +
                              "_" + std::to_string(number);
            m_file = OpenFile(m_temporaryPath, FileAccess::CreateNew);
            if (!m_file && !GetFileStatus(m_temporaryPath)) break;  // the folder refuses new files
        }
        if (!m_file) m_temporaryPath.clear();
    }
    ~NewFile() {
        if (!m_temporaryPath.empty()) unlink(m_temporaryPath.c_str());
    }
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    const FileHandle& File() const { return m_file; }
    bool SetModifiedTime(int64_t nanoseconds) const {
        return SetFileModifiedTime("/proc/self/fd/" + std::to_string(m_file.Descriptor()),
                                   nanoseconds);
    }
    // Never replaces what has the name already.
    RenameResult Finish() {
        if (m_temporaryPath.empty()) return NameFile(m_file, m_path);
        if (!m_file.Close()) return RenameResult::Failed;
        const RenameResult result = RenameWithoutReplacing(m_temporaryPath, m_path);
        if (result == RenameResult::Done) m_temporaryPath.clear();
        return result;
    }

 private:
    std::string m_path;
    std::string m_temporaryPath;  // empty while the file has no name
    FileHandle m_file;
};

// Another program may still be writing it.
bool HasChanged(const FileHandle& file, const FileStatus& before) {
    const std::optional<FileStatus> now = GetFileStatus(file);
    return !now || MarkOf(*now) != MarkOf(before);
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
    if (IsDiskAway(to)) return MoveResult::Failed;
    const FileHandle source = OpenFile(from, FileAccess::Read);
    const std::optional<FileStatus> status = GetFileStatus(source);
    struct stat permissions;
    if (!status || status->isFolder || fstat(source.Descriptor(), &permissions) != 0) {
        return MoveResult::Failed;
    }
    NewFile target(to);
    if (!target.File()) return MoveResult::Failed;
    const auto write = [&](std::span<const uint8_t> bytes) {
        return WriteFileBytes(target.File(), bytes.data(), bytes.size());
    };
    if (!CopyContent(source, status->size, progress, write)) return MoveResult::Failed;
    // File systems without permissions refuse this, which is no reason to refuse the copy.
    [[maybe_unused]] const int ignored =
        fchmod(target.File().Descriptor(), permissions.st_mode & 0777);
    CopyFileAttributes(source, target.File());
    if (!SyncFile(target.File()) || HasChanged(source, *status)) return MoveResult::Failed;
    target.SetModifiedTime(status->modified);
    const RenameResult result = target.Finish();
    return result == RenameResult::Done        ? MoveResult::Done
           : result == RenameResult::NameTaken ? MoveResult::NameTaken
                                               : MoveResult::Failed;
}

bool CopyFileReportingProgress(const std::string& from, const std::string& to,
                               const CopyProgress& progress) {
    const FileHandle source = OpenFile(from, FileAccess::Read);
    const std::optional<FileStatus> status = GetFileStatus(source);
    if (!status || status->isFolder || AreSameFile(from, to)) return false;
    AtomicFile target(to);
    const auto write = [&](std::span<const uint8_t> bytes) { return target.Write(bytes); };
    if (!CopyContent(source, status->size, progress, write) || HasChanged(source, *status))
        return false;
    CopyFileAttributes(source, target.File());
    if (!target.Commit()) return false;
    SetFileModifiedTime(to, status->modified);
    return true;
}

MoveResult MoveFile(const std::string& from, const std::string& to, const CopyProgress& progress) {
    if (IsDiskAway(to)) return MoveResult::Failed;
    RenameResult renamed = RenameWithoutReplacing(from, to);
    if (renamed == RenameResult::NameTaken && IsOtherSpelling(from, to))
        renamed = ChangeSpelling(from, to);
    switch (renamed) {
        case RenameResult::Done:
            return MoveResult::Done;
        case RenameResult::NameTaken:
            return MoveResult::NameTaken;
        case RenameResult::Failed:
            return MoveResult::Failed;
        case RenameResult::OtherFileSystem:
            break;
    }
    const FileMark before = GetFileMark(from);
    const MoveResult copied = CopyFile(from, to, progress);
    if (copied != MoveResult::Done) return copied;
    SyncFolder(SplitPath(to).folder);
    // Another program may have put a newer file in its place, which nobody has copied.
    const bool isChanged = HasFileChanged(from, before);
    // Where the source is gone already, this is the only copy.
    if (!isChanged && (unlink(from.c_str()) == 0 || !GetFileStatus(from))) return MoveResult::Done;
    // A source that can't be deleted wasn't moved; two copies would surprise the user.
    unlink(to.c_str());
    return MoveResult::Failed;
}

std::string PathAfterRenaming(const std::string& path, std::span<const RenamedFile> renamed) {
    return RenamedPaths(renamed).Follow(path);
}

}  // namespace qm
