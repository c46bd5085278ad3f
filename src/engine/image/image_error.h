// Why an image can't be made. Everything on an image's road answers one of these; whoever started
// the image tells the person.
#pragma once

#include <string>

namespace qm {

// Each but the first is the number of a text.
enum ImageError : int {
    kNoImageError = 0,
    kOutOfMemoryError = 119,
    kImageFileError = 142,
    kCannotOpenImageFile = 143,
    kImageFileDeleted = 144,
    kDiskFullError = 152,
    kImageConversionFailed = 60102,
    kImageCancelled = 60103,
};
// For the person: the name of the picture's file and what is wrong.
std::string GetImageErrorText(const std::string& path, int error);

}  // namespace qm
