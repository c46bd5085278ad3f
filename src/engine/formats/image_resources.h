// Photoshop image resources: numbered records with a name, in PSD files, in a TIFF tag and in a
// segment of JPEG files. Readers find single ones, writers append their own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace qm {

enum ImageResourceId : uint16_t {
    kResourceResolution = 1005,
    kResourceIptc = 1028,
    kResourceOldThumbnail = 1033,  // JPEG with red and blue exchanged
    kResourceThumbnail = 1036,
    kResourceProfile = 1039,
    kResourceVersion = 1057,  // also says whether the merged picture is there
    kResourceExif = 1058,     // a TIFF structure
    kResourceFirstPath = 2000,
    kResourceLastPath = 2999,
};

// A thumbnail resource is this head, in big-endian numbers, and a JPEG stream.
constexpr size_t kThumbnailHeadSize = 28;

struct ImageResource {
    std::string name;
    std::vector<uint8_t> data;
};

// The first record with this id in a row of records; damaged ones end the search. 0 is all of them.
std::optional<ImageResource> FindImageResource(std::span<const uint8_t> records, int id);

void AppendImageResource(std::vector<uint8_t>& records, int id, const ImageResource& resource);

}  // namespace qm
