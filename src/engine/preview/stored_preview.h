// Copies of previews in files, so that a picture is shown at once the next time. There is one for
// the whole picture and one for the part that was zoomed to, for each listed picture and kind of
// original. A copy has the time of the picture's file, and counts only while they agree.
#pragma once

#include <optional>

#include "engine/preview/preview_picture.h"

namespace qm {

enum class PreviewFile { kWhole, kZoom };

// Of the current image, when it is listed. A copy that can't be written whole is removed.
bool SavePreviewToTempFile(PreviewFile file, const PreviewPicture& picture);
// Nothing when there is no copy of the current image, or a damaged one.
std::optional<PreviewPicture> LoadPreviewFromTempFile(PreviewFile file);

}  // namespace qm
