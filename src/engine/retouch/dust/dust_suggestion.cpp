#include "engine/retouch/dust/dust_suggestion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "engine/frames/dust_settings.h"

namespace qm {
namespace {

constexpr int kUsualDetection = 25;

int32_t DefectSizeFor(int32_t resolution) {
    constexpr int32_t kLimits[] = {600, 900, 1200, 1600, 2000, 2400, 2800, 3200, 3600, 4000, 4400};
    return 1 + static_cast<int32_t>(std::ranges::lower_bound(kLimits, resolution) -
                                    std::begin(kLimits));
}

// The level that all but the strongest twentieth of the differences between pixels at this distance
// stay below; -1 for a picture that is too small.
int FindUsualDifference(const Rows<const uint8_t>& image, int32_t distance) {
    constexpr float kPart = 0.95f;
    std::array<int64_t, 256> histogram{};
    int64_t all = 0;
    const int32_t first = distance - distance / 2;
    const int32_t last = image.width - distance - distance / 2;
    for (int32_t y = distance + 1; y <= image.count - distance; ++y) {
        for (int32_t x = first; x < last; ++x) {
            int largest = 0;
            for (int32_t plane = 0; plane < image.planes; ++plane) {
                largest = std::max(
                    largest, std::abs(image.At(x + distance, y, plane) - image.At(x, y, plane)));
            }
            ++histogram[largest];
            ++all;
        }
    }
    int64_t sum = 0;
    for (int level = 0; level < 256; ++level) {
        sum += histogram[level];
        if (all > 0 && float(sum) / float(all) > kPart) return level;
    }
    return -1;
}

// The detection for which differences of this level are the weakest edges that are found.
int DetectionFor(int level) {
    const double share = std::clamp(level / 255.0, 0.01, 0.8);
    const double detection =
        100 * (1 - 0.2 * std::log(1 - (1 - std::exp(5.0)) * (share - 0.01) / 0.79));
    return std::clamp(static_cast<int>(detection), 1, 100);
}

}  // namespace

void SuggestDustSettings(const Rows<const uint8_t>& image, int32_t resolution,
                         DustSettings& settings) {
    settings.defectSize = DefectSizeFor(resolution);
    const int level = FindUsualDifference(image, settings.defectSize);
    settings.detection = level < 0 ? kUsualDetection : DetectionFor(level);
    settings.intensity = std::min((128 - settings.detection) * 2, 256) * 100 / 256;
    settings.defectType = kAllDefects;
}

}  // namespace qm
