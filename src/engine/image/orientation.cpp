#include "engine/image/orientation.h"

#include <utility>

namespace qm {
namespace {

void MirrorX(RECT& rect, const RECT& bounds) {
    const int32_t width = rect.right - rect.left;
    rect.left = bounds.left + bounds.right - rect.right;
    rect.right = rect.left + width;
}

void MirrorY(RECT& rect, const RECT& bounds) {
    const int32_t height = rect.bottom - rect.top;
    rect.top = bounds.top + bounds.bottom - rect.bottom;
    rect.bottom = rect.top + height;
}

}  // namespace

Orientation ReduceOrientation(const OrientationChoice& choice) {
    // Mirrors that follow an odd number of quarter turns act on the other axis of the source.
    const bool swap = choice.rotation & 1;
    const bool halfTurn = choice.rotation & 2;
    return {(swap ? choice.mirrorV : choice.mirrorH) != halfTurn,
            (swap ? choice.mirrorH : choice.mirrorV) != halfTurn, swap};
}

Orientation InverseOrientation(Orientation orientation) {
    if (!orientation.swapAxes) return orientation;
    // A turn back is a turn on and a half turn, and mirrors before a turn act on the other axis.
    return {!orientation.mirrorY, !orientation.mirrorX, true};
}

void SwapRectSize(RECT& rect) {
    const int32_t width = rect.right - rect.left;
    rect.right = rect.left + rect.bottom - rect.top;
    rect.bottom = rect.top + width;
}

void TransposeRect(RECT& rect) {
    std::swap(rect.left, rect.top);
    std::swap(rect.right, rect.bottom);
}

void PlaceRectForQuarterTurns(RECT& rect, int turns) {
    const int32_t width = rect.right - rect.left;
    const int32_t height = rect.bottom - rect.top;
    if (turns & 1) SwapRectSize(rect);
    const int32_t right = turns == 1 || turns == 2 ? width : 0;
    const int32_t down = turns == 2 || turns == 3 ? height : 0;
    rect = {rect.left + right, rect.top + down, rect.right + right, rect.bottom + down};
}

void MirrorRectInBounds(RECT& rect, const RECT& bounds, Orientation orientation) {
    if (orientation.mirrorX) MirrorX(rect, bounds);
    if (orientation.mirrorY) MirrorY(rect, bounds);
    if (orientation.swapAxes) {
        const RECT old = rect;
        rect.left = bounds.left + bounds.bottom - old.bottom;
        rect.top = bounds.top + old.left - bounds.left;
        rect.right = rect.left + old.bottom - old.top;
        rect.bottom = rect.top + old.right - old.left;
    }
}

void UnmirrorRectInBounds(RECT& rect, const RECT& bounds, Orientation orientation) {
    if (orientation.swapAxes) {
        const RECT old = rect;
        const int32_t turnedRight = bounds.left + bounds.bottom - bounds.top;
        rect.left = bounds.left + old.top - bounds.top;
        rect.top = bounds.top + turnedRight - old.right;
        rect.right = rect.left + old.bottom - old.top;
        rect.bottom = rect.top + old.right - old.left;
    }
    if (orientation.mirrorY) MirrorY(rect, bounds);
    if (orientation.mirrorX) MirrorX(rect, bounds);
}

void MirrorPointInBounds(POINT& point, const RECT& bounds, Orientation orientation) {
    RECT pixel{point.x, point.y, point.x + 1, point.y + 1};
    MirrorRectInBounds(pixel, bounds, orientation);
    point = {pixel.left, pixel.top};
}

void UnmirrorPointInBounds(POINT& point, const RECT& bounds, Orientation orientation) {
    RECT pixel{point.x, point.y, point.x + 1, point.y + 1};
    UnmirrorRectInBounds(pixel, bounds, orientation);
    point = {pixel.left, pixel.top};
}

}  // namespace qm
