#include "engine/base/files/renamed_paths.h"

#include "engine/base/files/file_names.h"

namespace qm {

RenamedPaths::RenamedPaths(std::span<const RenamedFile> renamed)
    : m_files(renamed.begin(), renamed.end()) {
    for (const auto& [from, to] : renamed) {
        m_newPaths.try_emplace(from, to);
        m_newPaths.try_emplace(m_links.Follow(from), to);
    }
}

std::string RenamedPaths::Follow(const std::string& path) const {
    // The file itself, or one of the folders in which it lies.
    for (const std::string& known : {path, m_links.Follow(path)}) {
        for (size_t end = known.size(); end != std::string::npos && end > 0;
             end = known.rfind('/', end - 1)) {
            const auto renamed = m_newPaths.find(known.substr(0, end));
            if (renamed != m_newPaths.end()) return renamed->second + known.substr(end);
        }
    }
    return path;
}

std::string RenamedPaths::FollowFolderOf(const std::string& path) const {
    return Follow(SplitPath(path).folder) + ExtractPathFileName(path);
}

}  // namespace qm
