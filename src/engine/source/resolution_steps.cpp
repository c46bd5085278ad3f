/*
 * Works out resolution steps, scales and output sizes for frames of the current image.
 * ChooseResolutionSteps picks a step for each axis with the percentage that makes up the
 * difference, writes both into the frame and lets SourceSetScanArea derive the pixel area and the
 * output size. GetOutputScale doesn't look at the steps: it follows from the frame's input
 * resolution and scale alone.
 */
#include "engine/source/resolution_steps.h"

#include <algorithm>
#include <cmath>

#include "engine/base/math/fixed_point.h"
#include "engine/frames/frame_pixel_area.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/image_info.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

constexpr int32_t kFirstResolutionStep = 50;
constexpr int kMostTimesResolution = 5;
// Above this, pictures aren't offered at more than their own resolution.
constexpr int32_t kHighestOfferedResolution = 16384;

int32_t HigherResolution(const ImageInfo& info) {
    return static_cast<int32_t>(std::max(info.xResolution, info.yResolution));
}

int32_t RoundToPixels(double value) {
    // Clamped before the cast, because converting a double that doesn't fit is undefined.
    return static_cast<int32_t>(std::clamp(value + 0.5, 0.0, 2147483647.0));
}

struct ScaledStep {
    int16_t resolution;
    double percent;  // of the step
    int16_t wholePercent;
};

// Takes the first step that reaches the need, else the last, and gives the need in percent of it.
// With the steps 50, 100, 200, 300, 400, 800 and 1500, a need of 150 becomes step 200 at 75
// percent. The list must not be empty.
ScaledStep ChooseStep(double needed) {
    const std::vector<int32_t>& steps = gCurrentImage.resolutionSteps;
    // Only whole pixels per inch count: a need of 300.4 still takes step 300, slightly enlarged,
    // instead of 400.
    const auto fitting =
        std::ranges::find_if(steps, [&](int32_t step) { return step >= std::trunc(needed); });
    const int32_t step = fitting == steps.end() ? steps.back() : *fitting;
    // The inner maximum keeps the upper bound from falling below the lower one, which std::clamp
    // doesn't allow.
    const double percent =
        std::clamp(needed * 100 / step, double{kMinimumScalePercent},
                   std::max(double{kMinimumScalePercent},
                            static_cast<double>(MaximumScalePercent(gCurrentImage))));
    return {static_cast<int16_t>(step), percent, static_cast<int16_t>(percent + 0.5)};
}

// The part of that which an area in inches decides.
bool SourceSetScanArea(const DoubleRect& area, FrameSettings& frame) {
    const OutputScale scale = GetOutputScale(frame);
    // However small it is made, something of the picture remains.
    ComputeFramePixelArea(frame, area, {1, 1}, scale.WholeImage(),
                          FrameScaling::kResolutionAndScale);
    // Turned rows of line art also begin with whole bytes.
    if (frame.bitsPerChannel == 1 && (frame.rotation & 1) && frame.outputHeight >= 8)
        frame.outputHeight -= frame.outputHeight % 8;
    // Judged by the uncut size, since the frame's own fields can't show that it was too large.
    const SIZE size = scale.SizeOf(area);
    return size.cx <= kLargestOutputSide && size.cy <= kLargestOutputSide;
}

}  // namespace

int MaximumScalePercent(const CurrentImage& image) {
    if (image.resolutionSteps.empty()) return 100;
    // The last step at this percentage gives ten times the picture's own resolution: for 300 with
    // a last step of 1500 that is 200 percent, and for 4000, where the list ends at 4000, it is
    // 1000.
    return HigherResolution(image.info.info) * 1000 / image.resolutionSteps.back();
}

ScanLimits GetScanLimits(const CurrentImage& image) {
    return {.resolutionSteps = image.resolutionSteps,
            .smallestScale = kMinimumScalePercent,
            .largestScale = MaximumScalePercent(image),
            .extentWidth = image.width,
            .extentHeight = image.height,
            .sourceResolutionX = static_cast<int32_t>(image.info.info.xResolution)};
}

// For 300 the first part is 50, 100, 200, 300; the second goes on from 200 with 400 and 800 and
// ends at 1500. For 4000, five times that would be 20000, above the limit, so the list ends at
// 4000.
std::vector<int32_t> BuildResolutionSteps(const ImageInfo& info) {
    const int32_t own = HigherResolution(info);
    std::vector<int32_t> steps{
        std::min(static_cast<int32_t>(info.xResolution), kFirstResolutionStep)};
    // Past this line the list gets at least two steps, which the index of the last but one below
    // relies on.
    if (own <= kFirstResolutionStep) return steps;
    while (steps.back() < own) steps.push_back(std::min(steps.back() * 2, own));

    const int32_t highest = own * kMostTimesResolution;
    if (highest >= kHighestOfferedResolution) return steps;
    // On from the last doubling, so a resolution that is one itself is listed twice.
    steps.push_back(steps[steps.size() - 2] * 2);
    while (steps.back() < highest) steps.push_back(std::min(steps.back() * 2, highest));
    return steps;
}

SIZE OutputScale::SizeOf(const DoubleRect& area) const {
    return {RoundToPixels(area.width * x), RoundToPixels(area.height * y)};
}

SIZE OutputScale::WholeImage() const {
    const SIZE size = SizeOf({0, 0, gCurrentImage.width, gCurrentImage.height});
    return {std::max(size.cx, 1), std::max(size.cy, 1)};
}

OutputScale GetOutputScale(const FrameSettings& frame) {
    // A damaged record may hold no number, or one that is much too large.
    const auto scale = [&](float percent) {
        const double pixels = percent * frame.inputResolution / 100.0;
        return std::isfinite(pixels) ? pixels : 0.0;
    };
    return {scale(frame.scaleX), scale(frame.scaleY)};
}

bool ChooseResolutionSteps(FrameSettings& frame) {
    if (gCurrentImage.resolutionSteps.empty()) return false;
    const bool keepsPixels = frame.lockPixelDimension != 0;
    const auto needed = [&](float scale) {
        // With locked pixel dimensions the need is the source's horizontal resolution, whatever
        // the frame's scale.
        return keepsPixels ? GetSourceXResolution() : double{scale} * frame.inputResolution / 100;
    };
    const ScaledStep x = ChooseStep(needed(frame.scaleX));
    const ScaledStep y = ChooseStep(needed(frame.scaleY));
    frame.deviceResolutionX = x.resolution;
    frame.deviceResolutionY = y.resolution;
    frame.pixelAreaFactorX = x.percent;
    frame.pixelAreaFactorY = y.percent;
    frame.devicePercentFixedX = DoubleToFixed(x.percent);
    frame.devicePercentFixedY = DoubleToFixed(y.percent);
    frame.devicePercentX = x.wholePercent;
    frame.devicePercentY = y.wholePercent;
    frame.devicePercentByteX = static_cast<uint8_t>(x.wholePercent);
    frame.devicePercentByteY = static_cast<uint8_t>(y.wholePercent);
    return SourceSetScanArea(frame.frameRect, frame);
}

int32_t SourceScanResolutionForFrame(const FrameSettings& frame) {
    // Works on a copy, so the caller's frame stays as it is. Without resolution steps the answer
    // is the value that the frame already held.
    FrameSettings copy = frame;
    ChooseResolutionSteps(copy);
    return copy.deviceResolutionX;
}

}  // namespace qm
