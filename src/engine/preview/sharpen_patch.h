// `SharpenPatch` is a part of the current image with as many pixels as the finished image will
// have there, so that sharpening, smoothing and descreening can be judged. The sharpening dialog
// shows it with and without them.
#pragma once

#include <optional>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/image_error.h"
#include "engine/image/packed_bitmap.h"
#include "engine/preview/preview_picture.h"

namespace qm {

class SharpenPatch {
 public:
    // Reads what a picture of this size shows around a point of the image (in inches), at the
    // output size of the frame; for a descreened frame also the finer scan that it is made from.
    // After an error the old patch is gone.
    ImageError Read(const DoublePoint& centre, SIZE size, const FrameSettings& frame);

    explicit operator bool() const { return static_cast<bool>(m_picture); }
    // What it shows, in inches; smaller pictures are shown whole.
    const DoubleRect& Area() const { return m_picture.area; }
    // The pixels that it has. `Read` must be called again when the frame's filter needs others.
    bool IsReadFor(const FrameSettings& frame) const;

    // As the finished image of the frame, or the same without its filter. Empty when there is no
    // patch.
    PackedDib Render(const FrameSettings& frame, bool filters) const;
    // The ruling of the print in lines per inch. Nothing where no screen is found.
    std::optional<int> MeasureRuling(const FrameSettings& frame) const;

 private:
    PackedDib RenderDescreened(const FrameSettings& frame) const;

    PreviewPicture m_picture;
    // The scan reaches further than the patch, since filters look at the surroundings. The image
    // made from it has `m_scanImage` pixels, and the patch lies at `m_place` in it.
    PreviewPicture m_scan;
    int32_t m_scanResolution = 0;  // 0: there is none
    SIZE m_scanImage;
    RECT m_place;
};

// Where the patch of the last dialog lies: dialogs open with it. In inches of the current image,
// also when another one was open then.
std::optional<DoublePoint> LoadPatchCentre();
void SavePatchPlace(const SharpenPatch& patch, const FrameSettings& frame);

}  // namespace qm
