// Whether files and folders are still as they were. Other programs write to them, and memory cards
// and disks come and go while a question or a dialog is open: another card has other files of the
// same names.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace qm {

struct FileStatus;

// What tells a file from another one that gets its path.
struct FileMark {
    int64_t size = 0;      // bytes; some programs turn a picture and keep its time
    int64_t modified = 0;  // nanoseconds since 1970
    // Only for the program's own files, which it may write twice within one tick of the clock.
    // Memory cards number theirs anew when they are plugged in again.
    uint64_t inode = 0;
    bool operator==(const FileMark&) const = default;
};
FileMark MarkOf(const FileStatus& status);
// Zeros without a file.
FileMark GetFileMark(const std::string& path);
// Of a folder that is listed next. What arrives within the same step of a memory stick's clock
// leaves it its time, so before that is over, this is a mark that nothing has.
FileMark GetMarkBeforeListing(const std::string& folder);
// Whether another file is there, or it was written to. Not as long as none answers.
bool HasFileChanged(const std::string& path, const FileMark& before);
// In which memory cards and sticks keep times, so that those of copies may differ by it.
constexpr int64_t kRoughTime = 2'000'000'000;  // ns
// Whether two marks at one path may be those of one photograph, which somebody has turned
// meanwhile.
bool MayBeSameFile(const FileMark& before, const FileMark& now, int64_t tolerance = 0);
// For marks that are kept for days: false when another file is there, or none. Without a mark any
// file will do.
bool IsMarkedFileThere(const std::string& path, const std::optional<FileMark>& mark);

class SeenFiles {
 public:
    explicit SeenFiles(const std::vector<std::string>& paths);
    // Whether the path still leads to the unchanged file, or to a folder with one that was in it.
    bool IsSame(const std::string& path) const;

 private:
    struct File {
        std::string path;
        FileMark mark;
        bool operator==(const File&) const = default;
    };
    static std::vector<File> Look(const std::string& path);

    std::map<std::string, std::vector<File>> m_files;  // at each path
};

}  // namespace qm
