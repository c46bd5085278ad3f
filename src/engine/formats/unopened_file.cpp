#include "engine/formats/unopened_file.h"

#include "engine/base/files/folders.h"
#include "engine/formats/file_kinds.h"
#include "platform/base/files.h"

namespace qm {

ImageError ExplainUnopenedFile(const std::string& path) {
    if (IsMissing(path)) return kImageFileDeleted;
    if (IsFolder(path)) return kReadFolder;
    // Without permission, or its disk doesn't answer.
    if (!OpenFile(path, FileAccess::Read)) return kCannotOpenImageFile;
    return ImageFileKindByName(path) == FileKind::kCameraRaw ? kReadUnknownRaw : kReadBadData;
}

}  // namespace qm
