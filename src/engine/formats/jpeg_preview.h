// Draws JPEG streams into bitmaps: embedded thumbnails of all kinds of files.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/formats/byte_source.h"
#include "engine/image/packed_bitmap.h"

namespace qm {

struct JpegPreviewOptions {
    bool onlyIfLargeEnough = false;  // false for a picture smaller than the target
    bool swapRedAndBlue = false;
};

// Scales the picture of the stream that begins at `start` to fill the target. Where the stream is
// damaged, what there is of it is drawn.
bool DrawJpegPreview(std::shared_ptr<const ByteSource> source, int64_t start, PackedDib& target,
                     const JpegPreviewOptions& options);

}  // namespace qm
