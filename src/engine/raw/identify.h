// Tells camera raw files from all others by their contents, and says what their pictures look like.
// Every file that is opened or listed passes through here, so this is quick for all other files.
#pragma once

#include <optional>
#include <string>

#include "engine/base/bytes/byte_stream.h"
#include "engine/image/image_info.h"
#include "engine/raw/raw_description.h"
#include "engine/raw/raw_info.h"

namespace qm {

enum class RawFileKind {
    kCameraRaw = 0,
    kOther = 1,
    kTiff = 9,  // raw by its contents, but named like an ordinary TIFF file, and to be read as one
};

struct RawFileIdentity {
    ImageInfo image;  // of the converted copy
    RawInfo raw;
    // How the camera sees colours, for the light that they are named after; where they are known.
    std::optional<XyzToCamera> daylightMatrix, tungstenMatrix;
    int32_t colors = 3;  // rows of these matrices
    // From the samples of the sensor to the range that `RawInfo::whiteLevel` is in.
    double levelFactor = 1;
    // Colours have been brought to those of sRGB, when no camera profile was used.
    bool hasKnownColors = false;
    // The converted copy has the colours of the sensor, for the development. Its reader says so.
    bool keepsCameraColors = false;
    // Of files that say these in no tag of theirs; 0: unknown.
    int32_t orientation = 0;  // as in Exif
    int64_t taken = 0;        // seconds, by the clock of the camera
};

// `identity` is filled in for camera raw files only.
RawFileKind IdentifyRawFile(const std::string& path, RawFileIdentity* identity = nullptr);

bool IsCameraRawFile(const std::string& path);
// By the extension alone; it may still be another file, or a kind that can't be read.
bool IsNamedLikeCameraRaw(const std::string& path);

// Everything that decoding needs; nothing when this is no camera raw file that can be read.
std::optional<RawDescription> DescribeRawFile(const std::string& path);
std::optional<RawDescription> DescribeRawFile(ByteStream& stream);

}  // namespace qm
