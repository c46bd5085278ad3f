// The description that every image reader gives of a file. `ImageFileInfo` is also written into
// files of our own as it stands, so its layout is fixed.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qm {

// Images of more pixels a side are refused.
constexpr int32_t kLargestOutputSide = 65535;

struct ImageInfo {
    int32_t width = 0;
    int32_t height = 0;
    uint32_t xResolution = 0;  // pixels per inch
    uint32_t yResolution = 0;
    int16_t channels = 0;
    int16_t bitsPerSample = 0;
};
static_assert(sizeof(ImageInfo) == 20);

struct ImageFileInfo {
    ImageInfo info;
    char documentName[512] = {};
    char artist[516] = {};
    double gamma = 0;             // stored with the image; 0 when none
    double sourceResolution = 0;  // stored by this program in its own TIFF files; 0 when none
};
static_assert(sizeof(ImageFileInfo) == 1064);
static_assert(offsetof(ImageFileInfo, artist) == 532 && offsetof(ImageFileInfo, gamma) == 1048);

// `kQuick` doesn't decode camera raw files, and finds only what their heads say.
enum class ReadDepth { kWhole, kQuick };

// What the TIFF file of a scan tells of it. Only our own say more than that they have infrared.
struct StoredScanRecord {
    bool hasInfrared = false;
    int32_t sourceResolution = 0;
    int32_t deviceFamily = 0;
    int32_t deviceModel = 0;
    std::array<bool, 3> flags{};
    std::array<double, 6> geometry{};
    bool stored = false;

    bool MovedAlongRows() const { return flags[2]; }
};

}  // namespace qm
