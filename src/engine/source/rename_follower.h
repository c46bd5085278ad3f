// Jobs and page layouts name pictures by their paths. When the program renames or moves pictures,
// these must follow: else a namesake would take their place.
#pragma once

#include "engine/base/files/renamed_paths.h"

namespace qm {

// Changes what a room keeps. There is one object for each, which lives as long as the program.
class RenameFollower {
 public:
    using Follow = void (*)(const RenamedPaths& renamed);
    explicit RenameFollower(Follow follow);
};

// For `FollowRenamedFiles`.
void TellRenameFollowers(const RenamedPaths& renamed);

}  // namespace qm
