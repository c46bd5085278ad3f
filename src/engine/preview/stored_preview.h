// Copies of previews in files, so that a picture is shown at once the next time. There is one for
// the whole picture and one for the part that was zoomed to, for each source and kind of original.
// A copy counts only while the picture's file hasn't changed.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "engine/preview/preview_picture.h"

namespace qm {

// Year, month, day, hour, minute and second (UTC) of a file's last change.
using FileTimeStamp = std::array<int16_t, 6>;
std::optional<FileTimeStamp> GetFileTimeStamp(const std::string& path);

enum class PreviewFile { kWhole, kZoom };

// Of the current image. A copy that can't be written whole is removed.
bool SavePreviewToTempFile(PreviewFile file, const PreviewPicture& picture);
// Nothing when there is no copy of the current image, or a damaged one.
std::optional<PreviewPicture> LoadPreviewFromTempFile(PreviewFile file);

}  // namespace qm
