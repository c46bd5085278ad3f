#include "engine/lighttable/turn_picture.h"

#include "engine/formats/file_kinds.h"
#include "engine/formats/jpeg_transform.h"
#include "engine/formats/orientation_tag.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "platform/base/files.h"

namespace qm {

bool TurnPictureFile(const std::string& path, Orientation shown) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status || status->isLink || ImageFileKindByName(path) != FileKind::kJpeg) return false;
    // The file says already how it stands, and its pixels can stay where they are.
    const OrientationChoice noted = ReadOrientationTag(path).value_or(OrientationChoice{});
    if (ReduceOrientation(noted) == shown) return false;
    if (!RotateJpegLossless(path, JpegTransformOf(shown))) return false;
    RemoveCachedThumbnail(path);
    return true;
}

}  // namespace qm
