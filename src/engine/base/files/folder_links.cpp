#include "engine/base/files/folder_links.h"

#include <deque>
#include <filesystem>
#include <system_error>

namespace qm {
namespace {

namespace fs = std::filesystem;

fs::path FollowLinks(const fs::path& folder) {
    constexpr int kMostLinks = 40;  // as the system has it
    std::deque<fs::path> rest(folder.begin(), folder.end());
    fs::path real;
    for (int links = 0; !rest.empty();) {
        const fs::path next = (real / rest.front()).lexically_normal();
        rest.pop_front();
        std::error_code error;
        const fs::path target = fs::read_symlink(next, error);
        if (error || ++links > kMostLinks) {
            real = next;
        } else {
            rest.insert(rest.begin(), target.begin(), target.end());
        }
    }
    return real;
}

}  // namespace

std::string FollowFolderLinks(const std::string& path) { return FolderLinks().Follow(path); }

std::string FolderLinks::Follow(const std::string& path) {
    const fs::path file(path);
    const auto [folder, isNew] = m_folders.try_emplace(file.parent_path().string());
    if (isNew) folder->second = FollowLinks(folder->first).string();
    return (folder->second / file.filename()).string();
}

}  // namespace qm
