// Draws the best small picture that a file offers into a bitmap.
#include <algorithm>

#include "engine/formats/image_reader.h"
#include "engine/formats/jpeg_preview.h"
#include "engine/image/packed_bitmap.h"

namespace qm {
namespace {

// Every how manieth pixel is read for a preview.
int32_t PreviewStep(int32_t imageSize, int32_t targetSize) {
    // Half the ratio leaves about two pixels or more for each target pixel, which the final
    // scaling brings together. 4000 pixels for a target of 160 give ratio 25, step 12 and 333
    // pixels read. Ratios up to 3 give step 1.
    const int32_t ratio = imageSize / std::max(targetSize, 1);
    return ratio > 1 ? ratio / 2 : 1;
}

}  // namespace

bool ImageReader::DrawPreview(PackedDib& target, PreviewMode mode) {
    if (DrawEmbeddedThumbnail(target) || DrawResourceThumbnail(target)) return true;
    if (mode == PreviewMode::kEmbeddedOnly) return false;
    // Must be set before StartRows, which chooses the curves by it; DrawImagePreview has room for
    // one byte a sample. The caller's choice comes back below, whether drawing worked or not. Rows
    // that the caller had started are closed.
    const int outputBits = std::exchange(m_outputBits, 8);
    const bool isDrawn = StartRows(0) == kNoImageError && DrawImagePreview(target);
    EndRows();
    m_outputBits = outputBits;
    return isDrawn;
}

bool ImageReader::DrawResourceThumbnail(PackedDib& target) {
    for (const int id : {kResourceOldThumbnail, kResourceThumbnail}) {
        std::optional<ImageResource> resource = GetImageResource(id);
        if (!resource || resource->data.size() <= kThumbnailHeadSize) continue;
        // The first resource with data behind its head decides: if its picture is too small or
        // can't be drawn, the other isn't tried.
        return DrawJpegPreview(
            MakeMemorySource(std::move(resource->data)), kThumbnailHeadSize, target,
            {.onlyIfLargeEnough = true, .swapRedAndBlue = id == kResourceOldThumbnail});
    }
    return false;
}

bool ImageReader::DrawImagePreview(PackedDib& target) {
    // Rows must have been started, or neither pointer is set.
    const RowFormat format = m_rows8 ? m_rows8->Format() : m_rows16->Format();
    const int32_t stepX = PreviewStep(format.width, GetDibWidth(target));
    const int32_t stepY = PreviewStep(format.height, GetDibHeight(target));
    const int32_t width = format.width / stepX;
    const int32_t height = format.height / stepY;
    PackedDib picture = CreateDib({width, height}, 24);
    if (!picture) return false;
    FillDib(picture, RGB(255, 255, 255));  // as the main window shows a damaged part
    const Rows<uint8_t> rows = GetDibRows(picture);
    std::vector<uint8_t> samples(format.width);
    ImageError result = kNoImageError;
    for (int32_t row = 0; row < height && result == kNoImageError; ++row) {
        for (int channel = 0; channel < 3; ++channel) {
            int32_t delivered = 0;
            // Rows count from 1: with step 12 these are rows 1, 13, 25. The break leaves the
            // channel loop, and the outer condition then ends the reading.
            result = ReadRowChannel(1 + row * stepY, 0, channel, samples, delivered);
            if (result != kNoImageError) break;
            uint8_t* out = rows.Row(row, channel);
            for (int32_t x = 0; x < width; ++x, out += rows.pixelStep) *out = samples[x * stepX];
        }
    }
    // A damaged part ends the reading but keeps the rows drawn so far; the rest stays white.
    if (result != kNoImageError && result != kReadDamagedPart) return false;
    StretchDibIntoDib(picture, GetDibRect(picture), target, GetDibRect(target));
    return true;
}

}  // namespace qm
