#include "engine/detect/region_rotation.h"

#include <algorithm>
#include <cmath>

#include "engine/base/parallel.h"

namespace qm {
namespace {

// Calls `sample(x, y, fractionX, fractionY, out)` for every pixel of `area` with its place in the
// unturned picture. Fractions are sixteenths.
template <class Sampler>
PixelBlock RotateRegion(const Rows<const uint8_t>& picture, const RECT& area, const POINT& centre,
                        float angle, Sampler sample) {
    const int32_t width = std::max(area.right - area.left, 0);
    PixelBlock turned(width, std::max(area.bottom - area.top, 0), picture.planes);
    const Rows<uint8_t>& out = turned.Pixels();
    const float sine = 16 * static_cast<float>(std::sin(double(-angle)));
    const float cosine = 16 * static_cast<float>(std::cos(double(-angle)));
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            for (auto row = static_cast<int32_t>(first); row < last; ++row) {
                const auto dy = static_cast<float>(area.top + row - centre.y);
                for (int32_t column = 0; column < width; ++column) {
                    const auto dx = static_cast<float>(area.left + column - centre.x);
                    const auto x = static_cast<int32_t>(dx * cosine - dy * sine + 0.5f);
                    const auto y = static_cast<int32_t>(dx * sine + dy * cosine + 0.5f);
                    sample(centre.x + (x >> 4), centre.y + (y >> 4), x & 15, y & 15,
                           &out.At(column, row));
                }
            }
        },
        32);
    return turned;
}

}  // namespace

PixelBlock RotateRegionBilinear(const Rows<const uint8_t>& picture, const RECT& area,
                                const POINT& centre, float angle) {
    const auto sample = [&](int32_t x, int32_t y, int fx, int fy, uint8_t* out) {
        if (x < 2 || y < 2 || x > picture.width - 2 || y > picture.count - 2) return;
        const uint8_t* upper = &picture.At(x, y);
        const uint8_t* lower = upper + picture.rowStep;
        for (int plane = 0; plane < picture.planes; ++plane) {
            const int above = upper[picture.pixelStep] * fx + upper[0] * (16 - fx);
            const int below = lower[picture.pixelStep] * fx + lower[0] * (16 - fx);
            out[plane] = static_cast<uint8_t>((above * (16 - fy) + below * fy + 128) / 256);
            upper += picture.planeStep;
            lower += picture.planeStep;
        }
    };
    return RotateRegion(picture, area, centre, angle, sample);
}

PixelBlock RotateRegionNearest(const Rows<const uint8_t>& picture, const RECT& area,
                               const POINT& centre, float angle) {
    const auto sample = [&](int32_t x, int32_t y, int, int, uint8_t* out) {
        if (x < 0 || y < 0 || x >= picture.width || y >= picture.count) return;
        for (int plane = 0; plane < picture.planes; ++plane) out[plane] = picture.At(x, y, plane);
    };
    return RotateRegion(picture, area, centre, angle, sample);
}

}  // namespace qm
