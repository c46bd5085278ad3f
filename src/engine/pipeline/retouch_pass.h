// Cloned pixels and red eyes of an image, and of a preview of it: which corrections a frame asks
// for, and the steps that carry them out on rows in the colours of the working space.
#pragma once

#include <memory>

#include "engine/frames/image_job.h"
#include "engine/image/spooled_rows.h"
#include "engine/sharpen/red_eye_filter.h"

namespace qm {

// Neither line art nor unprocessed images are retouched, and grey ones have no red eyes.
bool HasClonedPixels(const ImageJob& job);
bool HasRedEyes(const ImageJob& job);

// Answers an ImageError; the image is of no use then.
int PaintClonedPixels(const ImageJob& job, SpooledRows& image);

RedEyeFilter MakeRedEyeFilter(const ImageJob& job);
// `place` is where the first pixel lies in the whole picture at output resolution.
template <class Sample>
void RemoveRedEyes(const ImageJob& job, const Rows<Sample>& rows, PixelPlace place);

}  // namespace qm
