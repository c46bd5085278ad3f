// What desktops keep beside the content of a file, such as ratings, tags and comments of their file
// managers ("user.*"). Whoever writes a file of the person anew takes it along.
#pragma once

#include "platform/base/files.h"

namespace qm {

// As far as the other file system has such attributes.
void CopyFileAttributes(const FileHandle& from, const FileHandle& to);

}  // namespace qm
