// The orientation that a camera or another program noted in a picture file, as the choice that
// makes the picture stand upright.
#pragma once

#include <optional>
#include <string>

#include "engine/image/orientation.h"

namespace qm {

class ImageReader;

// `value` as in TIFF and Exif, 1 to 8; others change nothing.
OrientationChoice OrientationFromTag(int value);
// Nothing when the file has no such tag.
std::optional<OrientationChoice> ReadOrientationTag(const std::string& path);
std::optional<OrientationChoice> ReadOrientationTag(ImageReader& reader);
// Notes "upright" in the file. False when it has no such tag or can't be written.
bool ResetFileOrientationTag(const std::string& path);

}  // namespace qm
