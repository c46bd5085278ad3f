#include "engine/preview/overview_picture.h"

#include <algorithm>
#include <optional>

#include "engine/base/geometry/rects.h"
#include "engine/image/image_error.h"
#include "engine/preview/developed_picture.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/stored_preview.h"
#include "engine/source/current_image.h"

namespace qm {

bool OverviewPicture::Read(SIZE largest) {
    const ImageInfo& info = gCurrentImage.info.info;
    RECT fitted{0, 0, info.width, info.height};
    FitRectInside(fitted, {0, 0, largest.cx, largest.cy});
    const SIZE size{std::max(fitted.right, 1), std::max(fitted.bottom, 1)};
    std::optional<PreviewPicture> stored = LoadPreviewFromTempFile(PreviewFile::kWhole);
    if (stored && stored->Width() >= size.cx && stored->Height() >= size.cy) {
        m_picture = ScalePreviewPicture(std::move(*stored), size);
        return true;
    }
    const DoubleRect whole{0, 0, gCurrentImage.width, gCurrentImage.height};
    if (ReadPreviewPicture(whole, size, m_picture) != kNoImageError) m_picture = {};
    return static_cast<bool>(m_picture);
}

PackedDib OverviewPicture::Render(const FrameSettings& frame) const {
    DevelopedPicture developed;
    developed.Develop(m_picture);
    return RenderPreviewPicture(developed.Find(m_picture), frame);
}

PackedDib OverviewPicture::RenderPlain(const FrameSettings& frame) const {
    PackedDib pixels = CreateDib({m_picture.Width(), m_picture.Height()});
    if (!pixels) return pixels;
    if (!m_picture.IsDeep()) {
        PackPreviewRows(m_picture.rows.As<uint8_t>(), GetDibRows(pixels));
        return pixels;
    }
    DevelopedPicture developed;
    developed.Develop(m_picture);
    RenderPreviewBase(developed.Find(m_picture), &frame, GetDibRows(pixels));
    return pixels;
}

}  // namespace qm
