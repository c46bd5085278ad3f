#include "engine/preview/developed_picture.h"

#include "engine/base/threads/parallel.h"
#include "engine/source/current_image.h"
#include "engine/source/raw_development.h"

namespace qm {
namespace {

CameraColor CurrentColor() { return gRawDevelopEngine.MakeCameraColor(GetXyzToWorkingMatrix()); }

void DevelopInto(const CameraColor& color, const Rows<const uint16_t>& in,
                 const Rows<uint16_t>& out) {
    ParallelRows(in.count, [&](int64_t begin, int64_t end) {
        const auto first = static_cast<int32_t>(begin), count = static_cast<int32_t>(end - begin);
        ApplyCameraMatrixLine16(color, in.Part(first, count), out.Part(first, count));
    });
}

}  // namespace

ImageError ReadDevelopedPicture(const DoubleRect& area, SIZE size, PreviewPicture& picture) {
    const ImageError error = ReadPreviewPicture(area, size, picture);
    if (error == kNoImageError && gCurrentImage.isRawCameraKnown && picture.IsDeep()) {
        const Rows<uint16_t> rows = picture.rows.As<uint16_t>();
        DevelopInto(CurrentColor(), rows, rows);
    }
    return error;
}

bool DevelopedPicture::IsOutdated() const {
    if (!gCurrentImage.isRawCameraKnown) return static_cast<bool>(m_result);
    return !m_result || !(CurrentColor() == m_color);
}

void DevelopedPicture::Develop(const PreviewPicture& picture) {
    // Its memory is used again: to get so much anew takes longer than all the rest.
    if (!gCurrentImage.isRawCameraKnown) return Clear();
    DevelopRows(picture, 0, picture.Height());
}

void DevelopedPicture::DevelopRows(const PreviewPicture& picture, int32_t first, int32_t last) {
    if (!gCurrentImage.isRawCameraKnown || !picture.IsDeep()) return;
    m_color = CurrentColor();
    m_result.area = picture.area;
    if (m_result.Width() != picture.Width() || m_result.Height() != picture.Height())
        m_result.rows.Reset(picture.Width(), picture.Height(), 3, 2);
    DevelopInto(m_color, picture.rows.As<uint16_t>().Part(first, last - first),
                m_result.rows.As<uint16_t>().Part(first, last - first));
}

void DevelopedPicture::Clear() { m_result = {}; }

}  // namespace qm
