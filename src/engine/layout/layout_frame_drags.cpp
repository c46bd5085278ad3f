#include "engine/layout/layout_frame_drags.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

DoublePoint Corner(const DoubleRect& rect, bool right, bool bottom) {
    return {right ? rect.x + rect.width : rect.x, bottom ? rect.y + rect.height : rect.y};
}

DoubleRect Grown(const DoubleRect& rect, double by) {
    return {rect.x - by, rect.y - by, rect.width + 2 * by, rect.height + 2 * by};
}

bool MovesLeft(LayoutFrameHandle handle) {
    return handle == LayoutFrameHandle::kTopLeft || handle == LayoutFrameHandle::kLeft ||
           handle == LayoutFrameHandle::kBottomLeft;
}
bool MovesTop(LayoutFrameHandle handle) {
    return handle == LayoutFrameHandle::kTopLeft || handle == LayoutFrameHandle::kTop ||
           handle == LayoutFrameHandle::kTopRight;
}
bool MovesWidth(LayoutFrameHandle handle) {
    return handle != LayoutFrameHandle::kTop && handle != LayoutFrameHandle::kBottom;
}
bool MovesHeight(LayoutFrameHandle handle) {
    return handle != LayoutFrameHandle::kLeft && handle != LayoutFrameHandle::kRight;
}

bool KeepsProportions(const LayoutFrame& frame, bool isOtherWay) {
    if (frame.IsSlot() && frame.linkedLayer != 0) return true;
    const bool keeps = frame.IsPicture() && !frame.croppingMode;
    return keeps != isOtherWay;
}

// Brings a rectangle into the bounds by moving its edges towards its middle on both sides alike.
DoubleRect ShrinkAboutMiddle(const DoubleRect& rect, const DoubleRect& bounds,
                             bool keepsProportions) {
    const DoublePoint middle = GetRectCenter(rect);
    const double room[] = {2 * std::min(middle.x - bounds.x, bounds.x + bounds.width - middle.x),
                           2 * std::min(middle.y - bounds.y, bounds.y + bounds.height - middle.y)};
    double factorX = room[0] > 0 ? std::min(1.0, room[0] / rect.width) : 1;
    double factorY = room[1] > 0 ? std::min(1.0, room[1] / rect.height) : 1;
    if (keepsProportions) factorX = factorY = std::min(factorX, factorY);
    return CenterOn({0, 0, rect.width * factorX, rect.height * factorY}, rect);
}

// In the axes of the frame before it is turned.
DoubleRect DragEdges(const DoubleRect& old, LayoutFrameHandle handle, DoublePoint mouse,
                     bool keepsProportions, bool isSymmetric) {
    const bool left = MovesLeft(handle), top = MovesTop(handle);
    const DoublePoint anchor = isSymmetric ? GetRectCenter(old) : Corner(old, left, top);
    const double sides = isSymmetric ? 2 : 1;
    // A corner that is dragged past the anchor stops there.
    double width = std::max(0.0, left ? anchor.x - mouse.x : mouse.x - anchor.x) * sides;
    double height = std::max(0.0, top ? anchor.y - mouse.y : mouse.y - anchor.y) * sides;
    if (keepsProportions) {
        const double aspect = old.width / old.height;
        if (!MovesWidth(handle) || (MovesHeight(handle) && height * aspect > width)) {
            width = height * aspect;
        } else {
            height = width / aspect;
        }
    } else {
        if (!MovesWidth(handle)) width = old.width;
        if (!MovesHeight(handle)) height = old.height;
    }
    if (isSymmetric) return CenterOn({0, 0, width, height}, old);
    return {left ? anchor.x - width : anchor.x, top ? anchor.y - height : anchor.y, width, height};
}

// Turns what is linked to a frame with it, about the middle of the frame.
void TurnPartner(PageLayout& layout, const LayoutFrame& frame, double degrees) {
    LayoutFrame* const partner = layout.LinkedFrameOf(frame);
    if (!partner) return;
    const DoublePoint old = GetRectCenter(partner->pageRectMm);
    const DoublePoint now = TurnAbout(old, GetRectCenter(frame.pageRectMm), degrees);
    Offset(*partner, now.x - old.x, now.y - old.y);
    partner->angle = NormalizeAngle(partner->angle + degrees);
}

// Moves `start` so that a length covers the part from `from` to `to`.
double Covering(double start, double length, double from, double to) {
    return std::clamp(start, std::min(to - length, from), from);
}

