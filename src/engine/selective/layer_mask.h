// The part of the image that a selective correction acts on: a region with a soft edge. Correction
// records carry one; the kernels ask it how strongly each pixel of a row takes part.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace qm {

class Region;

// Where the first pixel of some rows lies in the image, in the coordinates of the mask.
struct PixelPlace {
    int32_t x = 0;
    int32_t y = 0;
};

struct LayerMask {
    std::shared_ptr<const Region> region;  // none: the whole image
    int32_t feather = 0;                   // width of the soft edge inside the region, in pixels

    // Writes how much of the correction each pixel takes from `place` to the right: 0 none, outside
    // the region, up to 255. False when all of them are 0. May be called from many threads.
    bool FillCoverage(PixelPlace place, std::span<uint8_t> coverage) const;
};

}  // namespace qm
