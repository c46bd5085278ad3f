#include "engine/raw/conversion.h"

#include <cmath>
#include <vector>

#include "engine/base/files/atomic_file.h"
#include "engine/base/threads/parallel.h"
#include "engine/image/large_block.h"
#include "engine/image/progress.h"
#include "engine/image/psd_header.h"
#include "engine/raw/camera_models.h"
#include "engine/raw/camera_profiles.h"
#include "engine/raw/identify.h"
#include "engine/raw/loaders/raw_loader.h"
#include "engine/raw/processing/raw_output.h"
#include "engine/raw/processing/raw_picture.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kConvertingMessage = 16041;

bool BlendsHighlights(const RawDescription& raw) {
    return raw.colors < 4 && raw.modelId != camera::kNikonD1 && raw.modelId != camera::kH20 &&
           raw.modelId != camera::kP20 && raw.modelId != camera::kSuperCoolscan;
}

// Whole files are large: a vector would first be filled with zeros, page by page.
struct RawFile {
    static constexpr int64_t kLargest = int64_t{1} << 32;
    explicit RawFile(const std::string& path) {
        const FileHandle file = OpenFile(path, FileAccess::Read);
        const std::optional<FileStatus> status = GetFileStatus(file);
        if (!status || !status->isRegularFile || status->size < 1 || status->size > kLargest)
            return;
        const auto size = static_cast<size_t>(status->size);
        block = LargeBlock(size);
        if (block.Data() && ReadFileBytes(file, block.Data(), size))
            bytes = {static_cast<const uint8_t*>(block.Data()), size};
    }
    LargeBlock block;
    std::span<const uint8_t> bytes;  // none when it can't be read
};

// Reads the samples and balances their colours. A scanner has done that itself.
bool LoadPicture(const std::string& path, RawPicture& picture, bool isQuick) {
    {
        const RawFile file(path);
        if (!LoadRaw(picture.raw, file.bytes, picture.image, picture.progress)) return false;
    }
    if (picture.raw.modelId == camera::kSuperCoolscan) return true;
    if (IsFoveonCamera(picture.raw.modelId) && !ProcessFoveon(picture)) return false;
    if (!ScaleColors(picture)) return false;
    return isQuick || !BlendsHighlights(picture.raw) || BlendGreenHighlights(picture);
}

// Plane by plane, so each band of rows goes to three places.
bool WritePsd(RawPicture& picture, const std::string& path) {
    constexpr int64_t kBand = 256;
    const int64_t border = picture.raw.Border();
    const int64_t width = picture.raw.width - 2 * border, height = picture.raw.height - 2 * border;
    AtomicFile file(path);
    PsdHeader header{static_cast<int32_t>(width), static_cast<int32_t>(height), 3, 16, {}};
    if (picture.scaleCorrection < 1) {
        header.reserved[2] = static_cast<uint8_t>(std::ceil(picture.scaleCorrection * 255));
    }
    header.reserved[3] = picture.keepsCameraColors ? 1 : 0;
    WriteField(std::span(header.reserved), 4, static_cast<uint16_t>(picture.raw.black),
               std::endian::big);
    if (!file.Write(WritePsdHeader(header))) return false;

    const RawOutput output(picture, true);
    std::array<std::vector<uint16_t>, 3> planes;
    picture.progress.BeginStep(height);
    for (int64_t top = 0; top < height; top += kBand) {
        const int64_t rows = std::min(kBand, height - top);
        for (std::vector<uint16_t>& plane : planes) plane.resize(rows * width);
        ParallelRows(rows, [&](int64_t first, int64_t last) {
            for (int64_t r = first; r < last; ++r) {
                output.FinishRow(
                    top + r + border, border, border + width, [&](int64_t column, auto part) {
                        const auto to = static_cast<size_t>(r * width + column - border);
                        for (size_t x = 0; x < part.size(); ++x) {
                            for (size_t k = 0; k < 3; ++k)
                                planes[k][to + x] = SwapBytes(part[x][k]);
                        }
                    });
            }
        });
        for (size_t k = 0; k < 3; ++k) {
            const int64_t offset = (static_cast<int64_t>(k) * height + top) * width * 2;
            const std::span<const uint8_t> bytes{reinterpret_cast<const uint8_t*>(planes[k].data()),
                                                 planes[k].size() * 2};
            if (!file.WriteAt(static_cast<uint64_t>(offset) + kPsdHeaderSize, bytes)) return false;
        }
        if (!picture.progress.Report(top + rows)) return false;
    }
    return file.Commit();
}