ShownPixels GetShownPixels(const LayoutFrame& frame) {
    const DoubleRect& picture = frame.pictureRectMm;
    if (!frame.IsPicture() || picture.width <= 0 || picture.height <= 0) return {};
    return {frame.pageRectMm.width / picture.width * frame.pictureSize.cx,
            frame.pageRectMm.height / picture.height * frame.pictureSize.cy};
}

LayoutFrameHandle HitTestHandles(const DoubleRect& rect, double angle, DoublePoint mouse,
                                 const HandleSizes& sizes) {
    const DoublePoint point = TurnAbout(mouse, GetRectCenter(rect), -angle);
    const auto around = [&](DoublePoint corner) {
        return IsPointInRect(point, Grown({corner.x, corner.y, 0, 0}, sizes.corner));
    };
    if (around(Corner(rect, false, false))) return LayoutFrameHandle::kTopLeft;
    if (around(Corner(rect, true, false))) return LayoutFrameHandle::kTopRight;
    if (around(Corner(rect, false, true))) return LayoutFrameHandle::kBottomLeft;
    if (around(Corner(rect, true, true))) return LayoutFrameHandle::kBottomRight;
    const auto alongRow = [&](double y) {
        return IsPointInRect(point, {rect.x, y - sizes.edge, rect.width, 2 * sizes.edge});
    };
    const auto alongColumn = [&](double x) {
        return IsPointInRect(point, {x - sizes.edge, rect.y, 2 * sizes.edge, rect.height});
    };
    if (alongRow(rect.y)) return LayoutFrameHandle::kTop;
    if (alongRow(rect.y + rect.height)) return LayoutFrameHandle::kBottom;
    if (alongColumn(rect.x)) return LayoutFrameHandle::kLeft;
    if (alongColumn(rect.x + rect.width)) return LayoutFrameHandle::kRight;
    if (IsPointInRect(point, Grown(rect, sizes.outside))) return LayoutFrameHandle::kInside;
    if (around({rect.x + rect.width + sizes.turn, rect.y + rect.height / 2}))
        return LayoutFrameHandle::kTurn;
    return LayoutFrameHandle::kNone;
}

}  // namespace

// --- Under the mouse ------------------------------------------------------------------------

HandleSizes HandleSizesAt(double mmPerUnit) {
    return {10 * mmPerUnit, 5 * mmPerUnit, 2 * mmPerUnit, 20 * mmPerUnit};
}

DoublePoint TurnHandlePoint(const LayoutFrame& frame, const HandleSizes& sizes) {
    const DoubleRect& rect = frame.pageRectMm;
    return TurnAbout({rect.x + rect.width + sizes.turn, rect.y + rect.height / 2},
                     GetRectCenter(rect), frame.angle);
}

PageHit HitTestFrames(const PageLayout& layout, int page, DoublePoint point,
                      const HandleSizes& sizes,
                      const std::function<bool(const LayoutFrame&)>& takes) {
    for (const bool onlyTurning : {true, false}) {
        for (auto frame = layout.frames.rbegin(); frame != layout.frames.rend(); ++frame) {
            if (frame->page != page || (takes && !takes(*frame))) continue;
            const LayoutFrameHandle handle =
                HitTestHandles(frame->pageRectMm, frame->angle, point, sizes);
            const bool isTurning = handle == LayoutFrameHandle::kTurn && frame->isSelected;
            const bool isOther =
                handle != LayoutFrameHandle::kNone && handle != LayoutFrameHandle::kTurn;
            if (onlyTurning ? isTurning : isOther) return {frame->layerNumber, handle};
        }
    }
    return {};
}

// --- Drags ----------------------------------------------------------------------------------

