#include "windows/calibration/target_grid.h"

#include <algorithm>
#include <array>

#include "engine/preview/preview.h"
#include "platform/gdi.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/drawing/cursors.h"

namespace qm {
namespace {

void DrawCell(HDC dc, const PreviewGeometry& preview, const QuadTransform& transform,
              const DoubleRect& cell) {
    DoubleQuad area = QuadFromRect(cell);
    MapPointsThroughQuad(transform, area);
    std::array<POINT, 5> outline;
    for (size_t i = 0; i < outline.size(); ++i)
        outline[i] = ImagePointToPreview(preview, area[i % 4]);
    DrawRubberLine(dc, outline);
}

// Tells how the target lies: light where white is, dark where black is.
void DrawMark(HDC dc, const PreviewGeometry& preview, const QuadTransform& transform,
              const DoubleRect& cell, int fill, int edge) {
    constexpr int kHalf = 5;
    DoubleQuad area = QuadFromRect(cell);
    MapPointsThroughQuad(transform, area);
    const POINT middle = ImagePointToPreview(preview, QuadCentroid(area));
    const RECT outer{middle.x - kHalf, middle.y - kHalf, middle.x + kHalf, middle.y + kHalf};
    FillRect(dc, outer, GetStockBrush(edge));
    FillRect(dc, {outer.left + 1, outer.top + 1, outer.right - 1, outer.bottom - 1},
             GetStockBrush(fill));
}

}  // namespace

void TargetGrid::Draw(HDC dc) const {
    const PreviewGeometry preview = GetPreviewGeometry();
    const auto transform = TransformQuad(m_quad);
    if (!transform) return;
    DrawCell(dc, preview, *transform, {0, 0, 1, 1});  // the whole target
    for (int row = 1; row <= layout.Rows(); ++row) {
        for (int column = 1; column <= layout.Columns(); ++column)
            DrawCell(dc, preview, *transform, layout.GetColourPatchCell(row, column));
    }
    const int lastGrey = layout.Columns() + 1;
    for (int grey = 0; !layout.isCameraTarget && grey <= lastGrey; ++grey)
        DrawCell(dc, preview, *transform, layout.GetGreyPatchCell(grey));
    if (m_drag != Drag::kNone) return;

    const DoubleRect light =
        layout.isCameraTarget ? layout.GetColourPatchCell(10, 3) : layout.GetGreyPatchCell(0);
    const DoubleRect dark = layout.isCameraTarget ? layout.GetColourPatchCell(10, 13)
                                                  : layout.GetGreyPatchCell(lastGrey);
    DrawMark(dc, preview, *transform, light, WHITE_BRUSH, BLACK_BRUSH);
    DrawMark(dc, preview, *transform, dark, BLACK_BRUSH, WHITE_BRUSH);
    for (const DoublePoint& corner : m_quad) {
        const POINT place = ImagePointToPreview(preview, corner);
        FillRect(dc, {place.x - 3, place.y - 3, place.x + 4, place.y + 4},
                 GetStockBrush(BLACK_BRUSH));
        FillRect(dc, {place.x - 2, place.y - 2, place.x + 3, place.y + 3},
                 GetStockBrush(WHITE_BRUSH));
    }
}

bool TargetGrid::OnMouse(const MouseInput& mouse) {
    if (mouse.isRightButton) return false;
    if (mouse.kind == MouseInput::Press || mouse.kind == MouseInput::DoubleClick) {
        BeginDrag(mouse.point);
        return m_drag != Drag::kNone;
    }
    if (m_drag == Drag::kNone) return false;
    if (mouse.kind == MouseInput::Release) {
        m_drag = Drag::kNone;
    } else {
        DragTo(mouse.point);
    }
    return true;
}

void TargetGrid::BeginDrag(POINT point) {
    const PreviewGeometry preview = GetPreviewGeometry();
    if (const auto corner = FindNearestQuadCorner(preview, point, m_quad)) {
        m_drag = Drag::kCorner;
        m_corner = static_cast<size_t>(*corner);
    } else if (IsPointInQuadPreview(preview, point, m_quad)) {
        m_drag = Drag::kAll;
    }
    m_last = point;
}

// No corner leaves what is seen of the picture.
void TargetGrid::DragTo(POINT point) {
    const PreviewGeometry preview = GetPreviewGeometry();
    const DoubleRect shown = preview.VisiblePart();
    const DoublePoint from = PreviewPointToImage(preview, m_last);
    const DoublePoint to = PreviewPointToImage(preview, point);
    m_last = point;
    if (m_drag == Drag::kCorner) {
        m_quad[m_corner] = {std::clamp(to.x, shown.x, shown.x + shown.width),
                            std::clamp(to.y, shown.y, shown.y + shown.height)};
        return;
    }
    const DoubleRect bounds = QuadBounds(m_quad);
    const DoublePoint step{
        std::clamp(to.x - from.x, std::min(shown.x - bounds.x, 0.0),
                   std::max(shown.x + shown.width - bounds.x - bounds.width, 0.0)),
        std::clamp(to.y - from.y, std::min(shown.y - bounds.y, 0.0),
                   std::max(shown.y + shown.height - bounds.y - bounds.height, 0.0))};
    for (DoublePoint& corner : m_quad) corner = corner + step;
}

int TargetGrid::Cursor(POINT point) const {
    const PreviewGeometry preview = GetPreviewGeometry();
    if (FindNearestQuadCorner(preview, point, m_quad)) return kResizeCursor;
    return IsPointInQuadPreview(preview, point, m_quad) ? kMoveCursor : 0;
}

}  // namespace qm
