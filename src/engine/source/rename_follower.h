// Jobs, albums and page layouts name pictures by their paths. When the program renames or moves
// pictures, these must follow: else a namesake would take their place.
#pragma once

#include <functional>

#include "engine/base/files/renamed_paths.h"

namespace qm {

// Changes what a room keeps, as long as it lives. Belongs to the thread of the windows.
class RenameFollower {
 public:
    using Follow = std::function<void(const RenamedPaths& renamed)>;
    explicit RenameFollower(Follow follow);
    ~RenameFollower();
    RenameFollower(const RenameFollower&) = delete;
    RenameFollower& operator=(const RenameFollower&) = delete;

 private:
    friend void TellRenameFollowers(const RenamedPaths& renamed);
    const Follow m_follow;
};

// For `FollowRenamedFiles`.
void TellRenameFollowers(const RenamedPaths& renamed);

}  // namespace qm