void ResizeFrame(PageLayout& layout, uint32_t number, LayoutFrameHandle handle, DoublePoint mouse,
                 const ResizeRules& rules) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame || frame->pageRectMm.width <= 0 || frame->pageRectMm.height <= 0) return;
    const DoubleRect old = frame->pageRectMm;
    const DoublePoint middle = GetRectCenter(old);
    const bool keepsProportions = KeepsProportions(*frame, rules.isOtherWay);
    DoubleRect rect = DragEdges(old, handle, TurnAbout(mouse, middle, -frame->angle),
                                keepsProportions, rules.isSymmetric);
    if (rect.width < rules.leastSize || rect.height < rules.leastSize) return;
    if (rules.isSymmetric) rect = ShrinkAboutMiddle(rect, rules.bounds, keepsProportions);
    // What cuts a picture shows nothing beyond it.
    const bool cuts = frame->IsPicture() && !keepsProportions;
    if (cuts) ClipDoubleRect(rect, frame->pictureRectMm);
    // A turned frame turns about its new middle; moving that keeps the corner opposite the mouse
    // where it is.
    const DoublePoint newMiddle = GetRectCenter(rect);
    const DoublePoint turned = TurnAbout(newMiddle, middle, frame->angle);
    const double dx = turned.x - newMiddle.x, dy = turned.y - newMiddle.y;
    DoubleRect picture = frame->pictureRectMm;
    SetRectWithPartner(layout, number, {rect.x + dx, rect.y + dy, rect.width, rect.height});
    if (!cuts) return;
    // The picture keeps its size and place.
    picture.x += dx;
    picture.y += dy;
    frame->pictureRectMm = picture;
}

void TurnFrameTo(PageLayout& layout, uint32_t number, DoublePoint mouse, bool inSteps) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return;
    const DoublePoint middle = GetRectCenter(frame->pageRectMm);
    double angle = std::atan2(mouse.y - middle.y, mouse.x - middle.x) * 180 / std::numbers::pi;
    angle = NormalizeAngle(angle);
    constexpr double kStep = 45;
    if (inSteps) angle = std::floor((angle + kStep / 2) / kStep) * kStep;
    const double turn = angle - frame->angle;
    frame->angle = NormalizeAngle(angle);
    TurnPartner(layout, *frame, turn);
}

void PanPicture(LayoutFrame& frame, double dx, double dy) {
    const DoublePoint move = TurnAbout({dx, dy}, {}, -frame.angle);
    const DoubleRect& hole = frame.pageRectMm;
    DoubleRect& picture = frame.pictureRectMm;
    picture.x = Covering(picture.x + move.x, picture.width, hole.x, hole.x + hole.width);
    picture.y = Covering(picture.y + move.y, picture.height, hole.y, hole.y + hole.height);
}

bool IsCropped(const LayoutFrame& frame) {
    return frame.IsPicture() && frame.pictureRectMm != frame.pageRectMm;
}

// --- Resolution -----------------------------------------------------------------------------

ShownPixels GetUprightPixels(const LayoutFrame& frame) {
    const ShownPixels pixels = GetShownPixels(frame);
    return frame.uprightTurns % 2 != 0 ? ShownPixels{pixels.height, pixels.width} : pixels;
}

int GetPrintResolution(const LayoutFrame& frame) {
    const ShownPixels pixels = GetShownPixels(frame);
    const DoubleRect& rect = frame.pageRectMm;
    if (pixels.width <= 0 || pixels.height <= 0 || rect.width <= 0 || rect.height <= 0) return 0;
    return static_cast<int>(
        std::lround(std::min(pixels.width / rect.width, pixels.height / rect.height) * kMmPerInch));
}

void SetPrintResolution(PageLayout& layout, uint32_t number, double resolution) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame || !frame->IsPicture() || resolution <= 0) return;
    const double mmPerDot = kMmPerInch / resolution;
    const DoubleRect hole = frame->pageRectMm;
    if (!frame->croppingMode) {
        const ShownPixels pixels = GetShownPixels(*frame);
        if (pixels.width <= 0 || pixels.height <= 0) return;
        const DoubleRect rect =
            CenterOn({0, 0, pixels.width * mmPerDot, pixels.height * mmPerDot}, hole);
        SetRectWithPartner(layout, number, rect);
        return;
    }
    // What lies under the middle of the frame stays there.
    const DoubleRect old = frame->pictureRectMm;
    if (old.width <= 0 || old.height <= 0) return;
    const DoublePoint middle = GetRectCenter(hole);
    double width = frame->pictureSize.cx * mmPerDot;
    double height = frame->pictureSize.cy * mmPerDot;
    const double missing = std::max({1.0, hole.width / width, hole.height / height});
    width *= missing;
    height *= missing;
    frame->pictureRectMm = {middle.x - width * (middle.x - old.x) / old.width,
                            middle.y - height * (middle.y - old.y) / old.height, width, height};
    PanPicture(*frame, 0, 0);
}

}  // namespace qm
