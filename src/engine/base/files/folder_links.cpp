#include "engine/base/files/folder_links.h"

#include <deque>
#include <filesystem>
#include <system_error>

namespace qm {

std::string FollowFolderLinks(const std::string& path) {
    namespace fs = std::filesystem;
    constexpr int kMostLinks = 40;  // as the system has it
    const fs::path folder = fs::path(path).parent_path();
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
    return (real / fs::path(path).filename()).string();
}

}  // namespace qm
