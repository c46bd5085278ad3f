// Numbers of the TIFF and Exif format that readers, writers and the tag directory share.
#pragma once

#include <cstdint>

namespace qm {

enum TiffType : uint16_t {
    kTiffByte = 1,
    kTiffAscii = 2,
    kTiffShort = 3,
    kTiffLong = 4,
    kTiffRational = 5,
    kTiffSByte = 6,
    kTiffUndefined = 7,
    kTiffSShort = 8,
    kTiffSLong = 9,
    kTiffSRational = 10,
    kTiffFloat = 11,
    kTiffDouble = 12,
};

// Bytes of one value; 0 for unknown types.
constexpr uint32_t TiffTypeSize(uint16_t type) {
    constexpr uint8_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
    return type < sizeof kSizes ? kSizes[type] : 0;
}

enum TiffTag : uint16_t {
    kTagNewSubfileType = 254,
    kTagSubfileType = 255,
    kTagImageWidth = 256,
    kTagImageLength = 257,
    kTagBitsPerSample = 258,
    kTagCompression = 259,
    kTagPhotometric = 262,
    kTagFillOrder = 266,
    kTagDocumentName = 269,
    kTagImageDescription = 270,
    kTagMake = 271,
    kTagModel = 272,
    kTagStripOffsets = 273,
    kTagOrientation = 274,
    kTagSamplesPerPixel = 277,
    kTagRowsPerStrip = 278,
    kTagStripByteCounts = 279,
    kTagXResolution = 282,
    kTagYResolution = 283,
    kTagPlanarConfiguration = 284,
    kTagResolutionUnit = 296,
    kTagTransferFunction = 301,
    kTagSoftware = 305,
    kTagDateTime = 306,
    kTagArtist = 315,
    kTagPredictor = 317,
    kTagTileWidth = 322,
    kTagTileLength = 323,
    kTagTileOffsets = 324,
    kTagTileByteCounts = 325,
    kTagExtraSamples = 338,
    kTagSampleFormat = 339,
    kTagJpegOffset = 513,
    kTagJpegLength = 514,
    kTagExposureTime = 33434,
    kTagIptc = 33723,
    kTagImageResources = 34377,
    kTagExifIfd = 34665,
    kTagIccProfile = 34675,
    kTagGpsIfd = 34853,
    kTagInfraredData = 35243,  // our own: where the infrared channel of a scan lies
    kTagMakerNote = 37500,
    kTagColorSpace = 40961,
    kTagPixelXDimension = 40962,
    kTagPixelYDimension = 40963,
    kTagInteroperabilityIfd = 40965,
    kTagPrintIm = 50341,
};

enum TiffCompression : uint32_t {
    kTiffUncompressed = 1,
    kTiffLzw = 5,
    kTiffOldJpeg = 6,
    kTiffKodak = 65000,
};

enum TiffPhotometric : uint32_t {
    kTiffWhiteIsZero = 0,
    kTiffBlackIsZero = 1,
    kTiffRgb = 2,
    kTiffSeparated = 5,
    kTiffYCbCr = 6,
    kTiffLab = 8,
};

// Ids of the values in the private block of our own TIFF files
// (`TiffDirectory::GetMakerNoteValue`).
enum MakerNoteId : uint16_t {
    kNoteGamma = 49153,
    kNoteDeviceFamily = 49154,
    kNoteGeometry4 = 49155,
    kNoteGeometry3 = 49156,
    kNoteHdrOutput = 49157,
    kNoteStored = 49159,
    kNoteSourceResolution = 49160,
    kNoteDeviceModel = 49161,
    kNoteDeviceFlags = 49162,
    kNoteGeometry1 = 49163,
    kNoteGeometry2 = 49164,
    kNoteGeometry5 = 49165,
    kNoteGeometry6 = 49166,
};

}  // namespace qm
