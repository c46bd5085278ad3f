// Geometry of frames, turned or not: keeping them inside the image, finding the handle under the
// mouse, moving and fitting turned rectangles. Frame lists, the frame overlay and the mouse
// handling use it. Image units are inches from the top-left corner; angles are radians.
#pragma once

#include "engine/base/geometry/double_rect.h"
#include "platform/base/types.h"

namespace qm {

struct FrameSettings;

// Fine rotations beyond a full turn come from damaged records.
constexpr float kLargestFineRotation = 6.3f;

// Keeps the rectangle inside an image of this size and at least 1 % of it wide and high. True when
// it changed. Without an image (size 0) nothing happens.
bool ClampFrameRect(DoubleRect& rect, double imageWidth, double imageHeight);
// Turns the fine rotation off and makes both copies of the rectangle equal to it.
void ResetFrameRotation(FrameSettings& frame);
void ResetFrameRect(FrameSettings& frame, double imageWidth, double imageHeight);
// Line art and scans with their infrared channel are delivered as they lie, so their frames are
// never turned.
bool CanBeTurned(const FrameSettings& frame);
// Sets such a frame upright.
void StraightenWhereNeeded(FrameSettings& frame);
// Brings a frame to an image whose inches have other lengths: it covers the same pixels and becomes
// as many as before. The factors are above 0.
void StretchFrame(FrameSettings& frame, double factorX, double factorY);

// Bounding box of the rectangle turned about its centre.
RECT RotateIntRect(const RECT& rect, double angle);
DoubleRect RotateFrameRect(const DoubleRect& rect, double angle);
// Anticlockwise from the right, in [0, 2 pi).
double AngleFromRectCentre(const POINT& point, const RECT& rect);

// Handles of a frame, clockwise from the top-left corner; 0 is none.
enum FrameHandle {
    kNoHandle,
    kTopLeft,
    kTop,
    kTopRight,
    kRight,
    kBottomRight,
    kBottom,
    kBottomLeft,
    kLeft
};

// With locked proportions the corners reach a quarter of the way along the edges.
FrameHandle HitTestFrameHandles(const RECT& rect, const POINT& point, bool proportionLock);

// In the following, `angle` is how far a frame is turned clockwise on the screen, see
// `PreviewAngle`. Edges count as inside.
bool PointInRotatedFrame(const RECT& rect, const POINT& point, double angle);
FrameHandle HitTestRotatedFrameHandles(const RECT& rect, const POINT& point, double angle,
                                       bool proportionLock);
// Where the frame is gripped to turn it: mark 1 top, 2 right, 3 bottom, 4 left.
POINT RotationHandlePosition(const RECT& rect, int mark, double angle);
bool HitTestRotationHandles(const RECT& rect, const POINT& point, double angle,
                            const FrameSettings& frame);
// A mirrored preview shows every turn the other way round.
double PreviewAngle(double angle, bool mirrorX, bool mirrorY);

// Brings a frame and its angle into an eighth of a turn; the sides change places where needed.
void NormalizeFrameRotation(DoubleRect& rect, double& angle);
// Moves the rectangle so that this corner, turned anticlockwise about its centre, lies on the
// point.
void PlaceRotatedFrameByCornerD(DoubleRect& rect, const DoublePoint& point, FrameHandle corner,
                                double angle);
// Makes the size as small as needed for a frame with its top-left corner at `anchor`, turned
// anticlockwise, to stay inside the bounds to the right and below.
void FitRotatedFrameScale(const DoublePoint& anchor, double& width, double& height, double angle,
                          const DoubleRect& bounds);

}  // namespace qm
