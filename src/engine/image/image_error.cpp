#include "engine/image/image_error.h"

#include "engine/base/files/file_names.h"
#include "platform/base/string_table.h"

namespace qm {

std::string GetImageErrorReason(ImageError error) { return LoadString(static_cast<int>(error)); }

std::string GetImageErrorText(const std::string& path, ImageError error) {
    const std::string reason = GetImageErrorReason(error);
    return ExtractPathFileName(path) + (reason.starts_with('\n') ? "" : "\n\n") + reason;
}

}  // namespace qm
