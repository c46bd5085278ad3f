// What is known about a camera raw file before its pixels are read: the camera, the place and form
// of the samples, levels and colours. Identification fills it in, loaders correct the levels by
// what the pixel data say, and the processing reads it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace qm {

// How the samples are stored. The numbers stand in resources/raw/parameters.txt.
enum class RawLoader : int32_t {
    kNone = 0,
    kLosslessJpeg = 1,
    kWords = 2,
    kPacked12 = 3,
    kPacked12Words = 4,
    kPacked = 5,
    kPentax = 6,
    kPentaxTopMargin = 7,
    kBytes = 8,
    kCanonCrw = 9,
    kCanon600 = 10,
    kCanonSraw = 11,
    kNikonPacked = 12,
    kNikonCompressed = 13,
    kPacked10 = 14,
    kPacked12Interlaced = 15,
    kTwoField12 = 16,
    kOlympusPacked12 = 17,
    kOlympus = 18,
    kSonySrf = 19,
    kSonyArw = 20,
    kSonyArw2 = 21,
    kPanasonic = 22,
    kDc20 = 23,
    kKodak65000 = 24,
    kKodakYcbcr = 25,
    kKodakRadc = 26,
    kDc120 = 27,
    kFuji = 28,
    kFujiColumns = 29,
    kFujiSplit = 30,
    kDng = 31,
    kLosslessDng = 32,
    kEyelike = 33,
    kFoveon = 34,
    kPhaseOne = 35,
};

// From camera colours (columns) to red, green and blue (rows).
using CameraMatrix = std::array<std::array<float, 4>, 3>;
// From X, Y, Z (columns) to up to four camera colours (rows).
using XyzToCamera = std::array<std::array<double, 3>, 4>;

struct PixelArea {  // first row and column, and those behind the last
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    bool IsEmpty() const { return left >= right || top >= bottom; }
};

// One strip or tile of a DNG file.
struct RawSegment {
    uint32_t offset = 0;
    uint32_t byteCount = 0;
};

constexpr uint32_t kRggb = 0x94949494;
constexpr uint32_t kGrbg = 0x61616161;
constexpr uint32_t kGbrg = 0x49494949;
constexpr uint32_t kBggr = 0x16161616;

// The colour that a filter pattern has at a pixel; the pattern repeats every 8 rows and 2 columns.
inline int FilterColor(uint32_t filters, int64_t row, int64_t column) {
    return filters >> ((((row * 2) & 14) | (column & 1)) * 2) & 3;
}

struct RawDescription {
    std::string make, model, secondModel;
    int32_t makerId = 0;  // both as in resources/raw/cameras.txt, 0 when unknown or a DNG
    int32_t modelId = 0;
    RawLoader loader = RawLoader::kNone;

    // The stored raster and the image in it. Margins may be negative.
    int32_t rawHeight = 0, rawWidth = 0;
    int32_t height = 0, width = 0;
    int32_t topMargin = 0, leftMargin = 0;
    int32_t rowAspect = 1, columnAspect = 1;  // 2: a row (column) stands for two of square pixels
    std::optional<PixelArea> imageArea;  // the image in the raster, as Canon and Panasonic state it
    double shownAspect = 0;  // width to height of the picture where pixels are neither; 0: they are

    uint32_t filters = 0;  // sixteen colours of two bits; 0: every pixel has all colours
    uint32_t exifFilters = 0, canonFilters = 0;  // what other places of the file say
    int32_t colors = 3;
    int32_t bits = 12;
    int32_t samplesPerPixel = 0;
    int32_t black = 0;
    std::array<uint16_t, 3> blackLevels{};  // Panasonic's, one for each colour
    int32_t maximum = 0;                    // the white level; 0 while unknown
    std::optional<PixelArea> shaded;        // columns and rows of the raster that never see light
    std::vector<uint16_t> curve;            // raw sample to level; empty: unchanged

    std::array<double, 4> cameraMultipliers{0, 1, 0, 1};  // as the picture was taken; 0: unknown
    std::array<double, 4> preMultipliers{1, 1, 1, 1};     // for want of better ones
    std::array<uint16_t, 4> srawMultipliers{};
    std::array<uint16_t, 64> whiteTable{};  // 8 x 8 raw samples of a white thing, or zeros
    std::optional<CameraMatrix> cameraMatrix;
    CameraMatrix fileMatrix{};  // from the maker's notes; used when its first number is not 0
    std::optional<XyzToCamera> daylightMatrix, tungstenMatrix;

    int32_t orientation = 0;  // as in Exif, of files that say it in no tag of theirs; 0: unknown

    uint32_t compression = 0;
    int32_t photometric = 0;
    int64_t dataOffset = 0;
    int64_t dataLength = 0;                 // 0: unknown
    std::vector<RawSegment> segments;       // of a DNG
    int32_t tileWidth = 0, tileLength = 0;  // of each; a strip is as wide as the raster
    int64_t curveOffset = 0, keyOffset = 0;
    int64_t thumbnailOffset = 0, thumbnailLength = 0;
    int64_t fileSize = 0;

    bool isDng = false;
    uint32_t dngVersion = 0;
    bool isCiff = false;
    bool isKnownBySize = false;  // and by nothing else
    bool isFromSensor = false;   // a TIFF file holds what cameras write and finished pictures lack
    bool isRefused = false;      // of a form that isn't supported
    int32_t fujiWidth = 0;
    bool fujiLayout = false;
    std::array<uint16_t, 3> sliceWidths{};  // how many, width of each, width of the last
    uint32_t loadFlags = 0;
    uint32_t crwTable = 0;
    uint32_t uniqueCameraId = 0;
    int64_t timestamp = 0;

    // Pixels on each side that demosaicing can't fill; copies leave them out.
    int32_t Border() const { return filters != 0 ? 1 : 0; }
    uint16_t Curve(uint32_t sample) const {
        if (curve.empty()) return static_cast<uint16_t>(sample);
        return curve[sample < curve.size() ? sample : curve.size() - 1];
    }
};

}  // namespace qm
