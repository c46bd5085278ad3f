#include "engine/pipeline/descreen_scan.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <utility>

#include "engine/frames/selection_masks.h"
#include "engine/sharpen/sharpen_settings.h"
#include "platform/base/region.h"

namespace qm {
namespace {

constexpr int32_t kLongestSide = 65535;
constexpr double kMostBytes = 2.99e9;

int32_t Scaled(int32_t pixels, double factor) {
    return static_cast<int32_t>(std::clamp(std::round(pixels * factor), 1.0, 1e9));
}

// Where the scan has the resolution of the picture, it gets its pixels: the size of the image was
// rounded, and scaling by a few pixels would blur the screen unevenly.
int32_t ScanSide(int32_t outputSide, double factor, int32_t pictureSide) {
    const int32_t side = Scaled(outputSide, factor);
    return std::abs(side - pictureSide) <= std::max(factor, 1.0) ? pictureSide : side;
}

void ScaleSide(double factor, int32_t side, int32_t& first, int32_t& end, int32_t& whole) {
    whole = std::max(Scaled(whole, factor), side);
    first = std::clamp(static_cast<int32_t>(std::round(first * factor)), 0, whole - side);
    end = first + side;
}

}  // namespace

ImageJob MakeScanJob(const ImageJob& job) {
    ImageJob scan = job;
    if (job.descreenResolution == 0) return scan;
    const auto factorOf = [&](float scale) {
        const double resolution = double{scale} / 100 * job.frame.inputResolution;
        return resolution > 0 ? job.descreenResolution / resolution : 1;
    };
    const double factorX = factorOf(job.frame.scaleX);
    const double factorY = factorOf(job.frame.scaleY);
    const RECT& area = job.source.area;
    scan.outputWidth = ScanSide(job.outputWidth, factorX, area.right - area.left);
    scan.outputHeight = ScanSide(job.outputHeight, factorY, area.bottom - area.top);
    RECT& place = scan.frameArea;
    ScaleSide(factorX, scan.outputWidth, place.left, place.right, scan.wholeSize.cx);
    ScaleSide(factorY, scan.outputHeight, place.top, place.bottom, scan.wholeSize.cy);
    for (auto& [name, mask] : scan.masks) {
        if (!mask) continue;
        Region region = *mask;
        ScaleRegionToRect(region, {0, 0, job.wholeSize.cx, job.wholeSize.cy},
                          {0, 0, scan.wholeSize.cx, scan.wholeSize.cy});
        mask = std::make_shared<const Region>(std::move(region));
    }
    scan.frame.sharpenMode = static_cast<uint8_t>(SharpenMode::NoFilter);
    return scan;
}

bool IsScanTooLarge(const ImageJob& scan) {
    const double bytes = double{1} * scan.outputWidth * scan.outputHeight *
                         (scan.IsColor() ? 3 : 1) * (scan.frame.bitsPerChannel == 16 ? 2 : 1);
    return std::max(scan.outputWidth, scan.outputHeight) > kLongestSide || bytes > kMostBytes;
}

}  // namespace qm
