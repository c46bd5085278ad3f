// What a converted copy of a camera raw file is like. The file cache makes room for it and checks
// whether an old copy still fits the camera profiles.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/image/image_info.h"

namespace qm {

// Bytes of an image with 16 bits for each of three colours and the header of our copies.
constexpr int64_t GetImageConversionSize(const ImageInfo& info) {
    return int64_t{info.width} * info.height * 6 + 28;
}
// Nothing for a file that is no camera raw file.
std::optional<int64_t> GetRawConversionSize(const std::string& path);
// Whether a profile for the camera of this raw file is there.
bool IsConvertedWithCameraProfile(const std::string& path);

}  // namespace qm
