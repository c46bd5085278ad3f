#include "engine/source/rename_follower.h"

#include <vector>

namespace qm {
namespace {

std::vector<RenameFollower::Follow>& Followers() {
    static std::vector<RenameFollower::Follow> followers;
    return followers;
}

}  // namespace

RenameFollower::RenameFollower(Follow follow) { Followers().push_back(follow); }

void TellRenameFollowers(const RenamedPaths& renamed) {
    for (const RenameFollower::Follow follow : Followers()) follow(renamed);
}

}  // namespace qm
