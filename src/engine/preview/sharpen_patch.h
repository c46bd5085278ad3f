// `SharpenPatch` is a part of the current image with as many pixels as the finished image will
// have there, so that sharpening and smoothing can be judged. The sharpening dialog shows it with
// and without them.
#pragma once

#include "engine/base/double_rect.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/packed_bitmap.h"
#include "engine/preview/preview_picture.h"

namespace qm {

class SharpenPatch {
 public:
    // Reads what a picture of this size shows around a point of the image (in inches), at the
    // output size of the frame. Answers an ImageError; the old patch is gone then.
    int Read(const DoublePoint& centre, SIZE size, const FrameSettings& frame);

    explicit operator bool() const { return static_cast<bool>(m_picture); }
    // What it shows, in inches; smaller pictures are shown whole.
    const DoubleRect& Area() const { return m_picture.area; }

    // As the finished image of the frame, or the same without its sharpening. Empty when there is
    // no patch.
    PackedDib Render(const FrameSettings& frame, bool sharpens) const;

 private:
    PreviewPicture m_picture;
};

}  // namespace qm
