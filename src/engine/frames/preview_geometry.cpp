#include "engine/frames/preview_geometry.h"

#include <algorithm>
#include <cmath>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

// Far outside of every preview, yet widths between two such places fit into 32 bits.
constexpr double kFarthestPixel = 1 << 30;

int32_t RoundPixel(double value) {
    if (std::isnan(value)) return 0;
    return static_cast<int32_t>(
        std::floor(std::clamp(value, -kFarthestPixel, kFarthestPixel - 1) + 0.5));
}

int32_t LimitedSum(int32_t a, int32_t b) {
    return static_cast<int32_t>(
        std::clamp<int64_t>(int64_t{a} + b, -(int64_t{1} << 30), (int64_t{1} << 30) - 1));
}

}  // namespace

PreviewGeometry MakePreviewGeometry(RECT client, Orientation orientation, double imageWidth,
                                    double imageHeight, std::optional<DoubleRect> visible) {
    if (orientation.swapAxes) SwapRectSize(client);
    return {client, orientation, imageWidth, imageHeight, visible};
}

RECT ImageRectToPreviewRect(const PreviewGeometry& preview, const DoubleRect& rect) {
    const DoubleRect visible = preview.VisiblePart();
    if (!(visible.width > 0) || !(visible.height > 0)) return {};
    const RECT& area = preview.area;
    const double pixelsX = (double(area.right) - area.left) / visible.width;
    const double pixelsY = (double(area.bottom) - area.top) / visible.height;
    RECT result;
    result.top = RoundPixel(area.top + pixelsY * (rect.y - visible.y));
    result.left = RoundPixel(area.left + pixelsX * (rect.x - visible.x));
    result.bottom = LimitedSum(result.top, RoundPixel(pixelsY * rect.height));
    result.right = LimitedSum(result.left, RoundPixel(pixelsX * rect.width));
    MirrorRectInBounds(result, area, preview.orientation);
    return result;
}

DoubleRect PreviewRectToImageRect(const PreviewGeometry& preview, const RECT& rect) {
    const DoubleRect visible = preview.VisiblePart();
    const RECT& area = preview.area;
    if (IsRectEmpty(area)) return {};
    RECT plain = rect;
    UnmirrorRectInBounds(plain, area, preview.orientation);
    const double inchesX = visible.width / (double(area.right) - area.left);
    const double inchesY = visible.height / (double(area.bottom) - area.top);
    return {(double(plain.left) - area.left) * inchesX + visible.x,
            (double(plain.top) - area.top) * inchesY + visible.y,
            (double(plain.right) - plain.left) * inchesX,
            (double(plain.bottom) - plain.top) * inchesY};
}

POINT ImagePointToPreview(const PreviewGeometry& preview, const DoublePoint& point) {
    const RECT rect = ImageRectToPreviewRect(preview, {point.x, point.y, 0, 0});
    return {rect.left, rect.top};
}

DoublePoint PreviewPointToImage(const PreviewGeometry& preview, const POINT& point) {
    const DoubleRect rect = PreviewRectToImageRect(preview, {point.x, point.y, point.x, point.y});
    return {rect.x, rect.y};
}

std::optional<int> FindNearestQuadCorner(const PreviewGeometry& preview, const POINT& point,
                                         const DoubleQuad& quad) {
    constexpr double kCatch = 5;
    std::optional<int> nearest;
    double best = kCatch;
    for (int i = 0; i < 4; ++i) {
        const POINT corner = ImagePointToPreview(preview, quad[i]);
        const double distance = std::hypot(double(point.x) - corner.x, double(point.y) - corner.y);
        if (distance < best) {
            best = distance;
            nearest = i;
        }
    }
    return nearest;
}

bool IsPointInQuadPreview(const PreviewGeometry& preview, const POINT& point,
                          const DoubleQuad& quad) {
    DoubleQuad pixels;
    for (size_t i = 0; i < 4; ++i) {
        const POINT corner = ImagePointToPreview(preview, quad[i]);
        pixels[i] = {double(corner.x), double(corner.y)};
    }
    // A single mirror turns the order of the corners round.
    const Orientation& shown = preview.orientation;
    const bool mirrored = shown.mirrorX != shown.mirrorY;
    if (mirrored) ReverseQuadPoints(pixels);
    return IsPointInQuad({double(point.x), double(point.y)}, pixels);
}

}  // namespace qm
