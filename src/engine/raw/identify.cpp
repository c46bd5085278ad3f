#include "engine/raw/identify.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <string_view>

#include "engine/base/files/file_names.h"
#include "engine/raw/block_stream.h"
#include "engine/raw/camera_models.h"
#include "engine/raw/camera_rules.h"
#include "engine/raw/camera_tables.h"
#include "engine/raw/loaders/lossless_jpeg.h"
#include "engine/raw/parsers/raw_file_parser.h"

namespace qm {
namespace {

constexpr int32_t kLongestSide = 65535;
constexpr uint32_t kResolution = 300;

// Some files hold nothing but samples. Their size is all that tells them.
struct FileSizeCameraRow {
    int64_t size;
    const char* make;
    const char* model;
};
constexpr FileSizeCameraRow kSizes[] = {
    {62464, "Kodak", "DC20"},      {124928, "Kodak", "DC20"},       {4775936, "NIKON", "E3700"},
    {5869568, "NIKON", "E4300"},   {7438336, "NIKON", "E5000"},     {12582980, "Sinar", "43 CS1"},
    {37748804, "Sinar", "43 CS4"}, {150995012, "Sinar", "43 CS16"}, {44390468, "Sinar", "54 CS1"},
};

// Reads the container that the first bytes tell of. False when it is none of a camera.
class ContainerReader {
 public:
    ContainerReader(ByteStream& stream, RawDescription& raw)
        : m_stream(stream), m_raw(raw), m_parser(stream, raw) {}

    bool Read() {
        m_stream.SetByteOrder(std::endian::big);
        const bool hasOrder = m_stream.DetectByteOrder();
        std::array<char, 32> head{};
        m_stream.Read(head.data(), head.size());
        m_head = {head.data(), head.size()};

        for (const std::string_view mark : {"MMMMRawT", "IIIITwaR"}) {
            const size_t position = m_head.find(mark);
            if (position == std::string_view::npos) continue;
            m_parser.ParseTiff(0);
            m_parser.ParsePhaseOne(static_cast<int64_t>(position));
            return true;
        }
        if (hasOrder) {
            if (!Has(6, "HEAPCCDR")) return m_parser.ParseTiff(0);
            m_raw.isCiff = true;
            const int64_t length = NumberAt(2);
            m_raw.dataOffset = length;
            m_parser.ParseCiff(length, m_stream.GetSize() - length);
            return true;
        }
        if (Has(0, std::string_view("\0MRM", 4))) return m_parser.ParseMinolta(4);
        if (Has(0, "\xFF\xD8")) return ReadJpeg();
        ReadOther();
        return true;
    }
    void ReadMosBlocks() {
        m_parser.ParseMos(8);
        m_parser.ParseMos(3472);
    }

 private:
    bool Has(size_t position, std::string_view text) const {
        return m_head.substr(position, text.size()) == text;
    }
    uint32_t NumberAt(int64_t offset) {
        m_stream.Seek(offset, SeekFrom::Start);
        return m_stream.ReadLong();
    }
    void ReadRasterSize() {
        m_raw.rawWidth = static_cast<int32_t>(std::min(m_stream.ReadLong(), 65536u));
        m_raw.rawHeight = static_cast<int32_t>(std::min(m_stream.ReadLong(), 65536u));
    }

    // Some cameras put a JPEG header in front of a raw file.
    bool ReadJpeg() {
        if (!Has(2, "\xFF\xE1") || !Has(6, "Exif")) return true;
        m_stream.Seek(4, SeekFrom::Start);
        m_stream.Seek(m_stream.ReadWord(std::endian::big) + 4, SeekFrom::Start);
        return m_stream.ReadByte() == 0xFF || m_parser.ParseTiff(12);
    }

    void ReadOther() {
        if (Has(0, "ERDFkfM1")) {
            m_raw.make = "JenOptik";
            m_raw.model = "Eyelike";
            m_stream.Seek(528, SeekFrom::Start);
            ReadRasterSize();
            m_raw.dataOffset = int64_t{NumberAt(88)} + 1336;
        } else if (Has(0, "BM") || Has(0, "BR")) {
            ReadNucore(Has(0, "BM"));
        } else if (Has(25, "ARECOYK")) {
            m_raw.make = "CONTAX";
            m_raw.model = "N DIGITAL";
        } else if (Has(0, "FUJIFILM")) {
            m_raw.thumbnailOffset = NumberAt(84);
            const int64_t directory = NumberAt(92), data = NumberAt(100);
            m_parser.ParseTiff(m_raw.thumbnailOffset + 12);
            m_stream.SetByteOrder(std::endian::big);
            m_parser.ParseFujiHeader(directory);
            m_raw.dataOffset = data;
        } else if (Has(0, "DSC-Image")) {
            m_parser.ParseRollei();
        } else if (Has(0, "FOVb")) {
            m_parser.ParseFoveon();
        } else {
            // Sinar's are Photoshop files, no others are.
            const bool isPhotoshop = Has(0, "8BPS");
            for (const FileSizeCameraRow& row : kSizes) {
                if (row.size != m_stream.GetSize()) continue;
                if (isPhotoshop != (std::string_view(row.make) == "Sinar")) continue;
                m_raw.make = row.make;
                m_raw.model = row.model;
                m_raw.isKnownBySize = !isPhotoshop;
            }
        }
    }

