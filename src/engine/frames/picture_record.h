// What a picture's store records of its picture, so that it is found whatever becomes of names.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/settings/resource_file.h"

namespace qm {

// A small grey picture of the file, whatever its proportions are.
struct PictureLook {
    static constexpr int kSide = 48;
    int32_t width = 0;  // of the file, in pixels
    int32_t height = 0;
    std::array<uint8_t, kSide * kSide> grey{};  // row by row

    bool IsEmpty() const { return width == 0; }  // as from earlier versions
    bool operator==(const PictureLook&) const = default;
};

struct PictureIdentity {
    std::string path;     // where it was opened last, without links to folders
    std::string taken;    // when, as its camera noted it; empty when the file doesn't say
    int64_t size = 0;     // bytes
    uint64_t sample = 0;  // of its pixels (`pixel_sample.h`); 0 when the file can't be read
    // The same as earlier versions took it, whose records still hold it. Known only of a file as it
    // is now, and never recorded.
    uint64_t formerSample = 0;
    std::vector<std::string> formerPaths;
    PictureLook look;  // recorded for pictures without a time

    bool operator==(const PictureIdentity&) const = default;
};
bool StorePictureIdentity(ResourceFile& store, const PictureIdentity& picture);
// Stores of earlier versions know only the path, or nothing.
PictureIdentity LoadPictureIdentity(const ResourceFile& store);

// What a person has answered to the question about its colour profile, and how it was asked.
struct ProfileAnswer {
    int32_t inputMode = 0;  // of the preferences, as their input profile
    int32_t kind = 0;       // `ImageProfileKind`
    std::string inputProfile;
    std::string profile;  // path of the chosen one

    bool operator==(const ProfileAnswer&) const = default;
};
bool StoreProfileAnswer(ResourceFile& store, const ProfileAnswer& answer);
std::optional<ProfileAnswer> LoadProfileAnswer(const ResourceFile& store);

// Nothing else is stored yet, since the picture is only about to be opened for the first time.
bool IsStoreOfNewPicture(const ResourceFile& store);

}  // namespace qm
