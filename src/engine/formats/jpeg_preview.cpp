#include "engine/formats/jpeg_preview.h"

#include <algorithm>
#include <vector>

#include "engine/formats/jpeg_codec.h"

namespace qm {

bool DrawJpegPreview(std::shared_ptr<const ByteSource> source, int64_t start, PackedDib& target,
                     const JpegPreviewOptions& options) {
    const int32_t targetSize = std::max(GetDibWidth(target), GetDibHeight(target));
    ImageError result = kNoImageError;
    const auto decoder = OpenJpegDecoder<uint8_t>(
        std::move(source), start, {.targetSize = targetSize, .alwaysRgb = true}, result);
    if (!decoder) return false;
    const int32_t width = decoder->Width();
    const int32_t height = decoder->Height();
    if (options.onlyIfLargeEnough && std::max(width, height) < targetSize) return false;

    const PackedDib picture = CreateDib({width, height}, 24);
    if (!picture) return false;
    const Rows<uint8_t> rows = GetDibRows(picture);
    std::vector<uint8_t> line(static_cast<size_t>(width) * 3);
    for (int32_t row = 0; row < height; ++row) {
        if (decoder->ReadRow(line) != kNoImageError) std::fill(line.begin(), line.end(), 0);
        for (int plane = 0; plane < 3; ++plane) {
            uint8_t* out = rows.Row(row, options.swapRedAndBlue ? 2 - plane : plane);
            for (size_t i = static_cast<size_t>(plane); i < line.size(); i += 3) {
                *out = line[i];
                out += rows.pixelStep;
            }
        }
    }
    StretchDibIntoDib(picture, GetDibRect(picture), target, GetDibRect(target));
    return true;
}

}  // namespace qm
