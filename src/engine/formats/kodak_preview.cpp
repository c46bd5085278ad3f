#include "engine/formats/kodak_preview.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/formats/tiff_file.h"
#include "engine/raw/camera_matrix.h"
#include "engine/raw/loaders/raw_loader.h"
#include "engine/raw/preview_development.h"
#include "engine/raw/white_balance.h"

namespace qm {
namespace {

constexpr int64_t kLargestFile = 256 << 20;
constexpr size_t kCurveSize = 4096;

std::optional<RawDescription> FindPicture(const TiffFile& file) {
    constexpr int kMostDirectories = 8;
    int64_t position = file.FirstIfd();
    for (int i = 0; i < kMostDirectories && position != 0; ++i) {
        const std::optional<Ifd> ifd = file.ReadIfd(position);
        if (!ifd) break;
        position = ifd->next;
        if (file.ReadNumber(*ifd, kTagCompression) != kTiffKodak ||
            file.ReadNumber(*ifd, kTagPhotometric) != kTiffYCbCr) {
            continue;
        }
        const auto side = [&](uint16_t tag) {
            return static_cast<int32_t>(std::min(file.ReadNumber(*ifd, tag).value_or(0), 65535u));
        };
        RawDescription picture;
        picture.loader = RawLoader::kKodakYcbcr;
        picture.width = picture.rawWidth = side(kTagImageWidth) / 2 * 2;
        picture.height = picture.rawHeight = side(kTagImageLength) / 2 * 2;
        picture.dataOffset = file.ReadNumber(*ifd, kTagStripOffsets).value_or(0);
        return picture;
    }
    return std::nullopt;
}

// To the whole range of 16 bits.
std::vector<uint16_t> ReadKodakCurve(const TiffFile& file) {
    constexpr int64_t kMakerDirectory = 12;
    constexpr uint16_t kCurveTag = 2317;
    std::vector<uint32_t> stored;
    if (const std::optional<Ifd> ifd = file.ReadIfd(kMakerDirectory)) {
        const IfdEntry* const entry = ifd->Find(kCurveTag);
        if (entry && entry->count <= kCurveSize) stored = file.ReadNumbers(*entry);
    }
    std::vector<uint16_t> curve(kCurveSize);
    const double top = stored.empty() || stored.back() == 0 ? kCurveSize - 1 : stored.back();
    for (size_t i = 0; i < curve.size(); ++i) {
        const double level =
            stored.empty() ? static_cast<double>(i) : stored[std::min(i, stored.size() - 1)];
        curve[i] = static_cast<uint16_t>(std::clamp(level * 65535 / top + 0.5, 0.0, 65535.0));
    }
    return curve;
}

struct Samples {
    int32_t width = 0, height = 0;
    std::vector<uint16_t> values;
    Rows<uint16_t> AsRows() { return PlanarRows(values.data(), width, height, 3); }
};

// The loader adds both colours to the brightness; here they are weighed as television does.
Samples ToColors(const RawImageBuffer& image, const std::vector<uint16_t>& curve) {
    Samples samples{image.Width(), image.Height(), {}};
    samples.values.resize(size_t{3} * samples.width * samples.height);
    const Rows<uint16_t> out = samples.AsRows();
    for (int32_t y = 0; y < samples.height; ++y) {
        for (int32_t x = 0; x < samples.width; ++x) {
            const uint16_t* const pixel = image.Pixel(y, x);
            const double light = pixel[1], red = pixel[0] - light, blue = pixel[2] - light;
            const std::array<double, 3> colors{
                light + 0.701 * red, light - 0.17207 * blue - 0.35707 * red, light + 0.886 * blue};
            for (int c = 0; c < 3; ++c) {
                const double level = std::clamp(colors[c], 0.0, 4095.0);
                out.At(x, y, c) = level < 1 ? 0 : curve[static_cast<size_t>(level)];
            }
        }
    }
    return samples;
}

void Balance(const RawFileIdentity& camera, const Rows<uint16_t>& rows) {
    RawDevelopEngine engine;
    if (!engine.SelectCameraProfile(camera)) return;
    BalanceByMeasuring(engine, [&](const AverageOptions& options) {
        return std::optional(MeasureChannelAverages(rows, options));
    });
    const Matrix3x3 toSrgb = InvertMatrix3x3(GetRgbToXyzMatrix()).value();
    ApplyCameraMatrix16(engine.MakeCameraColor(toSrgb), rows, rows);
}

// With the gamma of displays, and as bright as it can be.
void ToBytes(const Rows<const uint16_t>& in, const Rows<uint8_t>& out) {
    uint16_t brightest = 0;
    for (int c = 0; c < 3; ++c) {
        for (int32_t y = 0; y < in.count; ++y) {
            const uint16_t* const row = in.Row(y, c);
            brightest = std::max(brightest, *std::max_element(row, row + in.width));
        }
    }
    if (brightest == 0) brightest = 65535;
    std::vector<uint8_t> bytes(65536, 255);
    for (size_t level = 0; level <= brightest; ++level) {
        bytes[level] = static_cast<uint8_t>(
            std::lround(255 * std::pow(static_cast<double>(level) / brightest, 1 / 2.2)));
    }
    for (int32_t y = 0; y < in.count; ++y) {
        for (int32_t x = 0; x < in.width; ++x) {
            for (int c = 0; c < 3; ++c) out.At(x, y, c) = bytes[in.At(x, y, c)];
        }
    }
}

}  // namespace

bool DrawKodakPreview(const std::shared_ptr<const ByteSource>& file, const RawFileIdentity& camera,
                      PackedDib& target) {
    const std::optional<TiffFile> tiff = TiffFile::Open(file);
    std::optional<RawDescription> picture = tiff ? FindPicture(*tiff) : std::nullopt;
    if (!picture || file->Size() > kLargestFile) return false;
    RawImageBuffer image;
    RawProgress progress;
    if (!LoadRaw(*picture, file->ReadBlock(0, file->Size()), image, progress)) return false;
    Samples samples = ToColors(image, ReadKodakCurve(*tiff));
    Balance(camera, samples.AsRows());
    const PackedDib dib = CreateDib({samples.width, samples.height}, 24);
    if (!dib) return false;
    const Rows<uint8_t> pixels = GetDibRows(dib);
    ToBytes(samples.AsRows(), pixels);
    const bool isFinished = camera.raw.mode == 1 && IsCamera(camera.raw, "KODAK", "DCS Pro 14n");
    if (!isFinished && HasCameraProfile(camera)) DevelopEmbeddedPreview(camera.raw, pixels);
    StretchDibIntoDib(dib, GetDibRect(dib), target, GetDibRect(target));
    return true;
}

}  // namespace qm
