#include "engine/frames/frame_pixel_area.h"

#include <algorithm>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr int32_t kLargestSide = 65535;  // of the stored field
constexpr int32_t kPixelsInByte = 8;

// Also for values that are no number or don't fit.
int32_t Truncate(double value) {
    return value > 0 ? static_cast<int32_t>(std::min(value, 2147483647.0)) : 0;
}

struct Side {
    int32_t origin;
    int32_t size;
};

Side PlaceSide(double start, double length, double pixelsPerInch, int32_t minimum, int32_t maximum,
               bool wholeBytes) {
    maximum = std::clamp(maximum, 0, kLargestSide);
    int32_t size = std::min(Truncate(length * pixelsPerInch + 0.5), maximum);
    size = std::clamp(size, minimum, std::max(minimum, kLargestSide));
    int32_t origin = std::min(Truncate(start * pixelsPerInch), std::max(maximum - size, 0));
    if (wholeBytes && size >= kPixelsInByte) {
        size -= size % kPixelsInByte;
    } else if (wholeBytes) {
        size = std::min(kPixelsInByte, maximum);
        origin = std::min(origin, maximum - size);
    }
    return {origin, size};
}

}  // namespace

void ComputeFramePixelArea(FrameSettings& frame, const DoubleRect& area, SIZE minimum, SIZE maximum,
                           FrameScaling scaling) {
    double horizontal = 0;
    double vertical = 0;
    switch (scaling) {
        case FrameScaling::kResolutionAndScale:
            horizontal = static_cast<float>(frame.inputResolution) * frame.scaleX;
            vertical = static_cast<float>(frame.inputResolution) * frame.scaleY;
            break;
        case FrameScaling::kDevicePercent:
            horizontal = frame.deviceResolutionX * frame.devicePercentX;
            vertical = frame.deviceResolutionY * frame.devicePercentY;
            break;
        case FrameScaling::kDeviceFactor:
            horizontal = frame.deviceResolutionX * frame.pixelAreaFactorX;
            vertical = frame.deviceResolutionY * frame.pixelAreaFactorY;
            break;
    }
    const Side x = PlaceSide(area.x, area.width, horizontal / 100, minimum.cx, maximum.cx,
                             frame.bitsPerChannel == 1);
    const Side y = PlaceSide(area.y, area.height, vertical / 100, minimum.cy, maximum.cy, false);
    frame.pixelOriginX = x.origin;
    frame.pixelOriginY = y.origin;
    frame.outputWidth = static_cast<uint16_t>(x.size);
    frame.outputHeight = static_cast<uint16_t>(y.size);
}

}  // namespace qm
