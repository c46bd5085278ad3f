// Which pictures this person has begun to copy into albums, until the copies are there. An album
// lists what it waits for, too, but it may come from somebody else, who would have any picture of
// the person copied into a shared folder.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <utility>

namespace qm {

using BegunCopies = std::set<std::pair<std::string, std::string>>;  // album and source

BegunCopies ReadBegunCopies();
void ChangeBegunCopies(const std::function<void(BegunCopies&)>& change);

}  // namespace qm
