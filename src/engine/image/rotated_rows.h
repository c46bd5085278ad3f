// Turns pixels and points by any angle, for frames that are straightened. `TurnedRows`
// straightens finished images with it.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

// Where the rows of `RotateRowsAnyAngle` lie in their whole images.
struct RotatedTile {
    POINT centre;             // of the rotation, in coordinates of the turned image
    POINT offset;             // from the turned to the unturned image
    POINT sourceOrigin;       // first pixel of the source rows in the unturned image
    POINT destinationOrigin;  // first pixel of the destination rows in the turned image
    float angle = 0;          // radians; positive turns the picture clockwise
    // Pixels across for each one down, where both images are stretched.
    float aspect = 1;
};

// Fills `area` (in coordinates of the turned image, cut to the destination rows) from the source
// rows by bilinear interpolation in steps of 1/16 pixel. Positions outside the source take its
// nearest border. Planes from `interpolatedPlanes` on are copied from the nearest upper left pixel;
// -1 interpolates all.
template <class Sample>
void RotateRowsAnyAngle(const Rows<const Sample>& source, const Rows<Sample>& destination,
                        const RotatedTile& tile, RECT area, int interpolatedPlanes = -1);

// The place in the unturned image that belongs to `point` of an image turned by `angle` (radians)
// about `centre`, moved by `offset`.
POINT RotatePointAboutCentre(POINT point, POINT centre, POINT offset, float angle);

// Direction from the second point to the first in radians: 0 downwards, pi/2 to the right, from
// above -pi/2 up to 3 pi/2.
double PointPairAngle(double x1, double y1, double x2, double y2);
double PointPairAngleDegrees(double x1, double y1, double x2, double y2);
// Turns a point about a centre by an angle in degrees, anticlockwise on the screen.
void RotatePointByDegrees(double& x, double& y, double degrees, double centreX, double centreY);

}  // namespace qm
