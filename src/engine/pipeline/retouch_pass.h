// Cloned pixels and red eyes of an image, and of a preview of it: which corrections a frame asks
// for, and the steps that carry them out on rows in the colours of the working space.
#pragma once

#include "engine/frames/image_job.h"
#include "engine/image/image_error.h"
#include "engine/image/spooled_rows.h"
#include "engine/selective/layer_mask.h"

namespace qm {

// Neither line art nor unprocessed images are retouched, and grey ones have no red eyes.
bool HasClonedPixels(const ImageJob& job);
bool HasRedEyes(const ImageJob& job);

// After an error the image is of no use.
ImageError PaintClonedPixels(const ImageJob& job, SpooledRows& image);

// The rows of the image that can change; equal ends: none.
struct RowRange {
    int32_t first = 0;
    int32_t last = 0;
};
RowRange FindRedEyeRows(const ImageJob& job);
// `place` is where the first pixel lies in the whole picture at output resolution.
template <class Sample>
void RemoveRedEyes(const ImageJob& job, const Rows<Sample>& rows, PixelPlace place);

}  // namespace qm
