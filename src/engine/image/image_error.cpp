#include "engine/image/image_error.h"

#include "engine/base/files/file_names.h"
#include "platform/base/string_table.h"

namespace qm {

std::string GetImageErrorText(const std::string& path, int error) {
    const std::string reason = LoadString(error);
    return ExtractPathFileName(path) + (reason.starts_with('\n') ? "" : "\n\n") + reason;
}

}  // namespace qm
