// A quad is a four-cornered area in image coordinates: a frame that may be turned, a detected film
// frame or the outline of a calibration target. Frame overlay, detection and measuring build and
// test quads here; the integer outlines of the automatic detection are in
// base/geometry/polygon_kit.h.
#pragma once

#include <array>
#include <optional>

#include "engine/base/math/matrix.h"

namespace qm {

// Corners left-top, right-top, right-bottom, left-bottom. All zero counts as no quad.
using DoubleQuad = std::array<DoublePoint, 4>;

bool IsQuadZero(const DoubleQuad& quad);
void ReverseQuadPoints(DoubleQuad& quad);
DoubleQuad RotateQuad(const DoubleQuad& quad, double angle, const DoublePoint& centre);
// `turn` moves every corner one slot on.
DoubleQuad QuadFromRect(const DoubleRect& rect, bool mirrorX = false, bool mirrorY = false,
                        bool turn = false);
DoubleRect QuadBounds(const DoubleQuad& quad);
DoublePoint QuadCentroid(const DoubleQuad& quad);

// Edges count as inside. `otherWinding` is for quads whose corners run the other way round.
bool IsPointInQuad(const DoublePoint& point, const DoubleQuad& quad, bool otherWinding = false);

// Maps the unit square onto a quad.
struct QuadTransform {
    Affine2D map;        // exact for corners 0, 1 and 3
    DoublePoint origin;  // of the unit square
    DoublePoint axis1;
    DoublePoint axis2;
    DoublePoint residual;  // what corner 2 lacks
};
// Nothing when corners 0, 1 and 3 lie on one line.
std::optional<QuadTransform> TransformQuad(const DoubleQuad& quad);
void MapPointsThroughQuad(const QuadTransform& transform, DoubleQuad& points);

// The turned rectangle that fits a quad best.
struct OrientedBounds {
    DoubleQuad corners;
    DoubleRect rect;   // before it is turned about its centre
    double angle = 0;  // radians, within an eighth of a turn
};
OrientedBounds OrientedBoundsOfQuad(const DoubleQuad& quad);

// Positive on the side to which the line turns clockwise on the screen. The plain distance when
// both points of the line coincide.
double SignedDistanceToLine(const DoublePoint& point, const DoublePoint& from,
                            const DoublePoint& to);

}  // namespace qm
