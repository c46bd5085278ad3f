#include "engine/lighttable/zoom_image.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/base/files/temp_files.h"
#include "engine/base/geometry/rects.h"
#include "engine/color/icm_transform.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/raw/conversion.h"
#include "engine/raw/conversion_claim.h"
#include "engine/raw/preview_development.h"

namespace qm {
namespace {

constexpr double kConversionShare = 0.8;  // of the time that a camera raw file takes

// Of pixels that are wider than high, or higher. Beyond the limit the file's numbers are wrong.
int StretchOf(uint32_t resolution, uint32_t finest) {
    constexpr uint32_t kLargest = 10;
    if (resolution == 0 || finest / resolution > kLargest) return 1;
    return static_cast<int>(finest / resolution);
}

// Every `step`-th pixel of every `step`-th row.
PackedDib CopyPixels(const Rows<uint8_t>& rows, const RECT& part, int step) {
    PackedDib copy = CreateDib(
        {std::max(GetRectWidth(part) / step, 1), std::max(GetRectHeight(part) / step, 1)});
    if (!copy) return {};
    const Rows<uint8_t> out = GetDibRows(copy);
    for (int32_t y = 0; y < out.count; ++y) {
        for (int plane = 0; plane < 3; ++plane) {
            const uint8_t* from = rows.Row(part.top + y * step, plane) + part.left;
            uint8_t* to = out.Row(y, plane);
            for (int32_t x = 0; x < out.width; ++x, to += out.pixelStep) *to = from[x * step];
        }
    }
    return copy;
}

// Camera raw files are read from their copy in the cache. It is made now where it is missing, which
// takes some seconds.
bool MakeRawCopy(const std::string& path, const std::function<bool(double done)>& goesOn) {
    ConversionClaim claim(path);
    if (!claim.IsMine() && !claim.Wait([&] { return !goesOn(0); })) return false;
    const CacheAnswer place = CacheSourceFile(path, CacheRequest::MakeRoomByDeleting);
    if (place.result == CacheResult::Found) return true;
    return place.result == CacheResult::RoomMade &&
           ConvertRawFileToPsd(path, place.path,
                               {.keepsCameraColors = IsConvertedWithCameraProfile(path),
                                .progress = [&](int done, int total) {
                                    return goesOn(kConversionShare * done / std::max(total, 1));
                                }});
}

// All of the file, with square pixels.
template <class Sample>
bool ReadRows(ImageReader& reader, const Rows<Sample>& rows, const ImageInfo& info, SIZE stretch,
              const std::function<bool(double done)>& goesOn) {
    constexpr int64_t kBuffer = 1 << 22;
    reader.SetOutputBits(8 * sizeof(Sample));
    if (reader.StartRows(kBuffer) != kNoImageError) return false;
    std::vector<Sample> samples(info.width);
    const std::span bytes(reinterpret_cast<uint8_t*>(samples.data()),
                          samples.size() * sizeof(Sample));
    bool isWhole = true;
    for (int32_t y = 0; y < info.height && isWhole; ++y) {
        for (int plane = 0; plane < 3 && isWhole; ++plane) {
            int32_t delivered = 0;
            isWhole = reader.ReadRowChannel(1 + y, 0, plane, bytes, delivered) == kNoImageError;
            Sample* const first = rows.Row(y * stretch.cy, plane);
            for (int32_t x = 0; x < rows.width; ++x) {
                first[x] = samples[x / stretch.cx];
            }
            for (int32_t copy = 1; copy < stretch.cy; ++copy) {
                std::copy_n(first, rows.width, rows.Row(y * stretch.cy + copy, plane));
            }
        }
        isWhole = isWhole && goesOn(double(y + 1) / info.height);
    }
    reader.EndRows();
    return isWhole;
}

}  // namespace

std::shared_ptr<const ZoomImage> ZoomImage::Read(const std::string& path,
                                                 const ColorProfile& monitor,
                                                 const std::function<bool(double done)>& goesOn) {
    const std::unique_ptr<ImageReader> reader = OpenImageFile(path);
    if (!reader || !reader->IsOpen()) return nullptr;
    const double start = reader->IsCameraRaw() ? kConversionShare : 0;
    if (reader->IsCameraRaw() && !MakeRawCopy(path, goesOn)) return nullptr;
    reader->SetColors(PlainReaderColors());
    reader->AllowDeepSamples();
    ImageFileInfo file;
    if (reader->ReadImageInfo(&file) != kNoImageError || file.info.channels == 2) return nullptr;
    reader->SetDisplayGamma(1);
    const ImageInfo& info = file.info;
    const uint32_t finest = std::max(info.xResolution, info.yResolution);
    const SIZE stretch{StretchOf(info.xResolution, finest), StretchOf(info.yResolution, finest)};
    const auto makeRows = [&](int bytesPerSample) {
        return SpooledRows::Create(info.width * stretch.cx, info.height * stretch.cy, 3,
                                   bytesPerSample, EnsureTempFolder().value_or(""));
    };
    std::optional<SpooledRows> image = makeRows(1);
    if (!image) return nullptr;
    ColorProfile profile(
        std::make_shared<const std::vector<uint8_t>>(reader->CopyEmbeddedProfile()));
    if (!profile.Open()) profile = GetStandardProfile(StandardSpace::kSrgb);
    const auto progress = [&](double done) { return goesOn(start + (1 - start) * done); };
    const RawFileIdentity* const camera = reader->GetCameraRawInfo();
    if (camera && camera->keepsCameraColors) {
        const std::optional<SpooledRows> samples = makeRows(2);
        if (!samples || !ReadRows(*reader, samples->All<uint16_t>(), info, stretch, progress)) {
            return nullptr;
        }
        DevelopRawForPreview(*camera, samples->All<uint16_t>(), image->All<uint8_t>());
    } else if (!ReadRows(*reader, image->All<uint8_t>(), info, stretch, progress)) {
        return nullptr;
    }
    if (const auto toMonitor = CreateIcmTransform(profile, monitor, kPerceptual)) {
        ConvertColors(*toMonitor, image->All<uint8_t>());
    }
    return std::shared_ptr<const ZoomImage>(new ZoomImage(std::move(*image)));
}

PackedDib ZoomImage::CopyPart(const RECT& part) const {
    return CopyPixels(m_rows.All<uint8_t>(), part, 1);
}

PackedDib ZoomImage::CopyReduced(SIZE largest) const {
    const SIZE size = Size();
    const double scale = std::max({1.0, double(size.cx) / std::max(largest.cx, 1),
                                   double(size.cy) / std::max(largest.cy, 1)});
    // Twice as many pixels as needed are enough to average.
    const int step = std::max(static_cast<int>(scale / 2), 1);
    const PackedDib picture = CopyPixels(m_rows.All<uint8_t>(), {0, 0, size.cx, size.cy}, step);
    PackedDib reduced = CreateDib({std::max(static_cast<int>(size.cx / scale), 1),
                                   std::max(static_cast<int>(size.cy / scale), 1)});
    if (picture && reduced) {
        StretchDibIntoDib(picture, GetDibRect(picture), reduced, GetDibRect(reduced));
    }
    return reduced;
}

}  // namespace qm
