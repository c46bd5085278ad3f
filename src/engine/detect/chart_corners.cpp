/*
 * Sharpens the four corners of a roughly outlined chart by measuring where its corner patches end.
 * `RefineChartCorners` estimates the size of a patch from the sides, starts in the middle of each
 * corner patch and lets `FindEdgeAlongLine` walk outwards in both directions; the two edges
 * together give the corner. It is all or nothing: one missing edge gives back the outline as it
 * came, in its own order of points.
 */
#include "engine/detect/chart_corners.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace qm {
namespace {

constexpr int kPatchesAlong = 38;
constexpr int kPatchesAcross = 27;

struct Vector {
    double x = 0;
    double y = 0;
};

POINT Move(const POINT& from, const Vector& by, double share) {
    return {static_cast<int32_t>(std::lround(from.x + share * by.x)),
            static_cast<int32_t>(std::lround(from.y + share * by.y))};
}

}  // namespace

std::optional<POINT> FindEdgeAlongLine(const Rows<const uint16_t>& picture, const POINT& from,
                                       const POINT& to) {
    const auto isInside = [&](const POINT& point) {
        return point.x >= 0 && point.y >= 0 && point.x < picture.width && point.y < picture.count;
    };
    if (!isInside(from) || !isInside(to)) return {};
    int channel = 0;
    // The plane where the start is darkest serves for the whole walk, because a coloured patch may
    // be bright in the others.
    for (int plane = 1; plane < picture.planes; ++plane)
        if (picture.At(from.x, from.y, plane) < picture.At(from.x, from.y, channel))
            channel = plane;
    // Halfway between both ends: 4000 and 60000 give 32000.
    const int threshold =
        (picture.At(from.x, from.y, channel) + picture.At(to.x, to.y, channel)) / 2;

    const int32_t dx = to.x - from.x;
    const int32_t dy = to.y - from.y;
    // Counting along the longer direction moves one pixel at a time, so none is jumped over. When
    // both points are the same this is 0, and the loop never comes to the division.
    const int32_t steps = std::max(std::abs(dx), std::abs(dy));
    // A pixel begins at its smaller coordinate, so backwards the edge lies one pixel further.
    const bool isForwards = std::abs(dx) >= std::abs(dy) ? dx > 0 : dy > 0;
    const int32_t back = isForwards ? 1 : 2;
    const auto at = [&](int32_t step) {
        return Move(from, {double(dx), double(dy)}, double(step) / steps);
    };
    for (int32_t step = 1; step < steps; ++step) {
        const POINT point = at(step);
        // Rightwards from x = 10 with the first bright pixel at 16, this is step 6 and the answer
        // 15. Leftwards with the first bright one at 4, it is step 6 too, but the answer is 6.
        if (picture.At(point.x, point.y, channel) > threshold) return at(step - back);
    }
    return {};
}

PointList RefineChartCorners(const Rows<const uint16_t>& picture, const PointList& outline) {
    if (outline.size() != 4) return outline;
    PointList corners = outline;
    // Makes the entries before and after a corner its neighbours along the sides. The refined
    // corners keep this order.
    MakeClockwise(corners);
    PointList refined;
    for (size_t i = 0; i < 4; ++i) {
        const POINT& corner = corners[i];
        const POINT& next = corners[(i + 1) % 4];
        const POINT& previous = corners[(i + 3) % 4];
        // Decided at each corner, so the chart may lie or stand.
        const bool isNextLonger = DistanceTo(corner, next) >= DistanceTo(corner, previous);
        // One patch along each side.
        const auto patch = [&](const POINT& end, bool isLonger) {
            const int count = isLonger ? kPatchesAlong : kPatchesAcross;
            return Vector{double(end.x - corner.x) / count, double(end.y - corner.y) / count};
        };
        const Vector along = patch(next, isNextLonger);
        const Vector across = patch(previous, !isNextLonger);
        const POINT middle = Move(Move(corner, along, 0.5), across, 0.5);
        // From the middle of the patch, one patch outwards ends half a patch beyond the rough
        // corner. An outline that is off by more than that can miss the edge.
        const auto first = FindEdgeAlongLine(picture, middle, Move(middle, along, -1));
        const auto second = FindEdgeAlongLine(picture, middle, Move(middle, across, -1));
        if (!first || !second) return outline;
        // Adds both shifts to the middle: with a middle of (100, 100), edges at (90, 101) and
        // (101, 88) give (91, 89).
        refined.push_back({first->x + second->x - middle.x, first->y + second->y - middle.y});
    }
    return refined;
}

}  // namespace qm
