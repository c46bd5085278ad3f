/*
 * Turns mouse points on the shown preview into new frame settings. Points are kept on the preview
 * and converted to image coordinates, where the frame is worked out as an upright rectangle plus
 * an angle about its centre. Resizing, turning and copying end in `PlaceFrame`, which derives the
 * surrounding box from those two; a move only shifts the rectangles that are there. Resizing first
 * finds the corner that stays, then a size, which the scale range and the image edges limit in
 * that order. The current image is read only for the range of scales, which the caller passes on
 * to `ResizeFrame`.
 */
#include "engine/session/frame_drags.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/base/geometry/rects.h"
#include "engine/base/math/matrix.h"
#include "engine/frames/frame_hits.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"

namespace qm {
namespace {

constexpr int kSmallestSide = 10;       // pixels that a resized frame keeps
constexpr int kSmallestNewFrame = 6;    // pixels that a new frame needs
constexpr double kSmallestPart = 0.01;  // of the image, see `ClampFrameRect`
// Lets an edge that a calculation puts a hair outside the image still count as lying on its
// border.
constexpr double kRounding = 1e-9;      // inches

// Edges lie between pixels, so the point may also be on the far edges.
POINT KeepOnPreview(const PreviewGeometry& preview, POINT shown) {
    // `area` has the sides of the unturned preview, while the point is on the turned one, so a
    // quarter turn swaps them before the point is limited.
    RECT area = preview.area;
    if (preview.orientation.swapAxes) SwapRectSize(area);
    return {std::clamp(shown.x, area.left, area.right), std::clamp(shown.y, area.top, area.bottom)};
}

DoublePoint ToImage(const PreviewGeometry& preview, POINT shown) {
    return PreviewPointToImage(preview, KeepOnPreview(preview, shown));
}

bool MovesRight(FrameHandle handle) {
    return handle == kTopRight || handle == kRight || handle == kBottomRight;
}
bool MovesLeft(FrameHandle handle) {
    return handle == kTopLeft || handle == kLeft || handle == kBottomLeft;
}
bool MovesUp(FrameHandle handle) {
    return handle == kTopLeft || handle == kTop || handle == kTopRight;
}
bool MovesDown(FrameHandle handle) {
    return handle == kBottomLeft || handle == kBottom || handle == kBottomRight;
}

// How a frame grows out of the corner that a drag leaves alone: along its own sides, which may be
// turned on the image.
struct Growth {
    FrameHandle fixedCorner;
    DoublePoint from;    // the place of that corner
    DoublePoint across;  // towards the other end of its width, length 1
    DoublePoint down;    // and of its height
};

// A corner handle leaves the opposite corner alone. An edge handle has two corners that stay, and
// the left or top one is taken: dragging the right edge holds the top left corner, dragging the
// top edge the bottom left one.
Growth GrowthOf(const FrameSettings& frame, FrameHandle handle) {
    const bool left = !MovesLeft(handle);  // the fixed corner
    const bool top = !MovesUp(handle);
    const DoubleRect& rect = frame.unrotatedRect;
    const double angle = frame.fineRotation;
    const DoublePoint corner{left ? rect.x : rect.x + rect.width,
                             top ? rect.y : rect.y + rect.height};
    const double signX = left ? 1 : -1;
    const double signY = top ? 1 : -1;
    // y grows downwards, so an anticlockwise angle makes the width of a frame held at its left run
    // towards (cos, -sin). At 90 degrees that is (0, -1), straight up. The signs turn both
    // directions round when the right or bottom corner is held.
    return {top ? (left ? kTopLeft : kTopRight) : (left ? kBottomLeft : kBottomRight),
            angle == 0 ? corner : RotatePoint2D(corner, -angle, GetRectCenter(rect)),
            {signX * std::cos(angle), -signX * std::sin(angle)},
            {signY * std::sin(angle), signY * std::cos(angle)}};
}

double Product(const DoublePoint& a, const DoublePoint& b) { return a.x * b.x + a.y * b.y; }

struct FrameSize {
    double width;
    double height;
};

// How far, from 0 to 1, the frame can go from one size to the other inside an image.
double ShareInside(const Growth& growth, const FrameSize& from, const FrameSize& to,
                   const PreviewGeometry& preview) {
    // The three corners that can move. The fixed one is the same for both sizes and needs no test.
    const auto corners = [&](const FrameSize& size) {
        const DoublePoint across = growth.from + growth.across * size.width;
        const DoublePoint down = growth.down * size.height;
        return std::array{across, growth.from + down, across + down};
    };
    double share = 1;
    // Corners move in a straight line while the size changes, so the share is a simple proportion:
    // from 80 to 120 with the edge at 100 gives 0.5. A corner that starts at the edge and would go
    // beyond it gives 0. The left and top edges use the same test with the signs reversed.
    const auto limit = [&share](double start, double end, double edge) {
        if (end <= edge + kRounding) return;
        share = std::min(share, start >= edge ? 0 : (edge - start) / (end - start));
    };
    const auto starts = corners(from);
    const auto ends = corners(to);
    for (size_t i = 0; i < starts.size(); ++i) {
        limit(starts[i].x, ends[i].x, preview.imageWidth);
        limit(starts[i].y, ends[i].y, preview.imageHeight);
        limit(-starts[i].x, -ends[i].x, 0);
        limit(-starts[i].y, -ends[i].y, 0);
    }
    return share;
}

// The factor for a size whose scale becomes its inverse.
double LimitFactor(double factor, float scale, const ScaleRange& scales) {
    if (!(scale > 0)) return factor;
    return std::clamp<double>(factor, scale / scales.highest, scale / scales.lowest);
}

}  // namespace

// The one place that keeps the angle and the three rectangles in step. The box is computed from
// the angle as stored, in float, so that it matches what is read back later.
void PlaceFrame(FrameSettings& frame, const DoubleRect& unrotated, double angle) {
    frame.fineRotation = static_cast<float>(angle);
    frame.unrotatedRect = unrotated;
    frame.frameRect = frame.rotationBaseRect = RotateFrameRect(unrotated, frame.fineRotation);
}

FrameSettings MoveFrame(const FrameSettings& start, const PreviewGeometry& preview, POINT from,
                        POINT to) {
    const DoublePoint way = ToImage(preview, to) - ToImage(preview, from);
    const DoubleRect& box = start.frameRect;
    // The surrounding box is what has to stay inside, as a turned frame reaches beyond its upright
    // rectangle. A box larger than the image goes to 0; without the inner maximum the limits of
    // the clamp would be in the wrong order.
    const double x = std::clamp(box.x + way.x, 0.0, std::max(0.0, preview.imageWidth - box.width));
    const double y =
        std::clamp(box.y + way.y, 0.0, std::max(0.0, preview.imageHeight - box.height));
    FrameSettings frame = start;
    // Moves by what the box really went, not by the way of the mouse. With a box 4 wide at 5 on an
    // image 10 wide, a way of 3 ends at 6, so the rectangle moves by 1.
    frame.unrotatedRect.x += x - box.x;
    frame.unrotatedRect.y += y - box.y;
    frame.frameRect.x = x;
    frame.frameRect.y = y;
    frame.rotationBaseRect = frame.frameRect;
    return frame;
}

// Without steps or a resolution the default range applies. Neither limit goes below 1, which also
// keeps `LimitFactor` from dividing by zero.
ScaleRange AllowedFrameScales(const FrameSettings& frame) {
    const std::vector<int32_t>& steps = gCurrentImage.resolutionSteps;
    if (steps.empty() || frame.inputResolution <= 0) return {};
    const float resolution = frame.inputResolution;
    const float lowest = steps.front() * kMinimumScalePercent / resolution;
    const float highest = steps.back() * MaximumScalePercent(gCurrentImage) / resolution;
    return {std::max(1.0F, lowest), std::max(1.0F, highest)};
}

FrameSettings ResizeFrame(const FrameSettings& start, const PreviewGeometry& preview,
                          FrameHandle shownHandle, POINT to, const FrameSizeLocks& locks,
                          const ScaleRange& scales) {
    const FrameHandle handle = HandleOnImage(shownHandle, preview.orientation);
    const DoubleRect& old = start.unrotatedRect;
    const DoubleRect visible = preview.VisiblePart();
    const double areaWidth = GetRectWidth(preview.area);
    const double areaHeight = GetRectHeight(preview.area);
    if (handle == kNoHandle || !(old.width > 0) || !(old.height > 0) || areaWidth <= 0 ||
        areaHeight <= 0) {
        return start;
    }
    const Growth growth = GrowthOf(start, handle);
    const DoublePoint way = ToImage(preview, to) - growth.from;
    const bool changesWidth = MovesLeft(handle) || MovesRight(handle);
    const bool changesHeight = MovesUp(handle) || MovesDown(handle);
    // Pixels become image units through the visible part, so zooming in allows smaller frames.
    // With 5 inches shown on 500 pixels, 10 pixels are 0.1 inch; on an image 8 inches wide that
    // outweighs the hundredth part, 0.08.
    const FrameSize smallest{
        std::max(kSmallestSide * visible.width / areaWidth, kSmallestPart * preview.imageWidth),
        std::max(kSmallestSide * visible.height / areaHeight, kSmallestPart * preview.imageHeight)};
    FrameSize size{old.width, old.height};
    // Only the part of the way along the frame's own side counts. Past the fixed corner the
    // product is negative and the smallest size takes over, so a frame never flips over.
    if (changesWidth) size.width = std::max(smallest.width, Product(way, growth.across));
    if (changesHeight) size.height = std::max(smallest.height, Product(way, growth.down));

    const bool keepsOutput = locks.outputWidth || locks.outputHeight;
    const bool isCorner = changesWidth && changesHeight;
    const bool scalesX = locks.outputWidth || (locks.equalScales && isCorner);
    const bool scalesY = locks.outputHeight || (locks.equalScales && isCorner);
    if (keepsOutput && isCorner) {
        // The proportions stay; the width on the screen decides.
        double factor =
            preview.orientation.swapAxes ? size.height / old.height : size.width / old.width;
        // One factor serves both sides, so it must be large enough for the one that reaches its
        // minimum first. The scale limits come after this and win over the minimum.
        factor = std::max({factor, smallest.width / old.width, smallest.height / old.height});
        if (scalesX) factor = LimitFactor(factor, start.scaleX, scales);
        if (scalesY) factor = LimitFactor(factor, start.scaleY, scales);
        size = {old.width * factor, old.height * factor};
    } else if (keepsOutput && changesWidth && scalesX) {
        size.width = old.width * LimitFactor(size.width / old.width, start.scaleX, scales);
    } else if (keepsOutput && changesHeight && scalesY) {
        size.height = old.height * LimitFactor(size.height / old.height, start.scaleY, scales);
    }
    // Both sides go the same share of the way from the old size, so proportions kept above
    // survive, and the factor stays between 1 and the one already limited.
    const double share = ShareInside(growth, {old.width, old.height}, size, preview);
    if (share < 1) {
        size = {old.width + share * (size.width - old.width),
                old.height + share * (size.height - old.height)};
    }

    DoubleRect rect{old.x, old.y, size.width, size.height};
    // A frame turns about its centre, and a new size moves that centre. The old x and y therefore
    // no longer fit, and the place is found anew from the fixed corner.
    PlaceRotatedFrameByCornerD(rect, growth.from, growth.fixedCorner, start.fineRotation);
    // Not for a turned frame, whose upright rectangle may rightly leave the image. One of 6 by 2,
    // turned by 90 degrees about x = 1, covers 0 to 2 but starts at -2 when upright.
    if (start.fineRotation == 0) ClampFrameRect(rect, preview.imageWidth, preview.imageHeight);
    FrameSettings frame = start;
    PlaceFrame(frame, rect, start.fineRotation);
    // Without a locked output size the scales stay, and `equalScales` alone changes nothing.
    if (!keepsOutput) return frame;

    // Taken from the final size, after all limits, so that width times scale stays the same: from
    // 4 to 5 inches a scale of 100 becomes 80.
    const auto byWidth = static_cast<float>(old.width / size.width);
    const auto byHeight = static_cast<float>(old.height / size.height);
    if (changesWidth && scalesX) frame.scaleX *= byWidth;
    if (changesHeight && scalesY) frame.scaleY *= byHeight;
    // When one edge is dragged, the other scale follows to stay equal, unless its output size is
    // locked as well.
    if (locks.equalScales && !isCorner) {
        if (changesWidth && locks.outputWidth && !locks.outputHeight) frame.scaleY *= byWidth;
        if (changesHeight && locks.outputHeight && !locks.outputWidth) frame.scaleX *= byHeight;
    }
    return frame;
}

std::optional<FrameSettings> TurnFrame(const FrameSettings& start, const PreviewGeometry& preview,
                                       POINT from, POINT to, bool snap) {
    constexpr double kEighthTurn = std::numbers::pi / 4;
    const RECT box = ImageRectToPreviewRect(preview, start.frameRect);
    const Orientation& shown = preview.orientation;
    // A single mirror reverses the sense of the turn.
    const double turned =
        PreviewAngle(AngleFromRectCentre(to, box) - AngleFromRectCentre(from, box), shown.mirrorX,
                     shown.mirrorY);
    // Brought to between minus and plus half a turn: 170 degrees turned by 30 become -160.
    // Snapping then rounds the whole angle, not the turn, so a frame at 10 degrees turned by 30
    // goes to 45.
    double angle = std::remainder(start.fineRotation + turned, 2 * std::numbers::pi);
    if (snap) angle = std::round(angle / kEighthTurn) * kEighthTurn;

    FrameSettings frame = start;
    PlaceFrame(frame, start.unrotatedRect, angle);
    const DoubleRect& place = frame.frameRect;
    const bool fits = place.x >= -kRounding && place.y >= -kRounding &&
                      place.x + place.width < preview.imageWidth &&
                      place.y + place.height < preview.imageHeight;
    return fits ? std::optional(frame) : std::nullopt;
}

// Rectangle and angle are changed together, since the same place has several descriptions: a
// quarter turn more, with width and height swapped about the same centre. The box has to be
// derived again afterwards.
void FinishTurn(FrameSettings& frame) {
    DoubleRect rect = frame.unrotatedRect;
    double angle = frame.fineRotation;
    NormalizeFrameRotation(rect, angle);
    PlaceFrame(frame, rect, angle);
}

std::optional<DoubleRect> DrawFrameArea(const PreviewGeometry& preview, POINT from, POINT to) {
    from = KeepOnPreview(preview, from);
    to = KeepOnPreview(preview, to);
    // The corners may come in any order, so a drag up or to the left works too.
    const RECT band{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x),
                    std::max(from.y, to.y)};
    if (GetRectWidth(band) < kSmallestNewFrame || GetRectHeight(band) < kSmallestNewFrame)
        return {};
    DoubleRect area = PreviewRectToImageRect(preview, band);
    // The test in pixels isn't enough on a zoomed preview. Where 1 inch of a 10 inch image fills
    // 500 pixels, 6 pixels are 0.012 inch, far below the 0.1 needed.
    if (area.width < kSmallestPart * preview.imageWidth - kRounding ||
        area.height < kSmallestPart * preview.imageHeight - kRounding) {
        return {};
    }
    ClampFrameRect(area, preview.imageWidth, preview.imageHeight);  // rounding at the far edges
    return area;
}

