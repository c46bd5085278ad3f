// Turns and mirrors JPEG pictures without decoding them, so that nothing of their quality is lost.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/image/orientation.h"

namespace qm {

enum class JpegTransform {
    kNone = 0,
    kMirrorHorizontally = 1,
    kMirrorVertically = 2,
    kTranspose = 3,
    kTransverse = 4,
    kRotate90 = 5,  // clockwise
    kRotate180 = 6,
    kRotate270 = 7,
};

JpegTransform JpegTransformOf(Orientation orientation);

// Moves the pixels as they lie in the file and notes that the picture stands upright now: whoever
// turns a picture that has an orientation tag joins both into one step. The file keeps its time and
// what follows the picture. False, and the file as it was, on an error, when it is read-only, when
// pixels at an edge would be lost because they fill no whole block, and when it has clipping paths.
bool RotateJpegLossless(const std::string& path, JpegTransform transform);
// Without the markers of the source (profile, Exif, comments). Blocks at the edge that can't be
// turned are trimmed, which is good enough for small pictures.
std::optional<std::vector<uint8_t>> RotateJpegDataLossless(std::span<const uint8_t> source,
                                                           JpegTransform transform);

}  // namespace qm
