// The polygon kit: outlines and frames on a preview as lists of whole pixels, and the geometry that
// turns one into the other. Frame and target detection build their candidates with it; crop tools,
// histograms and calibration use the same operations. x grows to the right and y downwards; angles
// are radians and turn clockwise on the screen.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/base/types.h"

namespace qm {

// Polygons are closed: their last point connects to the first.
using PointList = std::vector<POINT>;
// A frame on the preview is a list of exactly four points: left-top, right-top, right-bottom,
// left-bottom. Functions that take a quad refuse lists of another length.
using QuadList = std::vector<PointList>;

double DistanceTo(const POINT& a, const POINT& b);
// Direction in degrees, 0 right, 90 down. Only good for ordering: a little off between the
// quarters.
float GetPointPairAngle(const POINT& from, const POINT& to);

// The last column and row count as inside the result, so a single point has width 0. Empty for
// none.
RECT GetPolygonBounds(std::span<const POINT> polygon, const POINT& offset = {});
POINT GetPolygonCentroid(std::span<const POINT> polygon);
// 1 inside, 0 on an edge where that can be told, -1 outside.
int LocatePointInPolygon(std::span<const POINT> polygon, const POINT& point);
// An overlap test: also true when `a` only reaches into `b` with a corner.
bool IsPolygonInsidePolygon(std::span<const POINT> a, std::span<const POINT> b);
// Moves every point by 2 * fraction of its way to the centroid, outwards when negative. Nothing
// happens above 0.5.
void ScalePolygonAboutCentroid(PointList& polygon, double fraction);

POINT RotatePointAbout(const POINT& centre, const POINT& point, float angle, float scale = 1);
// About the centroid unless a centre is given.
PointList RotatePolygon(std::span<const POINT> polygon, float angle,
                        std::optional<POINT> centre = {});

struct OrientedRectangle {
    PointList upright;  // the quad turned by `angle` about its centroid, from its left-top corner
    float angle = 0;    // within an eighth of a turn
};
// Nothing for a list that is no quad or whose corners coincide.
std::optional<OrientedRectangle> FindOrientedRectangle(std::span<const POINT> quad);

PointList MakeQuadFromRect(const RECT& rect, const POINT& origin = {});

// First and last pixel of a turned frame in one row.
struct PixelSpan {
    int32_t first = 0;
    int32_t last = 0;
};
std::optional<PixelSpan> GetQuadSpanAtRow(std::span<const POINT> quad, int32_t row);
// Puts the corners into clockwise order, from the same first corner on.
void MakeClockwise(PointList& quad);
// Moves every side outwards, or inwards when negative. False for no quad.
bool InflateQuad(PointList& quad, int32_t pixels);

// Fewer than three points come back as they are.
PointList GetConvexHull(std::span<const POINT> points);
// Keeps the ends and every point that is farther than `tolerance` pixels from the line it would lie
// on.
PointList SimplifyPolyline(std::span<const POINT> line, float tolerance);
// The smallest rectangle with one side along an edge of the convex polygon; empty when it has no
// area.
PointList FindMinimumAreaRectangle(std::span<const POINT> polygon);

}  // namespace qm