FrameSettings CopyFrameTo(const FrameSettings& frame, const PreviewGeometry& preview, POINT to) {
    FrameSettings copy = frame;
    copy.hasOwnName = 0;
    DoubleRect rect = frame.unrotatedRect;
    const double angle = frame.fineRotation;
    PlaceRotatedFrameByCornerD(rect, ToImage(preview, to),
                               HandleOnImage(kTopLeft, preview.orientation), angle);
    const DoubleRect bounds = preview.VisiblePart();
    DoubleRect box = RotateFrameRect(rect, angle);
    // The box of a turned frame grows in proportion to its sides, so one share does for both. A
    // box 8 wide where 4 are visible halves the frame.
    const double share = std::min({1.0, bounds.width / box.width, bounds.height / box.height});
    if (share < 1) {
        rect.width *= share;
        rect.height *= share;
        // Shrinking keeps x and y but moves the centre, so the box must be taken again before it
        // is moved inside.
        box = RotateFrameRect(rect, angle);
    }
    // Answers the distance to move, which suits the upright rectangle as well as the box. Start 7
    // and length 4 in 0 to 10 give -1.
    const auto moveInside = [](double start, double length, double from, double size) {
        return std::clamp(start, from, std::max(from, from + size - length)) - start;
    };
    rect.x += moveInside(box.x, box.width, bounds.x, bounds.width);
    rect.y += moveInside(box.y, box.height, bounds.y, bounds.height);
    PlaceFrame(copy, rect, angle);
    return copy;
}

