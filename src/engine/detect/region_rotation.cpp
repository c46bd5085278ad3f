#include "engine/detect/region_rotation.h"

#include <algorithm>
#include <cmath>

#include "engine/base/threads/parallel.h"

namespace qm {
namespace {

// Takes the pixels of `area` from their places in the unturned picture, where those lie in
// `usable`: `sample(x, y, fractionX, fractionY, plane)`, fractions in sixteenths.
template <class Sampler>
RowBlock RotateRegion(const Rows<const uint8_t>& picture, const RECT& area, const POINT& centre,
                      float angle, const RECT& usable, Sampler sample) {
    RowBlock turned;
    turned.Reset(std::max(area.right - area.left, 0), std::max(area.bottom - area.top, 0),
                 picture.planes, 1);
    const Rows<uint8_t> out = turned.As<uint8_t>();
    const float sine = 16 * static_cast<float>(std::sin(double(-angle)));
    const float cosine = 16 * static_cast<float>(std::cos(double(-angle)));
    constexpr int64_t kRowsPerTask = 32;
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            for (auto row = static_cast<int32_t>(first); row < last; ++row) {
                const auto dy = static_cast<float>(area.top + row - centre.y);
                for (int32_t column = 0; column < out.width; ++column) {
                    const auto dx = static_cast<float>(area.left + column - centre.x);
                    const auto sixteenthsX = static_cast<int32_t>(dx * cosine - dy * sine + 0.5f);
                    const auto sixteenthsY = static_cast<int32_t>(dx * sine + dy * cosine + 0.5f);
                    const int32_t x = centre.x + (sixteenthsX >> 4);
                    const int32_t y = centre.y + (sixteenthsY >> 4);
                    const bool isThere = x >= usable.left && y >= usable.top && x < usable.right &&
                                         y < usable.bottom;
                    for (int plane = 0; plane < out.planes; ++plane)
                        out.At(column, row, plane) =
                            isThere ? sample(x, y, sixteenthsX & 15, sixteenthsY & 15, plane) : 0;
                }
            }
        },
        kRowsPerTask);
    return turned;
}

}  // namespace

RowBlock RotateRegionBilinear(const Rows<const uint8_t>& picture, const RECT& area,
                              const POINT& centre, float angle) {
    const RECT usable{2, 2, picture.width - 1, picture.count - 1};
    return RotateRegion(
        picture, area, centre, angle, usable, [&](int32_t x, int32_t y, int fx, int fy, int plane) {
            const uint8_t* upper = &picture.At(x, y, plane);
            const uint8_t* lower = upper + picture.rowStep;
            const int above = upper[picture.pixelStep] * fx + upper[0] * (16 - fx);
            const int below = lower[picture.pixelStep] * fx + lower[0] * (16 - fx);
            return static_cast<uint8_t>((above * (16 - fy) + below * fy + 128) / 256);
        });
}

RowBlock RotateRegionNearest(const Rows<const uint8_t>& picture, const RECT& area,
                             const POINT& centre, float angle) {
    const RECT usable{0, 0, picture.width, picture.count};
    return RotateRegion(
        picture, area, centre, angle, usable,
        [&](int32_t x, int32_t y, int, int, int plane) { return picture.At(x, y, plane); });
}

}  // namespace qm
