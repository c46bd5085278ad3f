// Finds the ruling of the halftone screen in the scan of a printed page: the strongest wave in a
// piece of even tone. Automatic descreening and the sharpening dialog ask for it.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/image/rows.h"

namespace qm {

struct DetectedScreen {
    double linesPerPixel = 0;
    // What the descreen filters take, see `DescreenSettings::frequency`. Grey prints are smoothed
    // more than colour prints of the same ruling.
    double filterFrequency = 0;
};

// Pictures with less than this many pixels a side hold too few dots.
constexpr int32_t kSmallestScreenPicture = 200;

// `resolution` is that of the scan in pixels per inch. No answer: there is no screen that a print
// would have.
template <class Sample>
std::optional<DetectedScreen> DetectScreen(const Rows<const Sample>& image, int32_t resolution);

}  // namespace qm
