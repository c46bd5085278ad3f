#include "engine/formats/file_thumbnail.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/color/icm_transform.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/orientation_tag.h"
#include "engine/formats/reader_colors.h"
#include "engine/raw/identify.h"

namespace qm {
namespace {

struct OpenedFile {
    std::unique_ptr<ImageReader> reader;  // null when the file can't be read
    ImageFileInfo info;
};

OpenedFile Open(const std::string& path, int jpegTargetSize, bool reduced) {
    OpenedFile file{OpenImageFile(path, jpegTargetSize, reduced), {}};
    if (!file.reader || !file.reader->IsOpen()) return {};
    file.reader->SetColors(PlainReaderColors());
    file.reader->AllowDeepSamples();
    if (file.reader->ReadImageInfo(&file.info, ReadDepth::kQuick) != kNoImageError) return {};
    return file;
}

bool IsUpright(const ImageInfo& info) { return info.width < info.height; }

// The reduced version that the file may have, unless it lies in another way than the picture.
OpenedFile OpenForThumbnail(const std::string& path, int side) {
    const OpenedFile whole = Open(path, side, false);
    if (!whole.reader) return {};
    OpenedFile file = Open(path, side, true);
    if (!file.reader || IsUpright(file.info.info) != IsUpright(whole.info.info)) {
        file = Open(path, side, false);
    }
    if (file.reader && whole.info.gamma != 0) file.reader->SetImageGamma(whole.info.gamma);
    return file;
}

// Pictures of fax machines, some scanners and some cameras have pixels that are wider than high, or
// higher.
SIZE GetSquareSize(const ImageInfo& info) {
    constexpr double kSmallestRatio = 1.1;  // below that it isn't meant
    constexpr double kLargestRatio = 11;    // beyond that the numbers in the file are wrong
    const auto stretch = [](int32_t side, uint32_t fine, uint32_t coarse) {
        const double ratio = double{1} * fine / coarse;
        const bool isMeant = ratio >= kSmallestRatio && ratio < kLargestRatio;
        return isMeant ? static_cast<int32_t>(std::lround(side * ratio)) : side;
    };
    SIZE size{info.width, info.height};
    const uint32_t x = info.xResolution, y = info.yResolution;
    if (x == 0 || y == 0) return size;
    if (x < y) {
        size.cx = stretch(size.cx, y, x);
    } else {
        size.cy = stretch(size.cy, x, y);
    }
    return size;
}

ColorProfile FindColors(ImageReader& reader) {
    const RawFileIdentity* const camera = reader.GetCameraRawInfo();
    if (camera && camera->keepsCameraColors) return GetStandardProfile(StandardSpace::kSrgb);
    std::vector<uint8_t> profile = reader.CopyEmbeddedProfile();
    return profile.empty()
               ? ColorProfile()
               : ColorProfile(std::make_shared<const std::vector<uint8_t>>(std::move(profile)));
}

}  // namespace

FileThumbnail ReadFileThumbnail(const std::string& path, SIZE largest, bool onlyEmbedded) {
    const OpenedFile file = OpenForThumbnail(path, std::max(largest.cx, largest.cy));
    if (!file.reader) return {};
    FileThumbnail thumbnail;
    thumbnail.isReadable = true;
    thumbnail.isDeep = file.reader->HasDeepSamples();
    if (const auto upright = ReadOrientationTag(*file.reader)) {
        thumbnail.upright = ReduceOrientation(*upright);
    }
    if (thumbnail.upright.swapAxes) std::swap(largest.cx, largest.cy);
    const SIZE size = GetSquareSize(file.info.info);
    RECT fitted{0, 0, size.cx, size.cy};
    FitRectInside(fitted, {0, 0, largest.cx, largest.cy});
    PackedDib picture = CreateDib({std::max(fitted.right, 1), std::max(fitted.bottom, 1)});
    file.reader->SetDisplayGamma(1);
    const PreviewMode mode = onlyEmbedded ? PreviewMode::kEmbeddedOnly : PreviewMode::kBest;
    if (picture && file.reader->DrawPreview(picture, mode)) {
        thumbnail.colors = FindColors(*file.reader);
        thumbnail.picture = std::move(picture);
    }
    return thumbnail;
}

FileThumbnail GetThumbnailForFile(const std::string& path, SIZE largest, bool onlyEmbedded) {
    FileThumbnail thumbnail = ReadFileThumbnail(path, largest, onlyEmbedded);
    const ColorProfile srgb = GetStandardProfile(StandardSpace::kSrgb);
    if (!thumbnail.colors.IsValid() ||
        thumbnail.colors.GetProfileBytes() == srgb.GetProfileBytes()) {
        return thumbnail;
    }
    const auto transform = CreateIcmTransform(thumbnail.colors, srgb, kPerceptual);
    if (transform && ConvertColors(*transform, GetDibRows(thumbnail.picture)))
        thumbnail.colors = srgb;
    return thumbnail;
}

std::optional<ImageFileSize> GetImageFileSize(const std::string& path) {
    const OpenedFile file = Open(path, 0, false);
    if (!file.reader) return std::nullopt;
    const ImageInfo& info = file.info.info;
    const int64_t rowBits = int64_t{info.width} * info.channels * info.bitsPerSample;
    return ImageFileSize{GetSquareSize(info), (rowBits + 7) / 8 * info.height,
                         std::max(info.xResolution, info.yResolution)};
}

}  // namespace qm
