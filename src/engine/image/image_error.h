// Why a picture can't be read, or an image can't be made of it. Everything on an image's road, from
// the readers of files on, answers an `ImageError` and shows nothing; whoever started the work
// tells the person, with `GetImageErrorText`.
#pragma once

#include <string>

namespace qm {

// Each but the first two is the number of its text.
enum class ImageError : int {
    kNoImageError = 0,
    kReadFailed = 1,  // not reported to the person

    kNoMemoryForPreview = 107,
    kOutOfMemoryError = 119,
    kImageFileError = 142,
    kCannotOpenImageFile = 143,
    kImageFileDeleted = 144,
    kDiskFullError = 152,
    kImageConversionFailed = 60102,
    kImageCancelled = 60103,
    kSeveralPictures = 62494,
    kFrameOfOtherPicture = 62931,

    // Of the readers.
    kReadTagMissing = 200,
    kReadNoColumns = 201,
    kReadNoRows = 202,
    kReadNoSamples = 203,
    kReadTooManySamples = 204,
    kReadBadDepth = 205,
    kReadMixedDepths = 206,
    kReadBadColorModel = 207,
    kReadBadPlanes = 208,
    kReadBadCompression = 209,
    kReadNoMemory = 210,
    kReadBadOffsets = 211,
    kReadBadByteCounts = 212,
    kReadBadData = 215,  // also: row out of range, header not readable, file cut off
    kReadDiskFull = 216,
    kReadTooLarge = 217,  // more than kLargestOutputSide
    kReadNoMergedPicture = 60207,
    kReadUnknownRaw = 60208,
    kReadInterrupted = 60209,  // the disk or the connection failed, not the file
    kReadBigTiff = 60214,
    kReadFolder = 60215,
    kReadDamagedPart = 60216,  // the rows above are sound
};
using enum ImageError;

// For the person: what is wrong.
std::string GetImageErrorReason(ImageError error);
// With the name of the picture's file before it.
std::string GetImageErrorText(const std::string& path, ImageError error);

}  // namespace qm
