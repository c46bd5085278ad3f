#include "engine/session/preview_parameters.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "engine/base/math/fixed_point.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/session_frames.h"
#include "engine/image/image_info.h"
#include "engine/preview/preview.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"

namespace qm {
namespace {

// Gives the frame the resolution step and percentage at which its area has this height, and the
// output size `pixels`; both as the unturned picture lies.
void FitFrameToPixels(FrameSettings& frame, SIZE pixels) {
    const std::vector<int32_t>& steps = gCurrentImage.resolutionSteps;
    if (steps.empty() || frame.frameRect.height <= 0) return;
    const double needed = pixels.cy / frame.frameRect.height;
    const auto fitting = std::ranges::find_if(steps, [&](int32_t step) { return step >= needed; });
    const int32_t step = fitting == steps.end() ? steps.back() : *fitting;
    const double percent =
        std::clamp(needed * 100 / step, double{kMinimumScalePercent},
                   double(std::max(kMinimumScalePercent, MaximumScalePercent(gCurrentImage))));
    const auto wholePercent = static_cast<int16_t>(percent + 0.5);

    frame.outputWidth = static_cast<uint16_t>(std::clamp(pixels.cx, 0, kLargestOutputSide));
    frame.outputHeight = static_cast<uint16_t>(std::clamp(pixels.cy, 0, kLargestOutputSide));
    frame.deviceResolutionX = frame.deviceResolutionY = static_cast<int16_t>(step);
    frame.devicePercentByteX = frame.devicePercentByteY = static_cast<uint8_t>(wholePercent);
    frame.devicePercentX = frame.devicePercentY = wholePercent;
    frame.devicePercentFixedX = frame.devicePercentFixedY = DoubleToFixed(percent);
    frame.pixelOriginX = static_cast<int32_t>(step * frame.frameRect.x * percent / 100 + 0.5);
    frame.pixelOriginY = static_cast<int32_t>(step * frame.frameRect.y * percent / 100 + 0.5);
}

}  // namespace

PreviewParameters DescribePreview() {
    const PreviewGeometry& preview = gFrameSource.preview;
    PreviewParameters parameters;
    parameters.frame = gWholeImageFrame;
    parameters.frame.frameRect = preview.VisiblePart();
    FitFrameToPixels(parameters.frame, {GetRectWidth(preview.area), GetRectHeight(preview.area)});
    parameters.preview = preview.area;
    parameters.magnification = 1;
    parameters.scaleX = parameters.scaleY = GetPreviewScaleFactor();
    return parameters;
}

}  // namespace qm
