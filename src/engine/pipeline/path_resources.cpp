/*
 * Takes a clipping path from the image resources and fits it to the part of the picture that a job
 * uses. The points are first turned from fractions of the picture into fractions of the area and
 * then mirrored and turned with the frame, all in place in the bytes of the resource. Coordinates
 * are big-endian whole numbers in which `kPathUnit` stands for the full side.
 */
#include "engine/pipeline/path_resources.h"

#include <algorithm>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/image_job.h"

namespace qm {
namespace {

// A selector of 2 bytes and three points of 8 bytes each.
constexpr size_t kPathRecordSize = 26;
constexpr int kPointsInKnot = 3;
constexpr size_t kPointSize = 8;  // two numbers, the vertical one first
constexpr double kPathUnit = 1 << 24;

bool IsKnot(uint16_t selector) {
    return selector == 1 || selector == 2 || selector == 4 || selector == 5;
}

// Moves one coordinate. False when it lies outside the area; it is then at the edge.
bool MoveToArea(std::span<uint8_t> bytes, int32_t pictureSide, int32_t areaStart,
                int32_t areaSide) {
    // With a side of 1000 and an area of 400 from 200 on, a stored 0.5 is at 500 and becomes 0.75.
    // A stored 0.1 is at 100, which gives -0.25, so it moves to 0 and counts as outside.
    const double place =
        ReadField<int32_t>(bytes, 0, std::endian::big).value_or(0) / kPathUnit * pictureSide;
    const double inArea = areaSide > 0 ? (place - areaStart) / areaSide : 0;
    const double kept = std::clamp(inArea, 0.0, 1.0);
    WriteField(bytes, 0, static_cast<int32_t>(kept * kPathUnit), std::endian::big);
    return kept == inArea;
}

// Calls `body(vertical, horizontal)` with the bytes of all points.
template <class Body>
void ForPathPoints(std::span<uint8_t> path, const Body& body) {
    // Bytes at the end that don't fill a record stay as they are. The size test also means that
    // the selector below can be read without a check.
    for (; path.size() >= kPathRecordSize; path = path.subspan(kPathRecordSize)) {
        if (!IsKnot(*ReadField<uint16_t>(path, 0, std::endian::big))) continue;
        for (int i = 0; i < kPointsInKnot; ++i) {
            const auto point = path.subspan(2 + i * kPointSize, kPointSize);
            body(point.first(4), point.last(4));
        }
    }
}

void TurnPathPoints(std::span<uint8_t> path, Orientation orientation) {
    constexpr auto kWhole = static_cast<int32_t>(kPathUnit);
    ForPathPoints(path, [=](std::span<uint8_t> vertical, std::span<uint8_t> horizontal) {
        int32_t x = ReadField<int32_t>(horizontal, 0, std::endian::big).value_or(0);
        int32_t y = ReadField<int32_t>(vertical, 0, std::endian::big).value_or(0);
        if (orientation.mirrorX) x = kWhole - x;
        if (orientation.mirrorY) y = kWhole - y;
        // Swapping the axes and then mirroring x makes a quarter turn clockwise: x 0.25, y 0.125
        // becomes x 0.875, y 0.25. The mirroring above has to come first, as it refers to the axes
        // before the turn.
        if (orientation.swapAxes) {
            std::swap(x, y);
            x = kWhole - x;
        }
        WriteField(horizontal, 0, x, std::endian::big);
        WriteField(vertical, 0, y, std::endian::big);
    });
}

}  // namespace

bool RemapPathPointsToArea(std::span<uint8_t> path, const RECT& area, SIZE pictureSize) {
    bool isAnyInside = false;
    ForPathPoints(path, [&](std::span<uint8_t> vertical, std::span<uint8_t> horizontal) {
        // Both results are stored before they are combined; a direct `&&` could skip the second
        // call and leave that coordinate unmoved.
        const bool isInsideY =
            MoveToArea(vertical, pictureSize.cy, area.top, area.bottom - area.top);
        const bool isInsideX =
            MoveToArea(horizontal, pictureSize.cx, area.left, area.right - area.left);
        isAnyInside |= isInsideX && isInsideY;
    });
    return isAnyInside;
}

std::optional<ImageResource> SourceReadPathResource(const ImageJob& job,
                                                    std::span<const uint8_t> resources, int id) {
    const FrameSettings& frame = job.frame;
    if (frame.fineRotation != 0) return std::nullopt;
    std::optional<ImageResource> path = FindImageResource(resources, id);
    const ImageInfo& info = job.source.info.info;
    if (!path || !RemapPathPointsToArea(path->data, job.source.area, {info.width, info.height}))
        return std::nullopt;
    // Only after the remapping, because the area is measured along the sides of the unturned
    // picture.
    TurnPathPoints(path->data, GetFrameOrientation(frame));
    return path;
}

}  // namespace qm
