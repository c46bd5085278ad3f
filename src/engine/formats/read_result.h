// The answers of the image readers. From 200 on, each is also the id of its message in the string
// table; the caller shows it, the readers show nothing.
#pragma once

namespace qm {

enum ReadResult : int {
    kReadDone = 0,
    kReadFailed = 1,  // not reported to the person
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
    kReadTooLarge = 217,  // more than kMaxImageSide
    kReadNoMergedPicture = 60207,
    kReadUnknownRaw = 60208,
    kReadInterrupted = 60209,  // the disk or the connection failed, not the file
};

constexpr int kMaxImageSide = 65535;

}  // namespace qm
