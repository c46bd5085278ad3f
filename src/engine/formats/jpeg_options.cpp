#include "engine/formats/jpeg_options.h"

#include <algorithm>
#include <array>

namespace qm {
namespace {

// By position of the slider.
constexpr std::array<int, 10> kQualities = {10, 30, 50, 65, 75, 80, 85, 90, 93, 95};
constexpr int kDefaultPosition = 8;

}  // namespace

JpegOptions LoadJpegOptions(const ResourceFile& preferences) {
    auto options = LoadOutputOptions<JpegOptions>(preferences);
    options.quality = std::clamp<int16_t>(options.quality, 1, 100);
    return options;
}

void SaveJpegOptions(ResourceFile& preferences, const JpegOptions& options) {
    SaveOutputOptions(preferences, options);
}

int JpegQualityFromSlider(int position) {
    const bool isKnown = position >= 1 && position <= static_cast<int>(kQualities.size());
    return kQualities[(isKnown ? position : kDefaultPosition) - 1];
}

int JpegSliderFromQuality(int quality) {
    const auto found = std::find(kQualities.begin(), kQualities.end(), quality);
    return found == kQualities.end() ? kDefaultPosition
                                     : static_cast<int>(found - kQualities.begin()) + 1;
}

}  // namespace qm
