// The segments that stand in front of the picture data of a JPEG stream: where its Exif block lies,
// its colour profile, its resolution. Found without decoding anything; readers, tag loading and
// writers share the marker codes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/formats/byte_source.h"

namespace qm {

enum JpegMarker : uint8_t {
    kJpegSof0 = 0xC0,  // baseline; up to 0xCF with three exceptions
    kJpegDht = 0xC4,
    kJpegJpg = 0xC8,
    kJpegDac = 0xCC,
    kJpegRst0 = 0xD0,
    kJpegSoi = 0xD8,
    kJpegEoi = 0xD9,
    kJpegSos = 0xDA,
    kJpegApp0 = 0xE0,   // "JFIF"
    kJpegApp1 = 0xE1,   // "Exif"
    kJpegApp2 = 0xE2,   // "ICC_PROFILE"
    kJpegApp6 = 0xE6,   // "EPPIM"
    kJpegApp13 = 0xED,  // "Photoshop 3.0"
    kJpegApp14 = 0xEE,  // "Adobe"
    kJpegComment = 0xFE,
};

// Payload that fits into one segment, and the part of it that a profile chunk can use.
constexpr size_t kMaxSegmentBytes = 65533;

// Of the segments with image resources.
constexpr std::string_view kResourcesHead("Photoshop 3.0\0", 14);
constexpr size_t kMaxProfileChunk = 65519;

struct JpegSegment {
    uint8_t marker = 0;
    int64_t position = 0;  // of the payload, in the source
    int64_t size = 0;
};

// All segments up to the picture data (SOS) or the end, of the stream that begins at `start`. Empty
// when no JPEG stream begins there.
std::vector<JpegSegment> ListJpegSegments(const ByteSource& source, int64_t start = 0);

struct JpegHeader {
    int width = 0;
    int height = 0;
    int components = 0;
    int bits = 0;                    // a sample; 0 when there is no frame header
    std::optional<int64_t> exif;     // position of the TIFF header
    std::optional<int64_t> printIm;  // position of the PrintIM data, a TIFF structure
    std::vector<uint8_t> profile;    // empty when chunks are missing or out of order
    std::vector<uint8_t> resources;  // Photoshop image resources with their head
    int densityUnit = 0;             // JFIF: 0 none, 1 inch, 2 centimetre
    int xDensity = 0;
};

JpegHeader ReadJpegHeader(const ByteSource& source, int64_t start = 0);

}  // namespace qm
