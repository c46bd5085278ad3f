#include "engine/session/frame_thumbnail.h"

#include <algorithm>
#include <cmath>

#include "engine/frames/frame_orientation.h"
#include "engine/image/oriented_rows.h"

namespace qm {
namespace {

constexpr uint8_t kOutside = 160;

}  // namespace

PackedDib MakeFrameThumbnail(const PackedDib& picture, const PreviewGeometry& preview,
                             const FrameSettings& frame, SIZE largest) {
    const DoubleRect& rect = frame.unrotatedRect;
    const DoubleRect visible = preview.VisiblePart();
    if (!picture || !(rect.width > 0) || !(rect.height > 0) || !(visible.width > 0) ||
        !(visible.height > 0) || largest.cx < 1 || largest.cy < 1) {
        return {};
    }
    const Orientation orientation = GetFrameOrientation(frame);
    if (orientation.swapAxes) std::swap(largest.cx, largest.cy);
    const double scale = std::min(largest.cx / rect.width, largest.cy / rect.height);
    const int32_t width = std::clamp(static_cast<int>(rect.width * scale), 1, int{largest.cx});
    const int32_t height = std::clamp(static_cast<int>(rect.height * scale), 1, int{largest.cy});

    // The whole picture at the size of the result, so that each of its pixels is a mean.
    const auto smallSide = [&](double inches, int32_t pixels) {
        return std::clamp(static_cast<int32_t>(std::lround(inches * scale)), 1, pixels);
    };
    PackedDib small = CreateDib({smallSide(visible.width, GetDibWidth(picture)),
                                 smallSide(visible.height, GetDibHeight(picture))});
    PackedDib result =
        orientation.swapAxes ? CreateDib({height, width}) : CreateDib({width, height});
    if (!small || !result) return {};
    StretchDibIntoDib(picture, GetDibRect(picture), small, GetDibRect(small));

    const Rows<uint8_t> from = GetDibRows(small);
    // The result, seen as the unturned picture lies.
    const Rows<uint8_t> all = GetDibRows(result);
    const Rows<uint8_t> to = OrientedView(all, InverseOrientation(orientation));
    const double centreX = rect.x + rect.width / 2;
    const double centreY = rect.y + rect.height / 2;
    const double cosine = std::cos(frame.fineRotation);
    const double sine = std::sin(frame.fineRotation);
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            const double dx = ((x + 0.5) / width - 0.5) * rect.width;
            const double dy = ((y + 0.5) / height - 0.5) * rect.height;
            // Anticlockwise on the image.
            const double inchX = centreX + dx * cosine + dy * sine - visible.x;
            const double inchY = centreY - dx * sine + dy * cosine - visible.y;
            const auto column =
                static_cast<int32_t>(std::floor(inchX / visible.width * from.width));
            const auto row = static_cast<int32_t>(std::floor(inchY / visible.height * from.count));
            const bool isInside =
                column >= 0 && column < from.width && row >= 0 && row < from.count;
            for (int plane = 0; plane < 3; ++plane) {
                to.At(x, y, plane) = isInside ? from.At(column, row, plane) : kOutside;
            }
        }
    }
    return result;
}

}  // namespace qm
