// Where files are after they were renamed or moved: for whoever keeps many paths. An object
// remembers the links that it has followed, so it is for one thread.
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/base/files/folder_links.h"

namespace qm {

class RenamedPaths {
 public:
    explicit RenamedPaths(std::span<const RenamedFile> renamed);
    // The same path when none of them concerns it.
    std::string Follow(const std::string& path) const;
    // For files that are still to be written: they go where their folder is now, whatever has
    // become of earlier ones of their name.
    std::string FollowFolderOf(const std::string& path) const;
    const std::vector<RenamedFile>& Files() const { return m_files; }

 private:
    const std::vector<RenamedFile> m_files;
    mutable FolderLinks m_links;
    std::map<std::string, std::string> m_newPaths;  // by the old ones, with and without links
};

}  // namespace qm
