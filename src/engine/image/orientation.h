// How a picture stands on the screen and in the delivered image. This file reduces the person's
// choice (two mirrors and a number of quarter turns) to an `Orientation`, and moves rectangles and
// points between source and displayed coordinates. `oriented_rows.h` does the same with pixels.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace qm {

// What to do with a source picture, in this order: mirror left-right, mirror top-bottom, then turn
// a quarter clockwise, which exchanges width and height.
struct Orientation {
    bool mirrorX = false;
    bool mirrorY = false;
    bool swapAxes = false;

    bool IsIdentity() const { return !mirrorX && !mirrorY && !swapAxes; }
    bool operator==(const Orientation&) const = default;
};

// The choice as the person makes it and as frames store it: the source is turned clockwise first,
// then the turned picture is mirrored.
struct OrientationChoice {
    bool mirrorH = false;
    bool mirrorV = false;
    int rotation = 0;  // quarter turns clockwise, 0 to 3

    bool operator==(const OrientationChoice&) const = default;
};

Orientation ReduceOrientation(const OrientationChoice& choice);
// What brings a displayed picture back to where the source stands.
Orientation InverseOrientation(Orientation orientation);

// Exchanges width and height; the top left corner stays.
void SwapRectSize(RECT& rect);
// Reflects at the main diagonal: exchanges left with top and width with height.
void TransposeRect(RECT& rect);
// The box of a turned text: 1 a quarter turn anticlockwise about the top right corner, 2 a half
// turn about the bottom right corner, 3 a quarter turn clockwise about the bottom left corner.
void PlaceRectForQuarterTurns(RECT& rect, int turns);

// From source to displayed coordinates and back. `bounds` is the extent of the source picture in
// either direction; the displayed extent keeps its top left corner.
void MirrorRectInBounds(RECT& rect, const RECT& bounds, Orientation orientation);
void UnmirrorRectInBounds(RECT& rect, const RECT& bounds, Orientation orientation);
// The same for the pixel at `point`.
void MirrorPointInBounds(POINT& point, const RECT& bounds, Orientation orientation);
void UnmirrorPointInBounds(POINT& point, const RECT& bounds, Orientation orientation);

}  // namespace qm
