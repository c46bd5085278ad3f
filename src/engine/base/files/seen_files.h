// Files and folders as they were when a person saw them. Memory cards and disks come and go while a
// question or a dialog is open, and another card has other files of the same names.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace qm {

// What tells a file from another one that gets its path.
struct FileMark {
    int64_t size = 0;      // bytes
    int64_t modified = 0;  // nanoseconds since 1970
    bool operator==(const FileMark&) const = default;
};
// Zeros without a file.
FileMark GetFileMark(const std::string& path);
// Whether two marks at one path may be those of one photograph, which somebody has turned
// meanwhile.
bool MayBeSameFile(const FileMark& before, const FileMark& now);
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
