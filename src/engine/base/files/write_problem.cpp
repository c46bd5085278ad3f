#include "engine/base/files/write_problem.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <span>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

bool CanBeRead(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (status && status->isFolder) return true;
    const FileHandle file = OpenFile(path, FileAccess::Read);
    uint8_t first;
    return status && file && (status->size == 0 || ReadFileBytes(file, &first, 1));
}

// Memory sticks refuse some signs that other disks take.
bool IsNameRefused(const std::string& file, const std::string& folder) {
    const std::string name = ExtractPathFileName(file);
    if (folder.empty() || name.find_first_of("\"*:<>?\\|") == std::string::npos) return false;
    const std::string trial = folder + "/.qm_" + name;
    if (!OpenFile(trial, FileAccess::CreateNew)) return !GetFileStatus(trial);
    unlink(trial.c_str());
    return false;
}

}  // namespace

WriteProblem ProblemOfSystemError(int error) {
    switch (error) {
        case ENOSPC:
        case EDQUOT:
            return kDiskFullProblem;
        case EFBIG:
            return kImageTooLargeProblem;
        case EROFS:
            return kReadOnlyDiskProblem;
        case EACCES:
        case EPERM:
            return kNotWritableProblem;
        case ENOENT:
        case ENOTDIR:
            return kFolderMissingProblem;
        case ENODEV:
            return kDiskAwayProblem;
        case EEXIST:
            return kFileAppearedProblem;
        default:
            return kWriteErrorProblem;
    }
}

std::string DescribeWriteObstacle(const std::string& folder, int64_t bytes) {
    if (folder.empty()) return {};
    // Tried, since quotas and network disks don't tell before. Nothing remains of the new file.
    constexpr int64_t kEnoughToKnow = 1 << 20;
    const std::vector<uint8_t> block(static_cast<size_t>(std::min(bytes, kEnoughToKnow)));
    const std::optional<int64_t> free = GetFreeDiskSpace(folder);  // without the new file
    errno = 0;
    AtomicFile trial(folder + "/trial");
    const bool isWritten = trial.IsOpen() && trial.Write(block);
    WriteProblem problem = isWritten ? kNoWriteProblem : ProblemOfSystemError(errno);
    if (isWritten && free && *free < bytes) problem = kDiskFullProblem;
    switch (problem) {
        case kDiskFullProblem:
        case kNotWritableProblem:
        case kReadOnlyDiskProblem:
        case kFolderMissingProblem:
        case kDiskAwayProblem:
            return LoadString(problem) + "\n" + folder;
        default:
            return {};
    }
}

std::string TextWithWriteObstacle(const std::string& text, const std::string& path) {
    constexpr int64_t kUsualSize = 1 << 20;  // of stores and documents
    const std::string obstacle = DescribeWriteObstacle(RemovePathFileName(path), kUsualSize);
    return text + (obstacle.empty() ? "" : "\n\n" + obstacle);
}

std::string TextWithWriteObstacle(int textId, const std::string& path) {
    return TextWithWriteObstacle(LoadString(textId), path);
}

std::string DescribeCopyObstacle(const std::vector<std::string>& files, const std::string& folder,
                                 bool isMove) {
    constexpr int kNotReadText = 60209, kNameRefusedText = 60213;
    // Thousands on a slow card would hold up the message.
    constexpr size_t kMostFiles = 50;
    const std::span some(files.data(), std::min(files.size(), kMostFiles));
    if (!std::ranges::all_of(some, CanBeRead)) return LoadString(kNotReadText);
    int64_t largest = 0;
    for (const std::string& file : some) {
        const std::optional<FileStatus> status = GetFileStatus(file);
        if (status && !status->isFolder) largest = std::max(largest, status->size);
    }
    const std::string obstacle = DescribeWriteObstacle(folder, largest);
    if (!obstacle.empty()) return obstacle;
    for (const std::string& file : some) {
        if (IsNameRefused(file, folder))
            return LoadString(kNameRefusedText) + "\n" + ExtractPathFileName(file);
    }
    // Nothing can leave a card that is write-protected.
    return isMove && !files.empty() ? DescribeWriteObstacle(RemovePathFileName(files.front()), 0)
                                    : std::string();
}

}  // namespace qm
