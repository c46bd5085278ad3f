// A frame that was found on film.
#pragma once

#include <array>
#include <cstdint>

#include "engine/base/geometry/polygon_kit.h"

namespace qm {

constexpr int32_t kCertainFrame = 100;
constexpr int32_t kGuessedFrame = 10;  // put into a gap between others

struct FilmFrameQuad {
    // Both ends of one side, then those of the opposite side in the same direction. Searches by
    // edges begin with the bottom side.
    std::array<POINT, 4> corners;
    int32_t confidence = kCertainFrame;

    // The corners on the way round the frame.
    PointList Outline() const { return {corners[0], corners[1], corners[3], corners[2]}; }
};

}  // namespace qm
