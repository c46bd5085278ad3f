#include "engine/raw/loaders/raw_loader.h"

#include <algorithm>

#include "engine/base/bytes/written_size.h"
#include "engine/raw/camera_models.h"

namespace qm {
namespace {

struct Loader {
    RawLoader id;
    bool (*load)(RawLoad&);
    int leastBits;              // that 64 pixels can take: a smaller file can't hold the picture
    bool readsMargins = false;  // also those of the last row, which aren't always there
};

constexpr Loader kLoaders[] = {
    {RawLoader::kLosslessJpeg, LoadLosslessJpegRaw, 64},
    {RawLoader::kWords, LoadUnpackedRaw, 64 * 16},
    {RawLoader::kPacked12, LoadPacked12Raw, 64 * 12},
    {RawLoader::kPacked12Words, LoadPacked12WordRaw, 64 * 12},
    {RawLoader::kPacked, LoadPackedRaw, 64},
    {RawLoader::kPentax, LoadPentaxRaw, 64 * 2},
    {RawLoader::kPentaxTopMargin, LoadPentaxTopMarginRaw, 64 * 2},
    {RawLoader::kBytes, LoadEightBitRaw, 64 * 8},
    {RawLoader::kCanonCrw, LoadCanonCrwRaw, 4},
    {RawLoader::kCanon600, LoadCanon600Raw, 64 * 10},
    {RawLoader::kCanonSraw, LoadCanonSrawRaw, 64},
    {RawLoader::kNikonPacked, LoadNikonPackedRaw, 64 * 12},
    {RawLoader::kNikonCompressed, LoadNikonCompressedRaw, 64 * 2},
    {RawLoader::kPacked10, LoadPacked10Raw, 64 * 10},
    {RawLoader::kPacked12Interlaced, LoadPacked12InterlacedRaw, 64 * 12},
    {RawLoader::kTwoField12, LoadTwoField12Raw, 64 * 12},
    {RawLoader::kOlympusPacked12, LoadOlympusPacked12Raw, 64 * 12},
    {RawLoader::kOlympus, LoadOlympusRaw, 64 * 6},
    {RawLoader::kSonySrf, LoadSonySrfRaw, 64 * 16},
    {RawLoader::kSonyArw, LoadSonyArwRaw, 64 * 3},
    {RawLoader::kSonyArw2, LoadSonyArw2Raw, 64 * 8},
    {RawLoader::kPanasonic, LoadPanasonicRaw, 64 * 9},
    {RawLoader::kDc20, LoadDc20Raw, 64 * 8},
    {RawLoader::kKodak65000, LoadKodak65000Raw, 64 * 4},
    {RawLoader::kKodakYcbcr, LoadKodakYcbcrRaw, 64 * 6},
    {RawLoader::kKodakRadc, LoadKodakRadcRaw, 4},
    {RawLoader::kDc120, LoadDc120Raw, 64 * 8},
    {RawLoader::kFuji, LoadFujiRaw, 64 * 8, true},
    {RawLoader::kFujiColumns, LoadFujiColumnRaw, 64 * 8, true},
    {RawLoader::kFujiSplit, LoadFujiSplitRaw, 64 * 8, true},
    {RawLoader::kDng, LoadDngRaw, 64},
    {RawLoader::kLosslessDng, LoadLosslessDngRaw, 64},
    {RawLoader::kEyelike, LoadEyelikeRaw, 64 * 16},
    {RawLoader::kFoveon, LoadFoveonRaw, 64 * 3},
    {RawLoader::kPhaseOne, LoadPhaseOneRaw, 64 * 16},
};

constexpr int64_t kReadAhead = 4;  // bytes that loaders may take without need
constexpr int32_t kLongestSide = 65535;

bool CanHold(const RawDescription& raw, const Loader& loader, int64_t fileSize) {
    for (const int32_t side : {raw.rawHeight, raw.rawWidth, raw.height, raw.width}) {
        if (side < 1 || side > kLongestSide) return false;
    }
    int64_t bits = loader.leastBits;
    if (loader.id == RawLoader::kDng) bits *= int64_t{raw.bits} * std::max(raw.samplesPerPixel, 1);
    const int64_t pixels = int64_t{raw.height} * raw.width;
    return pixels / 64 * bits / 8 <= fileSize;
}

// Most files say it in their first two bytes.
std::endian ByteOrderOf(int32_t modelId, std::span<const uint8_t> file) {
    switch (modelId) {
        case camera::kDscR1:
        case camera::kDimage7:
        case camera::kDimageG400:
        case camera::kDimageG500:
        case camera::kDimageG600:
        case camera::kKd400Z:
        case camera::kKd510Z:
            return std::endian::big;
        case camera::kFinePixS205Exr:
        case camera::kFinePixS5100:
        case camera::kFinePixS5500:
        case camera::kSd9:
        case camera::kSd10:
        case camera::kSd14:
            return std::endian::little;
    }
    const bool isLittle = file.size() > 1 && file[0] == 'I' && file[1] == 'I';
    return isLittle ? std::endian::little : std::endian::big;
}

// Without what a copy that was broken off has reserved. No sensor is so dark and so free of noise
// that it gives this many zeros, but scans in DNG files may have a black edge.
std::span<const uint8_t> WrittenPart(const RawDescription& raw, std::span<const uint8_t> file) {
    if (raw.loader == RawLoader::kDng && raw.filters == 0) return file;
    constexpr size_t kManyZeros = 65536;
    const auto end =
        static_cast<size_t>(FindWrittenSize(std::ssize(file), [&](int64_t from, int64_t to) {
            return std::ranges::count(file.subspan(from, to - from), 0) == to - from;
        }));
    return file.size() - end >= kManyZeros ? file.first(end) : file;
}

}  // namespace

bool LoadRaw(RawDescription& raw, std::span<const uint8_t> file, RawImageBuffer& image,
             RawProgress& progress) {
    const auto* const loader = std::ranges::find(kLoaders, raw.loader, &Loader::id);
    const int64_t size = static_cast<int64_t>(file.size());
    if (loader == std::end(kLoaders) || raw.dataOffset < 0 || raw.dataOffset >= size ||
        !CanHold(raw, *loader, size) || !image.Allocate(raw.width, raw.height, raw.filters)) {
        return false;
    }
    RawData data(WrittenPart(raw, file), ByteOrderOf(raw.modelId, file));
    data.Seek(raw.dataOffset);
    RawLoad load{raw, image, data, progress};
    if (!loader->load(load)) return false;
    const int64_t margins = loader->readsMargins ? int64_t{raw.rawWidth} * 4 : 0;
    return data.Missing() <= kReadAhead + margins;
}

}  // namespace qm
