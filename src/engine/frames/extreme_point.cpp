#include "engine/frames/extreme_point.h"

#include <algorithm>
#include <array>

#include "engine/base/geometry/double_quad.h"
#include "engine/base/geometry/rects.h"
#include "platform/base/region.h"

namespace qm {
namespace {

constexpr int kLargestInset = 80;  // percent

Region InnerArea(const PreviewGeometry& preview, const FrameSettings& frame, int inset) {
    const double share = std::clamp(inset, 0, kLargestInset) / 100.0;
    DoubleRect inner = frame.unrotatedRect;
    ShrinkDoubleRect(inner, share, share);
    const DoublePoint centre = GetRectCenter(inner);
    const DoubleQuad corners = RotateQuad(QuadFromRect(inner), -frame.fineRotation, centre);
    std::array<POINT, 4> points;
    std::ranges::transform(corners, points.begin(), [&preview](const DoublePoint& corner) {
        return ImagePointToPreview(preview.Unturned(), corner);
    });
    return Region::FromPolygon(points);
}

}  // namespace

std::optional<POINT> FindExtremePoint(const PackedDib& picture, const PreviewGeometry& preview,
                                      const FrameSettings& frame, int inset, bool brightest) {
    if (!picture) return {};
    const Rows<uint8_t> rows = GetDibRows(picture);
    const Region area = InnerArea(preview, frame, inset) & Region(GetDibRect(picture));
    const RECT box = area.Bounds();
    std::optional<POINT> found;
    int best = 0;
    for (int32_t y = box.top; y < box.bottom; ++y) {
        for (const RECT& span : area.Spans(y)) {
            for (int32_t x = span.left; x < span.right; ++x) {
                const int sum = rows.At(x, y, 0) + rows.At(x, y, 1) + rows.At(x, y, 2);
                if (found && (brightest ? sum <= best : sum >= best)) continue;
                best = sum;
                found = POINT{x, y};
            }
        }
    }
    return found;
}

}  // namespace qm
