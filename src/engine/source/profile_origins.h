// Which scanners and cameras an input profile is for. The profile of a calibrated scanner would
// shift the colours of photographs, so pictures of other origins get it only when the person wants
// it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace qm {

enum class ProfileFit {
    kOwn,      // the picture comes from a device that the profile is for
    kForeign,  // from another one, or the program has finished it, which used up such a profile
    kUnknown,
};
// Files that don't name their device count with those of their kind in their folder.
ProfileFit FindProfileFit(const std::string& profile, const std::string& picture);
// False before anybody has told what the profile is for.
bool HasKnownOrigins(const std::string& profile);
void UseProfileForOrigin(const std::string& profile, const std::string& picture);
// As they are stored, for whoever takes such a choice back.
std::vector<uint8_t> ReadProfileOrigins();
void BringBackProfileOrigins(const std::vector<uint8_t>& stored);

}  // namespace qm
