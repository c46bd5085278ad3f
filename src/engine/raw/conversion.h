// Camera raw files as ordinary pictures. A file is decoded once, into a copy with 16 bits a sample
// that stands in the cache; its tones are linear. The file cache makes room for the copy and checks
// whether an old one still fits the camera profiles. When conversions come out otherwise than
// before, the cache gets a new name (`CreateCacheFolder`).
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/image/image_info.h"
#include "engine/image/rows.h"
#include "engine/raw/raw_progress.h"

namespace qm {

struct RawConversionOptions {
    // For a camera with a profile: the copy has the colours of the sensor, without white balance.
    // Otherwise it has linear sRGB, or what the sensor saw where its colours aren't known.
    bool keepsCameraColors = false;
    // On the window's thread: in the progress window, where a person can stop it.
    bool showsProgress = false;
    // On other threads.
    RawProgressCallback progress;
};

// False, and no copy left, when the file can't be decoded, the disk is full or somebody has stopped
// it. An old file at `destination` stays until the new one is complete.
bool ConvertRawFileToPsd(const std::string& source, const std::string& destination,
                         const RawConversionOptions& options = {});

// A quick small picture, with a gamma of 2. It covers at most the given rows and stands in their
// middle; what it doesn't cover stays as it is.
bool DecodeRawToRgb8(const std::string& path, const Rows<uint8_t>& out);

// Bytes of an image with 16 bits for each of three colours and the header of our copies.
constexpr int64_t GetImageConversionSize(const ImageInfo& info) {
    return int64_t{info.width} * info.height * 6 + 28;
}
// Nothing for a file that is no camera raw file.
std::optional<int64_t> GetRawConversionSize(const std::string& path);
// Whether a profile for the camera of this raw file is there.
bool IsConvertedWithCameraProfile(const std::string& path);

}  // namespace qm
