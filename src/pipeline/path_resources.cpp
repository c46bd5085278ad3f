#include "pipeline/path_resources.h"

#include <algorithm>

#include "base/byte_fields.h"
#include "pipeline/image_job.h"

namespace qm {
namespace {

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
    const double place =
        ReadField<int32_t>(bytes, 0, std::endian::big).value_or(0) / kPathUnit * pictureSide;
    const double inArea = areaSide > 0 ? (place - areaStart) / areaSide : 0;
    const double kept = std::clamp(inArea, 0.0, 1.0);
    WriteField(bytes, 0, static_cast<int32_t>(kept * kPathUnit), std::endian::big);
    return kept == inArea;
}

}  // namespace

bool RemapPathPointsToArea(std::span<uint8_t> path, const RECT& area, SIZE pictureSize) {
    bool isAnyInside = false;
    for (; path.size() >= kPathRecordSize; path = path.subspan(kPathRecordSize)) {
        if (!IsKnot(*ReadField<uint16_t>(path, 0, std::endian::big))) continue;
        for (int i = 0; i < kPointsInKnot; ++i) {
            const auto point = path.subspan(2 + i * kPointSize, kPointSize);
            const bool isInsideY =
                MoveToArea(point.first(4), pictureSize.cy, area.top, area.bottom - area.top);
            const bool isInsideX =
                MoveToArea(point.last(4), pictureSize.cx, area.left, area.right - area.left);
            isAnyInside |= isInsideX && isInsideY;
        }
    }
    return isAnyInside;
}

std::optional<ImageResource> SourceReadPathResource(const JobSource& source, ImageReader& reader,
                                                    int id) {
    std::optional<ImageResource> path = reader.GetImageResource(id);
    const ImageInfo& info = source.info.info;
    if (!path || !RemapPathPointsToArea(path->data, source.area, {info.width, info.height}))
        return std::nullopt;
    return path;
}

}  // namespace qm
