#include "engine/frames/frame_hits.h"

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

constexpr int kReach = 4;  // pixels outside the outline that still belong to the current frame

int HalfOf(int32_t sum) { return sum / 2; }

}  // namespace

ShownFrame ShowFrame(const PreviewGeometry& preview, const FrameSettings& frame) {
    const RECT box = ImageRectToPreviewRect(preview, frame.frameRect);
    RECT rect = ImageRectToPreviewRect(preview, frame.unrotatedRect);
    const int dx = HalfOf(box.left + box.right - rect.left - rect.right);
    const int dy = HalfOf(box.top + box.bottom - rect.top - rect.bottom);
    rect = {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
    const Orientation& shown = preview.orientation;
    return {rect, PreviewAngle(-double{frame.fineRotation}, shown.mirrorX, shown.mirrorY)};
}

FrameHit HitTestFrames(FrameList& frames, const PreviewGeometry& preview, POINT shown,
                       bool proportionLock) {
    if (frames.empty()) return {};
    const ShownFrame current = ShowFrame(preview, frames.front());
    RECT reach = current.rect;
    ShrinkRect(reach, -kReach, -kReach);
    if (HitTestRotationHandles(reach, shown, current.angle, frames.front())) {
        return {FramePlace::kRotationMark};
    }
    const bool isInside = PointInRotatedFrame(reach, shown, current.angle);
    if (isInside) {
        const FrameHandle handle =
            HitTestRotatedFrameHandles(current.rect, shown, current.angle, proportionLock);
        if (handle != kNoHandle) return {FramePlace::kHandle, handle};
    }
    for (auto other = std::next(frames.begin()); other != frames.end(); ++other) {
        const ShownFrame place = ShowFrame(preview, *other);
        if (isInside) {
            if (HitTestRotatedFrameHandles(place.rect, shown, place.angle, false) != kNoHandle) {
                return {FramePlace::kOtherOutline, kNoHandle, &*other};
            }
        } else if (PointInRotatedFrame(place.rect, shown, place.angle)) {
            return {FramePlace::kOtherFrame, kNoHandle, &*other};
        }
    }
    return {isInside ? FramePlace::kInside : FramePlace::kOutside};
}

FrameHandle HandleOnImage(FrameHandle shown, Orientation orientation) {
    struct Side {
        int x;
        int y;
    };
    // In the order of `FrameHandle`.
    constexpr Side kSides[]{{0, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0},
                            {1, 1}, {0, 1},   {-1, 1}, {-1, 0}};
    Side side = kSides[shown];
    if (orientation.swapAxes) side = {side.y, -side.x};
    if (orientation.mirrorY) side.y = -side.y;
    if (orientation.mirrorX) side.x = -side.x;
    for (int handle = kNoHandle; handle <= kLeft; ++handle) {
        if (kSides[handle].x == side.x && kSides[handle].y == side.y) return FrameHandle(handle);
    }
    return kNoHandle;
}

}  // namespace qm
