// What follows pictures that were moved, copied or renamed: their comments and places in albums,
// their cached thumbnails, and the converted copies of camera raw files.
#pragma once

#include <vector>

#include "engine/batch/move_and_rename.h"

namespace qm {

// After it has happened. Whoever shows an album saves it before and opens it again afterwards.
void FollowRenamedPictures(const std::vector<RenamedFile>& files);

}  // namespace qm
