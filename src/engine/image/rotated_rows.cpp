#include "engine/image/rotated_rows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/base/threads/parallel.h"

namespace qm {

template <class Sample>
void RotateRowsAnyAngle(const Rows<const Sample>& source, const Rows<Sample>& destination,
                        const RotatedTile& tile, RECT area, int interpolatedPlanes) {
    if (source.width < 1 || source.count < 1) return;
    const POINT origin = tile.destinationOrigin;
    if (area.left > area.right) std::swap(area.left, area.right);
    if (area.top > area.bottom) std::swap(area.top, area.bottom);
    area.left = std::max(area.left, origin.x);
    area.top = std::max(area.top, origin.y);
    area.right = std::min(area.right, origin.x + destination.width);
    area.bottom = std::min(area.bottom, origin.y + destination.count);

    const int planes = std::min(source.planes, destination.planes);
    const int smooth = interpolatedPlanes < 0 ? planes : std::min(interpolatedPlanes, planes);
    // Positions count sixteenths of a pixel.
    const float sine = 16 * std::sin(-tile.angle);
    const float sineAcross = sine * tile.aspect;
    const float sineDown = sine / tile.aspect;
    const float cosine = 16 * std::cos(-tile.angle);
    const int32_t startX = tile.centre.x + tile.offset.x - tile.sourceOrigin.x;
    const int32_t startY = tile.centre.y + tile.offset.y - tile.sourceOrigin.y;
    const int32_t lastX = source.width - 1;
    const int32_t lastY = source.count - 1;

    ParallelRows(area.bottom - area.top, [&](int64_t first, int64_t last) {
        for (int32_t y = area.top + int32_t(first); y < area.top + last; ++y) {
            const float dy = float(y - tile.centre.y);
            for (int32_t x = area.left; x < area.right; ++x) {
                const float dx = float(x - tile.centre.x);
                const int32_t u = int32_t(cosine * dx - sineAcross * dy + 0.5F);
                const int32_t v = int32_t(sineDown * dx + cosine * dy + 0.5F);
                const int32_t column = std::clamp(startX + (u >> 4), 0, lastX);
                const int32_t row = std::clamp(startY + (v >> 4), 0, lastY);
                // Beyond the border both neighbours are the border itself.
                const ptrdiff_t right =
                    (std::clamp(startX + (u >> 4) + 1, 0, lastX) - column) * source.pixelStep;
                const ptrdiff_t below =
                    (std::clamp(startY + (v >> 4) + 1, 0, lastY) - row) * source.rowStep;
                const uint32_t fx = u & 15;
                const uint32_t fy = v & 15;
                for (int plane = 0; plane < planes; ++plane) {
                    const Sample* from = &source.At(column, row, plane);
                    Sample& to = destination.At(x - origin.x, y - origin.y, plane);
                    if (plane >= smooth) {
                        to = *from;
                        continue;
                    }
                    const uint32_t upper = (16 - fx) * from[0] + fx * from[right];
                    const uint32_t lower = (16 - fx) * from[below] + fx * from[below + right];
                    to = Sample(((16 - fy) * upper + fy * lower + 128) / 256);
                }
            }
        }
    });
}

template void RotateRowsAnyAngle(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                 const RotatedTile&, RECT, int);
template void RotateRowsAnyAngle(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                 const RotatedTile&, RECT, int);

POINT RotatePointAboutCentre(POINT point, POINT centre, POINT offset, float angle) {
    const float sine = std::sin(angle);
    const float cosine = std::cos(angle);
    const float dx = float(point.x - centre.x);
    const float dy = float(point.y - centre.y);
    return {centre.x + offset.x + int32_t(std::lround(dx * cosine + dy * sine)),
            centre.y + offset.y + int32_t(std::lround(dy * cosine - dx * sine))};
}

double PointPairAngle(double x1, double y1, double x2, double y2) {
    const double dx = x1 - x2;
    const double dy = y1 - y2;
    const double length = std::hypot(dx, dy);
    const double angle = length == 0 ? 0 : std::asin(dx / length);
    return dy < 0 ? std::numbers::pi - angle : angle;
}

double PointPairAngleDegrees(double x1, double y1, double x2, double y2) {
    return PointPairAngle(x1, y1, x2, y2) * 180 / std::numbers::pi;
}

void RotatePointByDegrees(double& x, double& y, double degrees, double centreX, double centreY) {
    if (degrees == 0) return;
    const double length = std::hypot(x - centreX, y - centreY);
    const double angle = PointPairAngle(x, y, centreX, centreY) + degrees * std::numbers::pi / 180;
    x = centreX + length * std::sin(angle);
    y = centreY + length * std::cos(angle);
}

}  // namespace qm
