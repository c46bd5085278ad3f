// Moving and copying of the user's files. Only `CopyFileReportingProgress` replaces a file that is
// already there, and nobody ever finds half a file under the new name.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace qm {

enum class MoveResult { Done, NameTaken, Failed };

// Told the bytes copied so far and the size of the file; answers false to give up.
using CopyProgress = std::function<bool(int64_t done, int64_t size)>;

// Moves or renames a file, also to another file system, which takes as long as a copy. A folder
// moves only within its own one. After anything but `Done` the file is where it was.
MoveResult MoveFile(const std::string& from, const std::string& to,
                    const CopyProgress& progress = {});

// Copies content, permissions, time of change, and what the desktop has noted, such as ratings.
MoveResult CopyFile(const std::string& from, const std::string& to,
                    const CopyProgress& progress = {});
// The same, but an older file of the name is replaced once the copy is complete.
bool CopyFileReportingProgress(const std::string& from, const std::string& to,
                               const CopyProgress& progress);

// A file, or a folder with all that lies in it, that has another path now.
struct RenamedFile {
    std::string from;
    std::string to;
};
// Where a file is after that; its old path when none of them concerns it.
std::string PathAfterRenaming(const std::string& path, std::span<const RenamedFile> renamed);

}  // namespace qm
