#include "engine/lighttable/zoom_image.h"

#include <algorithm>
#include <vector>

#include "engine/base/rects.h"
#include "engine/base/temp_files.h"
#include "engine/color/icm_transform.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"

namespace qm {
namespace {

// Of pixels that are wider than high, or higher. Beyond the limit the file's numbers are wrong.
int StretchOf(uint32_t resolution, uint32_t finest) {
    constexpr uint32_t kLargest = 10;
    if (resolution == 0 || finest / resolution > kLargest) return 1;
    return static_cast<int>(finest / resolution);
}

// Every `step`-th pixel of every `step`-th row.
PackedDib CopyPixels(const Rows<uint8_t>& rows, const RECT& part, int step) {
    PackedDib copy = CreateDib(std::max(GetRectHeight(part) / step, 1),
                               std::max(GetRectWidth(part) / step, 1), 32, true);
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

}  // namespace

std::shared_ptr<const ZoomImage> ZoomImage::Read(const std::string& path,
                                                 const ColorProfile& monitor,
                                                 const std::function<bool(double done)>& goesOn) {
    const std::unique_ptr<ImageReader> reader = OpenImageFile(path);
    if (!reader || !reader->IsOpen()) return nullptr;
    if (reader->IsCameraRaw() && !IsFileInCache(path)) return nullptr;
    reader->SetColors(std::make_shared<ReaderColors>());  // as they are in the file
    reader->AllowDeepSamples();
    ImageFileInfo file;
    if (reader->ReadImageInfo(&file) != kReadDone || file.info.channels == 2) return nullptr;
    reader->SetOutputBits(8);
    reader->SetDisplayGamma(1);
    const ImageInfo& info = file.info;
    const uint32_t finest = std::max(info.xResolution, info.yResolution);
    const int stretchX = StretchOf(info.xResolution, finest);
    const int stretchY = StretchOf(info.yResolution, finest);
    std::optional<SpooledRows> image = SpooledRows::Create(
        info.width * stretchX, info.height * stretchY, 3, 1, SessionTempFolder().value_or(""));
    const auto toMonitor = CreateIcmTransform(
        ColorProfile(std::make_shared<const std::vector<uint8_t>>(reader->GetEmbeddedProfile())),
        monitor, kPerceptual);
    constexpr int64_t kBuffer = 1 << 22;
    if (!image || reader->StartRows(kBuffer) != kReadDone) return nullptr;
    const Rows<uint8_t> rows = image->All<uint8_t>();
    std::vector<uint8_t> samples(static_cast<size_t>(info.width));
    bool isWhole = true;
    for (int32_t y = 0; y < info.height && isWhole; ++y) {
        for (int plane = 0; plane < 3 && isWhole; ++plane) {
            int32_t delivered = 0;
            isWhole = reader->ReadRowChannel(1 + y, 0, plane, samples, delivered) == kReadDone;
            uint8_t* const first = rows.Row(y * stretchY, plane);
            for (int32_t x = 0; x < rows.width; ++x) {
                first[x] = samples[static_cast<size_t>(x / stretchX)];
            }
        }
        const Rows<uint8_t> first = rows.Part(y * stretchY, 1);
        if (toMonitor) ConvertColors(*toMonitor, first);
        for (int copy = 1; copy < stretchY; ++copy) {
            for (int plane = 0; plane < 3; ++plane) {
                std::copy_n(first.Row(0, plane), rows.width, rows.Row(y * stretchY + copy, plane));
            }
        }
        isWhole = isWhole && goesOn(double(y + 1) / info.height);
    }
    reader->EndRows();
    if (!isWhole) return nullptr;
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
    PackedDib reduced = CreateDib(std::max(static_cast<int>(size.cy / scale), 1),
                                  std::max(static_cast<int>(size.cx / scale), 1), 32, true);
    if (picture && reduced) {
        StretchBitmap(picture, GetDibRect(picture), reduced, GetDibRect(reduced), false);
    }
    return reduced;
}

}  // namespace qm
