// Links to folders, through which one file has several paths.
#pragma once

#include <string>

namespace qm {

// The path without links to folders, also without those that lead nowhere now. The file itself may
// be a link.
std::string FollowFolderLinks(const std::string& path);

}  // namespace qm
