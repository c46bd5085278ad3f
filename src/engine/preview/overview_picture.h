// The whole picture, small, with the corrections of a frame: for windows that show where a zoomed
// preview lies in it, and for small pictures of what that leaves out.
#pragma once

#include "engine/preview/preview_picture.h"

namespace qm {

struct FrameSettings;

class OverviewPicture {
 public:
    // Fits the current image into the size, as it lies in its file. False when it can't be read.
    bool Read(SIZE largest);
    explicit operator bool() const { return static_cast<bool>(m_picture); }
    // As its file has it, before camera raw pictures are developed.
    const PreviewPicture& Picture() const { return m_picture; }
    PackedDib Render(const FrameSettings& frame) const;
    // Before all corrections, in the colours of the file. Deep pictures would be far too dark
    // without tones: they have those of the preview's base.
    PackedDib RenderPlain(const FrameSettings& frame) const;

 private:
    PreviewPicture m_picture;
};

}  // namespace qm
