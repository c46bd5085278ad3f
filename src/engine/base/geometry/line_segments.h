// Pieces of straight lines found in an image, from which the edges of film frames are made.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/types.h"

namespace qm {

struct LineSegment {
    double distance = 0;  // of the line from the origin, in pixels
    double angle = 0;     // radians
    POINT from;
    POINT to;
    uint32_t weight = 0;
    bool isActive = true;  // cleared for pieces that are too short to be an edge
};

// Of two pieces of nearly the same line that overlap, the heavier one stays.
void MergeNearDuplicateLines(std::vector<LineSegment>& segments);

}  // namespace qm
