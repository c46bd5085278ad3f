// Turns and mirrors JPEG pictures without decoding them, so that nothing of their quality is lost.
// Blocks at the edge that can't be turned are trimmed.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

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

// In place; the file keeps its times, and its orientation tag is set to "upright". On an error the
// file stays as it was.
bool RotateJpegLossless(const std::string& path, JpegTransform transform);
// Without the markers of the source (profile, Exif, comments).
std::optional<std::vector<uint8_t>> RotateJpegDataLossless(std::span<const uint8_t> source,
                                                           JpegTransform transform);

}  // namespace qm
