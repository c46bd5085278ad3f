// Folders with many pictures, for the benchmarks of windows that list them.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>

namespace qm {

// A folder with so many pictures, which is gone at the end of the program.
inline const std::string& FolderOf(int64_t count) {
    struct Folder {
        std::string path;
        ~Folder() { std::filesystem::remove_all(path); }
    };
    static std::map<int64_t, Folder> folders;
    std::string& path = folders[count].path;
    if (!path.empty()) return path;
    path = (std::filesystem::temp_directory_path() / "qm_many_XXXXXX").string();
    if (!mkdtemp(path.data())) std::abort();
    for (int64_t i = 0; i < count; ++i) {
        std::ofstream(path + "/IMG_" + std::to_string(i * 7919 % count) + ".jpg");
    }
    return path;
}

}  // namespace qm
