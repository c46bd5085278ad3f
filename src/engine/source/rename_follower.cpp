/*
 * Keeps a list of the living followers, which enter and leave it by themselves, and passes renamed
 * paths to them in the order of their construction.
 */
#include "engine/source/rename_follower.h"

#include <utility>
#include <vector>

namespace qm {
namespace {

std::vector<const RenameFollower*>& Followers() {
    static std::vector<const RenameFollower*> followers;
    return followers;
}

}  // namespace

RenameFollower::RenameFollower(Follow follow) : m_follow(std::move(follow)) {
    Followers().push_back(this);
}

RenameFollower::~RenameFollower() { std::erase(Followers(), this); }

void TellRenameFollowers(const RenamedPaths& renamed) {
    // A follower's function must not create or destroy followers, as that would invalidate this
    // loop's iterators.
    for (const RenameFollower* const follower : Followers()) follower->m_follow(renamed);
}

}  // namespace qm
