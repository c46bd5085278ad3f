// Which scanners and cameras an input profile is for. The profile of a calibrated scanner would
// shift the colours of photographs, so pictures of other origins get it only when the person wants
// it.
#pragma once

#include <string>

namespace qm {

// Of the pictures that came with `profile`: whether `picture` comes from the same device. Files
// that don't name theirs count with those of their kind in their folder.
bool IsProfileForOrigin(const std::string& profile, const std::string& picture);
// False before anybody has told what the profile is for.
bool HasKnownOrigins(const std::string& profile);
void UseProfileForOrigin(const std::string& profile, const std::string& picture);

}  // namespace qm
