// Links to folders, through which one file has several paths.
#pragma once

#include <map>
#include <string>

namespace qm {

// The path without links to folders, also without those that lead nowhere now. The file itself may
// be a link.
std::string FollowFolderLinks(const std::string& path);

// The same for many files. It looks at each folder once: network disks may take a while to answer.
class FolderLinks {
 public:
    std::string Follow(const std::string& path);

 private:
    std::map<std::string, std::string> m_folders;  // without links
};

}  // namespace qm
