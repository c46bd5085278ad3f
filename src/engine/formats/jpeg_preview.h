// Draws JPEG streams into bitmaps: embedded thumbnails of all kinds of files.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/formats/byte_source.h"
#include "engine/image/packed_bitmap.h"
#include "engine/image/rows.h"

namespace qm {

struct JpegPreviewOptions {
    bool onlyIfLargeEnough = false;  // false for a picture smaller than the target
    bool swapRedAndBlue = false;
};

// Scales the picture of the stream that begins at `start` to fill the target. Where the stream is
// damaged, what there is of it is drawn.
bool DrawJpegPreview(std::shared_ptr<const ByteSource> source, int64_t start, PackedDib& target,
                     const JpegPreviewOptions& options);

// A 24-bit bitmap that can be stretched into `target`: its rows run the same way.
PackedDib MakePreviewDib(int32_t width, int32_t height, const PackedDib& target);
// Row 0 is the top of the picture, whichever way the bitmap runs in memory.
Rows<uint8_t> DibRowsFromTop(const PackedDib& dib);

}  // namespace qm
