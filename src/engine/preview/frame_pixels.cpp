#include "engine/preview/frame_pixels.h"

#include <algorithm>

#include "engine/base/geometry/polygon_kit.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr int kLargestInset = 80;

// The frame before it was turned, in the middle of its bounding box.
DoubleRect CentreUnrotated(const FrameSettings& frame) {
    DoubleRect rect = frame.unrotatedRect;
    const DoubleRect& box = frame.frameRect;
    rect.x = box.x + box.width / 2 - rect.width / 2;
    rect.y = box.y + box.height / 2 - rect.height / 2;
    return rect;
}

// Leaves out `percent` of the width and height, half of it on each side.
RECT InsetRect(const RECT& rect, int percent) {
    const int64_t inset = std::clamp(percent, 0, kLargestInset);
    const auto x = static_cast<int32_t>((int64_t{rect.right} - rect.left) * inset / 200);
    const auto y = static_cast<int32_t>((int64_t{rect.bottom} - rect.top) * inset / 200);
    return {rect.left + x, rect.top + y, rect.right - x, rect.bottom - y};
}

}  // namespace

FramePixels::FramePixels(const FrameSettings& frame, const PreviewGeometry& preview,
                         int insetPercent) {
    const RECT& area = preview.area;
    m_bounds = InsetRect(ImageRectToPreviewRect(preview.Unturned(), frame.frameRect), insetPercent);
    m_bounds.left = std::clamp(m_bounds.left, area.left, area.right);
    m_bounds.top = std::clamp(m_bounds.top, area.top, area.bottom);
    m_bounds.right = std::clamp(m_bounds.right, m_bounds.left, area.right);
    m_bounds.bottom = std::clamp(m_bounds.bottom, m_bounds.top, area.bottom);
    if (frame.fineRotation == 0) return;
    const RECT upright =
        InsetRect(ImageRectToPreviewRect(preview.Unturned(), CentreUnrotated(frame)), insetPercent);
    m_quad = RotatePolygon(MakeQuadFromRect(upright), -frame.fineRotation);
}

bool FramePixels::IsEmpty() const { return IsRectEmpty(m_bounds); }

FramePixels::Span FramePixels::Row(int32_t row) const {
    if (row < m_bounds.top || row >= m_bounds.bottom) return {};
    if (m_quad.empty()) return {m_bounds.left, m_bounds.right};
    const std::optional<PixelSpan> span = GetQuadSpanAtRow(m_quad, row);
    if (!span) return {};
    const int32_t first = std::max(span->first, m_bounds.left);
    return {first, std::max(first, std::min(span->last, m_bounds.right))};
}

}  // namespace qm
