#include "engine/image/image_error.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "platform/base/string_table.h"

namespace qm {

std::string GetImageErrorReason(ImageError error) {
    // Some begin with empty lines, to stand below a name.
    const std::string text = LoadString(static_cast<int>(error));
    const std::string reason = text.substr(std::min(text.find_first_not_of('\n'), text.size()));
    // Not the disk of the picture that is named beside it.
    constexpr int kWhichDisk = 60211;
    const bool isOwnDisk = error == kReadDiskFull || error == kDiskFullError;
    return isOwnDisk ? reason + "\n" + LoadString(kWhichDisk) : reason;
}

std::string GetImageErrorText(const std::string& path, ImageError error) {
    return ExtractPathFileName(path) + "\n\n" + GetImageErrorReason(error);
}

}  // namespace qm
