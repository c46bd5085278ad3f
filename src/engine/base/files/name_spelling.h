// Memory cards and many other disks don't tell capitals apart: "IMG_1.JPG" and "img_1.jpg" are one
// name there, and a file is still found at its old path after it got the other spelling.
#pragma once

#include <string>

#include "platform/base/files.h"

namespace qm {

// True when a file or folder has both paths by one name. Hard links have two.
bool IsOtherSpelling(const std::string& a, const std::string& b);
// Gives it the other spelling, which the system takes for a name in use.
RenameResult ChangeSpelling(const std::string& from, const std::string& to);

}  // namespace qm
