#include "engine/lighttable/turn_picture.h"

#include "engine/batch/jobs/jobs_folder.h"
#include "engine/formats/file_kinds.h"
#include "engine/formats/jpeg_transform.h"
#include "engine/formats/orientation_tag.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "platform/base/files.h"

namespace qm {

bool ApplyOrientationToFile(const std::string& path, Orientation shown) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status || status->isLink || ImageFileKindByName(path) != FileKind::kJpeg) return false;
    // The file says already how it stands, and its pixels can stay where they are.
    const OrientationChoice noted = ReadOrientationTag(path).value_or(OrientationChoice{});
    if (ReduceOrientation(noted) == shown) return false;
    if (!RotateJpegLossless(path, JpegTransformOf(shown))) return false;
    RemoveCachedThumbnail(path);
    return true;
}

bool TurnUnusedPicture(const std::string& path, Orientation shown) {
    const bool isInUse =
        AreSameFile(path, gCurrentImage.path) || HoldsPictureWork(path) || IsPictureInJobs(path);
    return !isInUse && ApplyOrientationToFile(path, shown);
}

}  // namespace qm
