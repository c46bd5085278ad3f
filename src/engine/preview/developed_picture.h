// `DevelopedPicture` shows the pixels of a camera raw preview in the colours that their development
// makes. All other pictures are shown as their file has them.
#pragma once

#include "engine/image/image_error.h"
#include "engine/preview/preview_picture.h"
#include "engine/raw/develop_engine.h"

namespace qm {

// An area of the current image, with the colours that the preview has.
ImageError ReadDevelopedPicture(const DoubleRect& area, SIZE size, PreviewPicture& picture);

class DevelopedPicture {
 public:
    // Whether the development has changed since the picture was developed last.
    bool IsOutdated() const;
    void Develop(const PreviewPicture& picture);
    // While it is being read: some of its rows.
    void DevelopRows(const PreviewPicture& picture, int32_t first, int32_t last);
    const PreviewPicture& Find(const PreviewPicture& picture) const {
        return m_result ? m_result : picture;
    }
    void Clear();

 private:
    PreviewPicture m_result;
    CameraColor m_color;  // of `m_result`
};

}  // namespace qm
