// What a picture's store records of its picture, so that it is found whatever becomes of names.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/settings/resource_file.h"

namespace qm {

struct PictureIdentity {
    std::string path;     // where it was opened last, without links to folders
    std::string taken;    // when, as its camera noted it; empty when the file doesn't say
    uint64_t sample = 0;  // of its pixels (`pixel_sample.h`); 0 when the file can't be read
    // The same as earlier versions took it, whose records still hold it. Known only of a file as it
    // is now, and never recorded.
    uint64_t formerSample = 0;

    bool operator==(const PictureIdentity&) const = default;
};
bool StorePictureIdentity(ResourceFile& store, const PictureIdentity& picture);
// Stores of earlier versions know only the path, or nothing.
PictureIdentity LoadPictureIdentity(const ResourceFile& store);

// What a person has answered to the question about its colour profile, and how it was asked.
struct ProfileAnswer {
    uint16_t inputMode = 0;  // of the preferences, as their input profile
    int32_t kind = 0;        // `ImageProfileKind`
    std::string inputProfile;
    std::string profile;  // path of the chosen one
    // Name of the one that the file had then; empty: it had none. Earlier versions didn't note it.
    std::optional<std::string> ownProfile;

    bool operator==(const ProfileAnswer&) const = default;
};
// One for each way in which it was asked, the latest first. None: the person hasn't been asked.
bool StoreProfileAnswers(ResourceFile& store, const std::vector<ProfileAnswer>& answers);
std::vector<ProfileAnswer> LoadProfileAnswers(const ResourceFile& store);

// Nothing else is stored yet, since the picture is only about to be opened for the first time.
bool IsStoreOfNewPicture(const ResourceFile& store);

}  // namespace qm
