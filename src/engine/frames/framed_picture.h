// Which picture frames were made for: how large it is, and how long its inches are. Stores, sets
// and jobs note it beside their frames.
#pragma once

#include <cstdint>

#include "engine/base/geometry/double_rect.h"

namespace qm {

// As it is stored.
struct PictureExtent {
    int32_t width = 0;  // pixels
    int32_t height = 0;
    int32_t xResolution = 0;  // pixels per inch
    int32_t yResolution = 0;

    bool operator==(const PictureExtent&) const = default;
};
struct FramedPicture : PictureExtent {
    // Its file says so. Older records don't tell, so comparisons pass over it.
    bool isPhotograph = false;
};

// Not for pictures that can't be read now, nor for those of old records.
bool IsKnown(const FramedPicture& picture);
// In inches.
DoubleRect WholeOf(const FramedPicture& picture);
// Those of photographs mean nothing. Pictures that have lost their tags are taken for photographs
// when they note 72 pixels an inch, as many cameras do, or no resolution at all.
bool HasRealInches(const FramedPicture& picture);

}  // namespace qm
