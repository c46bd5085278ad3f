#include "engine/raw/camera_rules.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/raw/camera_matrix.h"
#include "engine/raw/camera_models.h"
#include "engine/raw/camera_tables.h"

namespace qm {
namespace {

constexpr uint32_t kNikonCompression = 34713;
constexpr int32_t kKodakMosaic = 32803;

std::vector<uint8_t> ReadAt(ByteStream& stream, int64_t offset, size_t count) {
    std::vector<uint8_t> bytes(count);
    stream.Seek(offset, SeekFrom::Start);
    stream.Read(bytes.data(), static_cast<int64_t>(count));
    return bytes;
}

// The D100 could store its samples packed and call them compressed.
bool IsNikonCompressed(ByteStream& stream, const RawDescription& raw) {
    if (raw.compression != kNikonCompression) return false;
    if (raw.modelId != camera::kNikonD100) return true;
    const std::vector<uint8_t> start = ReadAt(stream, raw.dataOffset, 256);
    for (size_t i = 15; i < start.size(); i += 16) {
        if (start[i] != 0) return true;
    }
    return false;
}

bool HasAlternatingTail(ByteStream& stream) {
    constexpr size_t kTail = 952;
    const std::vector<uint8_t> tail =
        ReadAt(stream, stream.GetSize() - static_cast<int64_t>(kTail), kTail);
    std::array<int, 2> sums{};
    for (size_t i = 0; i < kTail; ++i) sums[i / 4 % 2] += tail[i];
    return sums[0] < 4 * sums[1];
}

// The image in the raster, as the file states it.
void UseImageArea(RawDescription& raw) {
    if (!raw.imageArea || raw.imageArea->IsEmpty()) return;
    const PixelArea& area = *raw.imageArea;
    if (area.left < 0 || area.top < 0 || area.right > raw.rawWidth || area.bottom > raw.rawHeight) {
        return;
    }
    raw.leftMargin = area.left;
    raw.topMargin = area.top;
    raw.width = area.right - area.left;
    raw.height = area.bottom - area.top;
}

void ApplyCanonRules(RawDescription& raw) {
    const int32_t height = raw.height;
    if (!raw.isCiff) {
        raw.filters = raw.canonFilters != 0 ? raw.canonFilters : kRggb;
        raw.loader = RawLoader::kLosslessJpeg;
        raw.maximum = (1 << std::clamp(raw.bits, 8, 16)) - 1;
    } else {
        if (raw.rawWidth != 0) raw.loader = RawLoader::kCanonCrw;
        raw.maximum = 4095;
    }
    UseImageArea(raw);
    if (raw.bits == 15) {  // smaller pictures, with all colours
        if (raw.width == 3344) raw.width = 3272;
        if (raw.width == 3872) raw.width = 3866;
        raw.filters = 0;
        raw.loader = RawLoader::kCanonSraw;
    }
    // The oldest ones count cells of four pixels.
    constexpr uint32_t kHigherMarginId = 0x80000261;
    if (raw.rawWidth == 1208) {
        raw.topMargin = raw.uniqueCameraId == kHigherMarginId ? 51 : 26;
        raw.leftMargin = 62;
    } else if (raw.rawWidth == 1340) {
        raw.topMargin = 51;
        raw.leftMargin = 158;
    } else {
        return;
    }
    raw.rawWidth = 4 * raw.width;
    raw.height = height - raw.topMargin;
    raw.width = 4 * raw.width - raw.leftMargin;
}

bool ApplyKodakRules(RawDescription& raw) {
    raw.filters = kGrbg;
    switch (raw.compression) {
        case 0:
        case 1:
            raw.loader = RawLoader::kDc20;
            return true;
        case 7:
            raw.loader = RawLoader::kLosslessJpeg;
            return true;
        case 32867:
            return true;
        case 65000:
            if (raw.photometric == kKodakMosaic) {
                raw.loader = RawLoader::kKodak65000;
            } else {
                raw.loader = RawLoader::kKodakYcbcr;
                raw.height += raw.height % 2;
                raw.width += raw.width % 2;
                raw.filters = 0;
            }
            return true;
    }
    return false;
}

// Rasters of Panasonic's and Tovek's cameras, by their width. Some begin as another one does and go
// on like its neighbour.
void ApplyRasterWidth(RawDescription& raw) {
    const int32_t height = raw.height, width = raw.width;
    const bool isPanasonic = raw.makerId == maker::kPanasonic;
    switch (width) {
        case 2568:
            break;
        case 3130:
        case 3170:
            if (width == 3130) raw.leftMargin = -14;
            raw.leftMargin += 18;
            raw.width = 3096;
            if (height > 2326) {
                raw.height = 2326;
                raw.topMargin = 13;
                raw.filters = kGbrg;
            }
            break;
        case 3177:
            raw.width = width - 10;
            raw.filters = kGbrg;
            break;
        case 3213:
            raw.width = width - 37;
            raw.filters = kGbrg;
            break;
        case 3304:
            raw.width = width - 17;
            break;
        case 3330:
        case 3370:
            if (width == 3330) {
                raw.width = width + 43;
                raw.leftMargin = -6;
                raw.maximum = 0xF7F0;
            }
            raw.width -= 82;
            raw.leftMargin += 15;
            if (height > 2480) {
                raw.topMargin = 10;
                raw.height = 2470;
            }
            raw.filters = kGbrg;
            break;
        case 3690:
        case 3770:
            if (width == 3690) {
                raw.height = height + 36;
                raw.leftMargin = -14;
                raw.filters = kGbrg;
                raw.maximum = 0xF7F0;
            }
            raw.width = 3672;
            raw.height -= 39;
            if (raw.height == 2760) raw.topMargin = 15;
            raw.leftMargin += 17;
            break;
        case 3710:
            raw.width = 3682;
            raw.filters = kGbrg;
            break;
        case 3724:
        case 3836:
            if (width == 3724) raw.width = width - 14;
            raw.width -= 42;
            raw.filters = kBggr;
            if (isPanasonic) return;
            break;
        case 3880:
            raw.width = width - 22;
            raw.leftMargin = 6;
            break;
        case 4060:
            raw.width = 3982;
            raw.filters = kBggr;
            if (height == 2250) {
                if (isPanasonic) return;
                break;
            }
            raw.width = 4018;
            if (raw.modelId == camera::kDmcFz30 || raw.modelId == camera::kDmcFz38) {
                raw.height = height - 2;
                break;
            }
            raw.filters = kGbrg;
            if (raw.modelId == camera::kDmcGh1) return;
            break;
        case 4290:
        case 4330:
            if (width == 4290) {
                raw.height = height + 38;
                raw.leftMargin = -14;
                raw.filters = kGbrg;
            }
            raw.width = 4248;
            raw.height -= 39;
            if (raw.height == 2400) raw.topMargin = 15;
            raw.leftMargin += 17;
            break;
        case 4508:
            raw.height = height - 6;
            raw.width = 4429;
            raw.filters = kBggr;
            break;
        default:
            return;
    }
    LookupColorMatrix(raw);
}

void ApplyPanasonicRules(ByteStream& stream, RawDescription& raw) {
    const int32_t ownMaximum = raw.maximum;
    const uint32_t ownFilters = raw.filters;
    const bool statesLevels = raw.imageArea.has_value();
    raw.maximum = 0xFFF0;
    const int64_t rowBytes = int64_t{8} * raw.width / 7;
    if (rowBytes > 0 && (stream.GetSize() - raw.dataOffset) / rowBytes == raw.height) {
        raw.loader = RawLoader::kPanasonic;
    }
    if (raw.loader == RawLoader::kNone) raw.loader = RawLoader::kWords;
    ApplyRasterWidth(raw);
    if (!statesLevels) return;
    // Newer files say themselves where the image lies, and what the samples mean.
    UseImageArea(raw);
    raw.maximum = ownMaximum;
    raw.filters = ownFilters;
    raw.black = (raw.blackLevels[0] + raw.blackLevels[1] + raw.blackLevels[2] + 1) / 3;
}

void ApplyFujifilmRules(RawDescription& raw) {
    if (raw.modelId == camera::kFinePixS2Pro) {
        std::swap(raw.rawHeight, raw.rawWidth);
        raw.loader = RawLoader::kFujiColumns;
        return;
    }
    const int32_t height = raw.height;
    raw.topMargin = (raw.rawHeight - height) / 2;
    raw.leftMargin = (raw.rawWidth - raw.width) / 2;
    raw.maximum = 0x3E00;
    if (!HasFujiLattice(raw)) {
        raw.loader = RawLoader::kWords;
        return;
    }
    raw.fujiWidth = raw.fujiLayout ? raw.width : raw.width / 2;
    if (raw.fujiLayout) raw.width *= 2;
    raw.rawHeight = height;
    if (!raw.fujiLayout) raw.height = 2 * height;
    raw.loader = RawLoader::kFuji;
    if (raw.fujiWidth % 2 == 0) raw.filters = kGbrg;
}

// These are Photoshop files, mostly with one sample for each pixel. Finished pictures can have the
// same size, but then with 8 bits.
bool ApplySinarRules(ByteStream& stream, RawDescription& raw) {
    constexpr uint32_t kPhotoshop = 0x38425053;  // "8BPS"
    constexpr int kGrey = 1;
    stream.Rewind();
    if (stream.ReadLong(std::endian::big) != kPhotoshop) return false;
    stream.Seek(14, SeekFrom::Start);
    raw.height = raw.rawHeight = static_cast<int32_t>(std::min(stream.ReadLong(), 65536u));
    raw.width = raw.rawWidth = static_cast<int32_t>(std::min(stream.ReadLong(), 65536u));
    if (stream.ReadWord() != 16) return false;
    raw.filters = stream.ReadWord() == kGrey ? kGrbg : 0;
    raw.dataOffset = 68;
    raw.loader = RawLoader::kWords;
    return true;
}

void PlaceData(ByteStream& stream, RawDescription& raw, int64_t dataOffset, int64_t whiteBalance) {
    raw.dataOffset = dataOffset;
    stream.Seek(whiteBalance, SeekFrom::Start);
    for (const size_t color : {0, 2, 1, 3}) {
        raw.cameraMultipliers[color] = stream.ReadWord(std::endian::big);
    }
}

}  // namespace

bool HasFujiLattice(const RawDescription& raw) {
    return raw.makerId == maker::kFujifilm && raw.filters != 0 &&
           raw.modelId != camera::kFinePixS205Exr && raw.modelId != camera::kFinePixS5100 &&
           raw.modelId != camera::kFinePixS5500;
}

void ApplyRenames(ByteStream& stream, RawDescription& raw) {
    if (raw.modelId != camera::kE3700 && raw.modelId != camera::kE4300) return;
    if (raw.timestamp != 0 || !HasAlternatingTail(stream)) return;
    raw.make = raw.modelId == camera::kE3700 ? "PENTAX Corporation " : "Minolta";
    raw.model = raw.modelId == camera::kE3700 ? "Optio 33WR" : "DiMAGE Z2";
}

bool ApplyMakerRules(ByteStream& stream, RawDescription& raw) {
    switch (raw.makerId) {
        case maker::kCanon:
            ApplyCanonRules(raw);
            break;
        case maker::kNikon:
            raw.loader = raw.bits >= 14 && raw.compression <= 1 ? RawLoader::kWords
                         : IsNikonCompressed(stream, raw)       ? RawLoader::kNikonCompressed
                                                                : RawLoader::kNikonPacked;
            break;
        case maker::kKodak:
            return ApplyKodakRules(raw);
        case maker::kOlympus:
            raw.filters = raw.exifFilters;
            raw.height += raw.height % 2;
            break;
        case maker::kMinolta:
            if (raw.preMultipliers[0] == 1.0 && raw.preMultipliers[2] == 1.0) {
                raw.preMultipliers[0] = 1.42;
                raw.preMultipliers[2] = 1.25;
            }
            raw.thumbnailOffset = 0;
            break;
        case maker::kTovek:
        case maker::kPanasonic:
            ApplyPanasonicRules(stream, raw);
            break;
        case maker::kFujifilm:
            ApplyFujifilmRules(raw);
            break;
        case maker::kSinar:
            return ApplySinarRules(stream, raw);
    }
    return true;
}

void ApplyCameraParameters(RawDescription& raw) {
    const CameraParameterRow* const row = FindCameraParameters(raw.modelId);
    if (!row) return;
    const auto set = [](auto& value, auto stated) {
        if (stated != decltype(stated){}) value = stated;
    };
    set(raw.colors, row->colors);
    set(raw.filters, row->filters);
    set(raw.height, row->height);
    set(raw.width, row->width);
    set(raw.rawHeight, row->rawHeight);
    set(raw.rawWidth, row->rawWidth);
    set(raw.topMargin, row->topMargin);
    set(raw.leftMargin, row->leftMargin);
    set(raw.black, row->black);
    set(raw.maximum, row->maximum);
    set(raw.shownAspect, row->shownAspect);
    for (size_t c = 0; c < 4; ++c) set(raw.preMultipliers[c], row->preMultipliers[c]);
    set(raw.loader, row->loader);
    // A sensor with four colours has its own pattern, which none of the usual ones can stand for.
    if (row->colors == 4 && row->filters == 0) raw.isRefused = true;
}

bool ApplyModelRules(ByteStream& stream, RawDescription& raw) {
    switch (raw.modelId) {
        case camera::kEos1D:
            raw.dataOffset = 288912;
            break;
        case camera::kEos1Ds:
            raw.dataOffset = 289168;
            break;
        case camera::kEos50D:
            raw.maximum = 15763;
            break;
        case camera::kEosD2000C:
            raw.black = raw.Curve(200);
            break;
        case camera::kNikonD1:
            raw.cameraMultipliers[0] *= 256.0 / 527;
            raw.cameraMultipliers[2] *= 256.0 / 317;
            break;
        case camera::kNikonD40X:
        case camera::kNikonD60:
        case camera::kNikonD80:
        case camera::kNikonD3000:
            raw.height -= 3;
            raw.width -= 4;
            break;
        case camera::kNikonD100:
            if (raw.compression == kNikonCompression && raw.loader == RawLoader::kNikonPacked) {
                raw.width += 3;
                raw.rawWidth = raw.width + 3;
            }
            break;
        case camera::kNikonD300:
            raw.maximum = raw.bits == 12 ? 4095 : 16383;
            if (raw.bits == 12) {
                raw.loader = raw.compression == kNikonCompression ? RawLoader::kNikonCompressed
                                                                  : RawLoader::kPacked12Words;
            }
            break;
        case camera::kNikonD1X:
            raw.rowAspect = 2;
            break;
        case camera::kE5700:
            raw.loadFlags |= raw.dataOffset == 0 ? 6 : 2;
            break;
        case camera::kSuperCoolscan:
            raw.filters = 0;
            break;
        case camera::kCoolpixP6000:
            raw.loadFlags = 1;
            break;
        case camera::kRD1:
        case camera::kRD1s:
            raw.compression = kNikonCompression;
            break;
        case camera::kK20D:
        case camera::kK200D:
            raw.black = 0;
            break;
        case camera::kE30:
        case camera::kE620:
        case camera::kEPL1:
            if (raw.width == 4100) raw.width = 4096;
            [[fallthrough]];
        case camera::kE3:
        case camera::kE410:
        case camera::kE420:
        case camera::kE450:
        case camera::kE510:
        case camera::kE520:
        case camera::kEP1:
        case camera::kEP2:
            raw.black >>= 4;
            raw.bits = 12;
            break;
        case camera::kE300:
        case camera::kE500:
            raw.width -= 20;
            if (stream.GetSize() > 15728640) {
                raw.maximum = 64560;
                raw.loader = RawLoader::kWords;
                raw.black = 0;
            }
            break;
        case camera::kDscF828:
            raw.dataOffset = 862144;
            break;
        case camera::kDscV3:
            raw.dataOffset = 787392;
            break;
        case camera::kDslrA100:
            raw.height -= 1;
            break;
        case camera::kDslrA350:
            raw.height -= 4;
            break;
        case camera::kDslrA700:
        case camera::kDslrA850:
        case camera::kDslrA900:
            // One byte a pixel: their smaller files have the blocks of the later cameras.
            if (raw.compression == 32767 &&
                raw.dataLength == int64_t{raw.rawWidth} * raw.rawHeight) {
                raw.loader = RawLoader::kSonyArw2;
            }
            break;
        case camera::kNc2000F:
            // Brighter samples all mean white.
            for (uint16_t i = 0; raw.curve.size() < 176; ++i) raw.curve.push_back(i);
            raw.curve.resize(176);
            raw.width -= 4;
            break;
        case camera::kEosDcs3B:
        case camera::kEosDcs1:
        case camera::kDcs420:
        case camera::kDcs460:
            raw.width -= 4;
            break;
        case camera::kDcs460A:
            raw.width -= 4;
            raw.filters = 0;
            break;
        case camera::kDcs660M:
        case camera::kDcs760M:
            raw.filters = 0;
            break;
        case camera::kDc20:
            if (stream.GetSize() >= 100000) {
                raw.columnAspect = 2;
            } else {
                raw.width = 249;
                raw.rawWidth = 256;
            }
            raw.dataOffset += raw.rawWidth + 1;
            SetDc20Matrix(raw, 1.0f);
            break;
        case camera::kDigitalCamera40:
            raw.dataOffset = 1152;
            break;
        case camera::kDc120:
            return raw.compression != 7;
        case camera::kP712:
            raw.dataOffset = 77072;
            raw.loader = RawLoader::kPacked12;
            raw.filters = kBggr;
            break;
        case camera::kZ980:
            raw.dataOffset = 86016;
            break;
        case camera::kDimageG400:
            PlaceData(stream, raw, 5056, 2078);
            break;
        case camera::kDimageG500:
            PlaceData(stream, raw, 4016, 1936);
            break;
        case camera::kDimageG600:
            PlaceData(stream, raw, 4032, 2030);
            break;
        case camera::kKd400Z:
            PlaceData(stream, raw, 4034, 2032);
            break;
        case camera::kKd510Z:
            PlaceData(stream, raw, 4032, 2032);
            break;
        case camera::kDmcLc1:
            raw.dataOffset = 1024;
            break;
        case camera::kFinePixS5100:
        case camera::kFinePixS5500:
            raw.dataOffset += 10 * raw.width;
            break;
        case camera::kEyelike:
            stream.Seek(556, SeekFrom::Start);
            if (stream.ReadLong() != 1) raw.filters = 0;
            break;
        case camera::kSinar54Cs1:
            std::swap(raw.height, raw.width);
            raw.rawHeight = raw.height;
            raw.rawWidth = raw.width;
            break;
        case camera::kSd9:
        case camera::kSd10:
        case camera::kSd14:
            SetFoveonMatrix(raw);
            raw.filters = 0;
            if (2 * raw.height < raw.width) raw.rowAspect = 2;
            if (raw.width < raw.height) raw.columnAspect = 2;
            break;
    }
    return true;
}

}  // namespace qm