RECT FitRotatedFrameIntoBounds(const RECT& frame, double angle, const RECT& bounds) {
    if (IsRectInside(RotateIntRect(frame, -angle), bounds)) return frame;
    const DoubleRect limits = ToDoubleRect(bounds);
    const DoubleRect whole = ToDoubleRect(frame);
    const DoubleQuad corners = RotateQuad(QuadFromRect(whole), -angle, GetRectCenter(whole));
    DoubleRect best;
    // Tries each corner as the one that stays and keeps the largest result; on a tie the earlier
    // corner wins. Corners on or outside the bounds can't hold a frame and are passed over.
    for (int i = 0; i < 4; ++i) {
        const DoublePoint& corner = corners[i];
        if (corner.x <= limits.x || corner.y <= limits.y || corner.x >= limits.x + limits.width ||
            corner.y >= limits.y + limits.height) {
            continue;
        }
        // Seen in a mirror, every corner is the top left one; a single mirror turns the other way.
        const bool mirrorX = i == 1 || i == 2;
        const bool mirrorY = i == 2 || i == 3;
        // Reflected within the bounds: from 0 to 100, a corner at 80 becomes 20. The fitting then
        // only has to deal with a top left corner.
        const DoublePoint anchor{mirrorX ? 2 * limits.x + limits.width - corner.x : corner.x,
                                 mirrorY ? 2 * limits.y + limits.height - corner.y : corner.y};
        DoubleRect fitted = whole;
        FitRotatedFrameScale(anchor, fitted.width, fitted.height,
                             PreviewAngle(angle, mirrorX, mirrorY), limits);
        if (fitted.width * fitted.height <= best.width * best.height) continue;
        // Relies on the handles being numbered round the frame with an edge between each two
        // corners, in the same order as the corners of the quad.
        PlaceRotatedFrameByCornerD(fitted, corner, FrameHandle(kTopLeft + 2 * i), angle);
        best = fitted;
    }
    const auto round = [](double value) { return static_cast<int32_t>(std::lround(value)); };
    return {round(best.x), round(best.y), round(best.x + best.width), round(best.y + best.height)};
}

}  // namespace qm
