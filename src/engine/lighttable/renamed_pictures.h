// Comments and places in albums, waiting turns and the converted copies of camera raw files follow
// all that `FollowRenamedFiles` is told. This is for pictures that may also have been copied.
#pragma once

#include <string>
#include <vector>

#include "engine/batch/move_and_rename.h"

namespace qm {

// Calls `FollowRenamedFiles`, and takes the cached thumbnails along. Whoever shows an album saves
// it before and opens it again afterwards. Answers the old paths at which there is nothing now.
std::vector<std::string> FollowRenamedPictures(const std::vector<RenamedFile>& files);

}  // namespace qm