    void ReadNucore(bool isBitmap) {
        constexpr uint32_t kPixelsPerMetre = 2834;
        m_stream.SetByteOrder(std::endian::little);
        if (isBitmap) {
            m_raw.dataOffset = 4096;
            m_stream.Seek(38, SeekFrom::Start);
            const uint32_t x = m_stream.ReadLong(), y = m_stream.ReadLong();
            if (x != kPixelsPerMetre || y != kPixelsPerMetre) return;
        }
        m_raw.make = "Nucore";
        m_raw.model = isBitmap ? "BMQ" : "RAW";
        m_raw.dataOffset += NumberAt(10);
        m_stream.ReadLong();
        ReadRasterSize();
        if (isBitmap && m_raw.rawWidth == 2597) {
            m_raw.rawWidth = 2598;
            m_raw.dataOffset -= 4096;
        }
    }

    ByteStream& m_stream;
    RawDescription& m_raw;
    RawFileParser m_parser;
    std::string_view m_head;
};

void SetDefaults(RawDescription& raw) {
    if (raw.height == 0) raw.height = raw.rawHeight;
    if (raw.width == 0) raw.width = raw.rawWidth;
    if (raw.maximum == 0) raw.maximum = (1 << std::clamp(raw.bits, 1, 16)) - 1;
    if (raw.isDng) return;
    // Rasters whose edges are no picture.
    if (raw.height == 2624 && raw.width == 3936) {
        raw.height = 2616;
        raw.width = 3896;
    }
    if (raw.height == 3136 && raw.width == 4864) {
        raw.height = 3124;
        raw.width = 4688;
    }
    if (raw.height == 3014 && raw.width == 4096) raw.width = 4014;
}

// A DNG says itself how its samples are stored and what they mean, whatever camera it names.
bool FinishDng(RawDescription& raw) {
    constexpr uint32_t kUncompressed = 1, kJpeg = 7;
    if (raw.filters == 0) raw.colors = raw.samplesPerPixel;
    if (raw.isRefused || (raw.colors != 1 && raw.colors != 3 && raw.colors != 4)) return false;
    if (raw.compression != kUncompressed && raw.compression != kJpeg) return false;
    raw.loader = raw.compression == kJpeg ? RawLoader::kLosslessDng : RawLoader::kDng;
    // Only the edges of the camera's own raster may have to be taken off. Merged pictures have
    // others.
    const CameraParameterRow* const row = FindCameraParameters(raw.modelId);
    if (row && row->rawHeight == raw.rawHeight && row->rawWidth == raw.rawWidth) {
        if (raw.topMargin + row->height <= raw.rawHeight) raw.height = row->height;
        if (raw.leftMargin + row->width <= raw.rawWidth) raw.width = row->width;
    }
    raw.makerId = raw.modelId = 0;
    return raw.topMargin >= 0 && raw.leftMargin >= 0 &&
           raw.topMargin + raw.height <= raw.rawHeight &&
           raw.leftMargin + raw.width <= raw.rawWidth;
}

// Loaders of packed samples want to know how many bytes a row takes.
void SetRowBytes(RawDescription& raw) {
    const bool isPacked = raw.loader == RawLoader::kPacked12 ||
                          raw.loader == RawLoader::kPacked12Words ||
                          raw.loader == RawLoader::kPacked;
    if (!isPacked || raw.rawHeight <= 0) return;
    const int64_t bits = raw.loader == RawLoader::kPacked ? raw.bits : 12;
    const int64_t least = (int64_t{raw.rawWidth} * bits + 7) / 8;
    const int64_t stated = raw.dataLength / raw.rawHeight;
    if (stated >= least && stated < 2 * least) {
        raw.rawWidth = static_cast<int32_t>(stated);
    } else if (raw.loader == RawLoader::kPacked12) {
        raw.rawWidth = static_cast<int32_t>(least);
    }
}

// Whether pixels without a pattern can have more than one sample.
bool HoldsAllColors(RawLoader loader) {
    constexpr RawLoader kLoaders[] = {RawLoader::kWords,      RawLoader::kNikonPacked,
                                      RawLoader::kEyelike,    RawLoader::kCanonSraw,
                                      RawLoader::kKodakYcbcr, RawLoader::kFoveon};
    return std::ranges::find(kLoaders, loader) != std::end(kLoaders);
}

bool FinishCamera(ByteStream& stream, RawDescription& raw) {
    if (raw.filters == 0) raw.filters = raw.exifFilters != 0 ? raw.exifFilters : kRggb;
    if (!ApplyMakerRules(stream, raw)) return false;
    if (raw.loader == RawLoader::kCanonSraw) {
        // Of these smaller pictures the table knows nothing.
        const RawDescription before = raw;
        ApplyCameraParameters(raw);
        if (!ApplyModelRules(stream, raw)) return false;
        raw.height = before.height;
        raw.width = before.width;
        raw.rawHeight = before.rawHeight;
        raw.rawWidth = before.rawWidth;
        raw.topMargin = before.topMargin;
        raw.leftMargin = before.leftMargin;
        raw.filters = before.filters;
        raw.loader = before.loader;
    } else {
        ApplyCameraParameters(raw);
        if (!ApplyModelRules(stream, raw)) return false;
    }
    if (raw.makerId == 0 || raw.modelId == 0 || raw.isRefused) return false;
    if (!raw.cameraMatrix) LookupColorMatrix(raw);
    if (raw.rawHeight == 0) raw.rawHeight = raw.height;
    if (raw.rawWidth == 0) raw.rawWidth = raw.width;
    SetRowBytes(raw);
    const bool isMosaic = raw.makerId == maker::kOlympus || !HoldsAllColors(raw.loader);
    if (raw.filters == 0 && isMosaic) {
        // Some backs of Kodak see no colours. Of other sensors the pattern isn't known.
        if (raw.makerId != maker::kKodak) return false;
        raw.colors = 1;
    }
    if (raw.fileMatrix[0][0] > 0.25f) raw.cameraMatrix = raw.fileMatrix;
    return raw.loader != RawLoader::kNone;
}

uint32_t NormalizedWhiteLevel(uint32_t level) {
    if (level == 0) return 0;
    while (level < 16384) level *= 2;
    while (level > 16384) level /= 2;
    return level;
}

template <size_t kSize>
void CopyName(char (&field)[kSize], const std::string& name) {
    name.copy(field, kSize - 1);
}

RawFileIdentity MakeIdentity(const RawDescription& raw) {
    RawFileIdentity identity;
    identity.daylightMatrix = raw.daylightMatrix;
    identity.tungstenMatrix = raw.tungstenMatrix;
    identity.colors = raw.colors;
    identity.hasKnownColors = raw.cameraMatrix.has_value();
    identity.orientation = raw.orientation;
    identity.taken = raw.timestamp;

    RawInfo& info = identity.raw;
    info.columnAspect = static_cast<int16_t>(raw.columnAspect);
    info.rowAspect = static_cast<int16_t>(raw.rowAspect);
    CopyName(info.make, raw.make);
    CopyName(info.model, raw.model);
    CopyName(info.secondModel, raw.secondModel);
    info.thumbnailOffset = static_cast<uint32_t>(raw.thumbnailOffset);
    const bool isLargeKodak = raw.modelId == camera::kProBack645 ||
                              raw.modelId == camera::kProBack || raw.modelId == camera::kDcs760M ||
                              raw.modelId == camera::kDcs760C;
    info.mode = isLargeKodak ? 4 : 1;
    info.whiteLevel = NormalizedWhiteLevel(static_cast<uint32_t>(raw.maximum));
    identity.levelFactor = static_cast<double>(info.whiteLevel) / std::max(raw.maximum, 1);
    const std::array<double, 4>& multipliers = raw.cameraMultipliers;
    info.redRatio = static_cast<float>(SafeRatio(multipliers[0], multipliers[1]));
    info.blueRatio = static_cast<float>(SafeRatio(multipliers[2], multipliers[1]));

    ImageInfo& image = identity.image;
    image.width = raw.width - 2 * raw.Border();
    image.height = raw.height - 2 * raw.Border();
    image.channels = 3;
    image.bitsPerSample = 16;
    image.xResolution = kResolution / static_cast<uint32_t>(raw.columnAspect);
    image.yResolution =
        raw.columnAspect > 1 ? kResolution : kResolution / static_cast<uint32_t>(raw.rowAspect);
    if (raw.shownAspect > 0) {
        const double pixelAspect = image.width / (image.height * raw.shownAspect);
        image.xResolution = static_cast<uint32_t>(std::lround(kResolution * pixelAspect));
    }
    return identity;
}

// Old cameras named their raw files ".tif", so that name counts for them alone.
bool MayBeNamedTiff(const RawDescription& raw) {
    const std::string make = ToLowerAscii(raw.make), model = ToLowerAscii(raw.model);
    if (make == "phase one a/s" || make.starts_with("kodak")) return true;
    return make.starts_with("canon") &&
           (model == "canon eos-1d" || model == "canon eos-1ds" || model.starts_with("eos d2000c"));
}

// Finished pictures keep the names of their cameras. Their samples aren't what such a camera
// stores.
bool IsFinishedPicture(ByteStream& stream, const RawDescription& raw) {
    constexpr uint32_t kFirstPrivateCompression = 32768;
    switch (raw.loader) {
        case RawLoader::kDng:
        case RawLoader::kLosslessDng:
            return false;
        case RawLoader::kPhaseOne:
            return raw.keyOffset == 0;
        case RawLoader::kLosslessJpeg:
            return !ReadJpegHeader(stream, raw.dataOffset, raw.dngVersion);
        default:
            return raw.compression < kFirstPrivateCompression &&
                   (raw.samplesPerPixel > 1 || raw.bits == 16 || !raw.isFromSensor);
    }
}

}  // namespace

std::optional<RawDescription> DescribeRawFile(ByteStream& stream) {
    RawDescription raw;
    ContainerReader reader(stream, raw);
    if (!stream.IsOpen() || !reader.Read()) return std::nullopt;
    reader.ReadMosBlocks();
    ClassifyCamera(raw);
    if (!raw.isDng) {
        if (raw.modelId == 0) return std::nullopt;
        ApplyRenames(stream, raw);
        ClassifyCamera(raw);
    }
    SetDefaults(raw);
    if (raw.isDng ? !FinishDng(raw) : !FinishCamera(stream, raw)) return std::nullopt;
    for (const int32_t side : {raw.rawHeight, raw.rawWidth, raw.height, raw.width}) {
        if (side < 4 || side > kLongestSide) return std::nullopt;
    }
    raw.black = std::clamp(raw.black, 0, 65535);
    raw.maximum = std::clamp(raw.maximum, 1, 65535);
    for (double& multiplier : raw.cameraMultipliers) {
        if (!std::isfinite(multiplier)) multiplier = 0;
    }
    return raw;
}

std::optional<RawDescription> DescribeRawFile(const std::string& path) {
    BlockStream stream(path);
    std::optional<RawDescription> raw = DescribeRawFile(stream);
    return stream.HasFailed() ? std::nullopt : raw;
}

RawFileKind IdentifyRawFile(const std::string& path, RawFileIdentity* identity) {
    BlockStream stream(path);
    const std::optional<RawDescription> raw = DescribeRawFile(stream);
    if (!raw || stream.HasFailed()) return RawFileKind::kOther;
    if (raw->isKnownBySize && !IsNamedLikeCameraRaw(path)) return RawFileKind::kOther;
    const std::string extension = ToLowerAscii(SplitPath(path).extension);
    const bool isTiff = extension == ".tif" || extension == ".tiff";
    if (extension.empty() ? ToLowerAscii(raw->make) != "jenoptik"
                          : isTiff && (!MayBeNamedTiff(*raw) || IsFinishedPicture(stream, *raw))) {
        return RawFileKind::kTiff;
    }
    if (identity) *identity = MakeIdentity(*raw);
    return RawFileKind::kCameraRaw;
}

bool IsNamedLikeCameraRaw(const std::string& path) {
    constexpr std::string_view kExtensions[] = {
        ".crw", ".mrw", ".mef", ".arw", ".orf", ".raf", ".x3f", ".dcr", ".nef",
        ".nrw", ".rw2", ".rwz", ".rwl", ".raw", ".srf", ".sr2", ".cs1", ".cs4",
        ".pef", ".mos", ".hdr", ".cr2", ".dng", ".erf", ".k25", ".kdc", ".dc2"};
    const std::string extension = ToLowerAscii(SplitPath(path).extension);
    return std::ranges::find(kExtensions, extension) != std::end(kExtensions);
}

bool IsCameraRawFile(const std::string& path) {
    return IdentifyRawFile(path) == RawFileKind::kCameraRaw;
}

}  // namespace qm
