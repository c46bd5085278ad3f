// Pictures and folders on their way by drag and drop or over the clipboard: out of the light table
// and its folder tree, into albums, jobs and page layouts. One writer and one reader, which checks
// all that it finds, since any program can offer such data.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/image/orientation.h"
#include "platform/base/types.h"

namespace qm {

inline constexpr std::string_view kPictureListFormat = "application/x-qm-multiimage";

struct ListedPicture {
    std::string path;  // absolute, of any length
    // Where the cursor holds it, from its top left corner, in device pixels.
    POINT offset = {};
    // As a person has turned it on the light table; nothing when it stands as its file says.
    std::optional<Orientation> turn = {};
    // The sender's own number of the picture in its view. 0: none, or from another process.
    uint64_t item = 0;
};

std::vector<uint8_t> WritePictureList(std::span<const ListedPicture> pictures);
// Nothing for data that is cut, damaged or of another kind.
std::optional<std::vector<ListedPicture>> ReadPictureList(std::span<const uint8_t> bytes);

}  // namespace qm
