// What one TIFF directory has said so far, until its last tag is read.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/raw/parsers/raw_file_parser.h"

namespace qm {

enum RawTagType : uint16_t {
    kByte = 1,
    kShort = 3,
    kLong = 4,
    kUndefined = 7,
    kSignedRational = 10,
};

constexpr int64_t kLongestText = 64;

struct ColorCalibration {
    int32_t illuminant = 0;
    std::optional<XyzToCamera> matrix;
    std::array<std::array<double, 4>, 4> calibration{
        {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
};

struct RawFileParser::IfdState {
    TiffIfdRecord record;
    bool isConverted = false;  // a finished picture
    std::array<ColorCalibration, 2> lights;
    std::array<double, 4> analogBalance{1, 1, 1, 1};
    std::array<double, 4> neutral{};
    std::array<double, 2> white{};  // its x and y
    std::vector<uint8_t> pattern;
    int patternColumns = 2;
    std::array<uint8_t, 4> planeColors{0, 1, 2, 3};
    std::array<uint32_t, 3> linearityLimits{};
    uint32_t sonyOffset = 0, sonyLength = 0, sonyKey = 0;
};

}  // namespace qm