bool Convert(const std::string& source, const std::string& destination,
             const RawConversionOptions& options, const RawProgressCallback& callback) {
    std::optional<RawDescription> raw = DescribeRawFile(source);
    if (!raw) return false;
    RawPicture picture{std::move(*raw), {}, {}, options.keepsCameraColors};
    picture.progress = RawProgress(picture.raw, callback, options.showsProgress);
    if (!LoadPicture(source, picture, false) || !Interpolate(picture) || !ConvertToRgb(picture) ||
        !WritePsd(picture, destination)) {
        return false;
    }
    picture.progress.Learn();
    return true;
}

}  // namespace

bool ConvertRawFileToPsd(const std::string& source, const std::string& destination,
                         const RawConversionOptions& options) {
    if (destination.empty() || AreSameFile(source, destination)) return false;
    if (!options.showsProgress) return Convert(source, destination, options, options.progress);
    const ProgressScope scope(kConvertingMessage);
    return Convert(source, destination, options,
                   [](int done, int total) { return !StepProgress(done, total); });
}

bool DecodeRawToRgb8(const std::string& path, const Rows<uint8_t>& out) {
    if (out.width < 1 || out.count < 1 || out.planes < 3) return false;
    std::optional<RawDescription> raw = DescribeRawFile(path);
    if (!raw) return false;
    RawPicture picture{std::move(*raw)};
    if (!LoadPicture(path, picture, true)) return false;
    if (picture.raw.filters != 0 && !InterpolateBilinear(picture)) return false;
    if (!FitToSize(picture, out.width, out.count) || !ConvertToRgb(picture)) return false;

    std::vector<uint8_t> tones(65536);
    for (size_t i = 0; i < tones.size(); ++i) {
        tones[i] = static_cast<uint8_t>(
            static_cast<int>(std::sqrt(static_cast<double>(i) / 65535) * 65535) >> 8);
    }
    const RawOutput output(picture, false);
    const int32_t border = picture.raw.Border();
    const int32_t width = picture.raw.width - 2 * border, height = picture.raw.height - 2 * border;
    const int32_t left = (out.width - width) / 2, top = (out.count - height) / 2;
    const int32_t first = std::max(left, 0), last = std::min(left + width, out.width);
    for (int32_t y = std::max(top, 0); y < std::min(top + height, out.count); ++y) {
        output.FinishRow(y - top + border, first - left + border, last - left + border,
                         [&](int64_t column, auto part) {
                             auto x = static_cast<int32_t>(column) + left - border;
                             for (const RawOutput::Pixel& pixel : part) {
                                 for (int k = 0; k < 3; ++k) out.At(x, y, k) = tones[pixel[k]];
                                 ++x;
                             }
                         });
    }
    return true;
}

std::optional<int64_t> GetRawConversionSize(const std::string& path) {
    RawFileIdentity identity;
    if (IdentifyRawFile(path, &identity) != RawFileKind::kCameraRaw) return std::nullopt;
    return GetImageConversionSize(identity.image);
}

bool IsConvertedWithCameraProfile(const std::string& path) {
    RawFileIdentity identity;
    return IdentifyRawFile(path, &identity) == RawFileKind::kCameraRaw &&
           HasCameraProfile(identity);
}

}  // namespace qm
