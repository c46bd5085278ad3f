/*
 * Puts a TIFF header in front of pixels that are already in memory, and works out the size of EPS
 * previews. WriteSimpleTiffFile describes the pixels, packs them without gaps and writes header
 * and samples through an atomic file.
 */
#include "engine/formats/simple_tiff.h"

#include <algorithm>
#include <cmath>

#include "engine/base/files/atomic_file.h"
#include "engine/image/oriented_rows.h"

namespace qm {

std::vector<uint8_t> BuildSimpleTiffHeader(const WrittenPixels& pixels,
                                           std::span<const uint8_t> profile,
                                           const TiffDirectory* source) {
    TiffDirectory tags;
    if (source) {
        // Works on a copy, so the caller's directory stays as it is. The pixel tags are set
        // afterwards and so win over those of the source.
        tags = *source;
        RenewSourceTags(tags);
    }
    SetTiffPixelTags(tags, pixels);
    SetProfileTag(tags, profile);
    tags.SelectAllTags();
    std::vector<uint8_t> header;
    tags.WriteTiff(header);
    return header;
}

bool WriteSimpleTiffFile(const std::string& path, const Rows<const uint8_t>& rows, int xResolution,
                         int yResolution, std::span<const uint8_t> profile,
                         const TiffDirectory* source) {
    const WrittenPixels pixels{.width = rows.width,
                               .height = rows.count,
                               .kind = rows.planes == 1   ? PixelKind::Grey
                                       : rows.planes == 3 ? PixelKind::Rgb
                                                          : PixelKind::Cmyk,
                               .xResolution = xResolution,
                               .yResolution = yResolution};
    std::vector<uint8_t> packed(pixels.Bytes());
    CopyRows(rows, InterleavedRows(packed.data(), rows.width, rows.count, rows.planes));
    // A failed write ends the chain before Commit, so the old file is not replaced.
    AtomicFile file(path);
    return file.Write(BuildSimpleTiffHeader(pixels, profile, source)) && file.Write(packed) &&
           file.Commit();
}

// An image of 3000 x 2000 at 300 dots per inch becomes 2160 x 1440 and then, by 512 / 2160, 512 x
// 341. Up to 72 dots per inch only the limit of 512 applies. No side falls below 1, however thin
// the image is.
SIZE GetEpsPreviewSize(SIZE image, double resolution) {
    constexpr double kScreenResolution = 72;
    constexpr double kLargestSide = 512;
    const auto scale = [](SIZE size, double factor) {
        return SIZE{std::max(1, static_cast<int32_t>(std::lround(size.cx * factor))),
                    std::max(1, static_cast<int32_t>(std::lround(size.cy * factor)))};
    };
    // By this factor whatever the resolution is, not to 72 dots per inch.
    if (resolution > kScreenResolution) image = scale(image, 0.72);
    const double side = std::max(image.cx, image.cy);
    return side > kLargestSide ? scale(image, kLargestSide / side) : image;
}

}  // namespace qm
