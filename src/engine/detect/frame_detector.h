// Finds the originals on a scan: prints on the glass, windows of slide mounts, frames of film
// strips and calibration targets, also when they lie askew. Needs no resolution but the size of the
// scan, and knows prints by their edges against the lid.
#pragma once

#include "engine/base/geometry/polygon_kit.h"
#include "engine/color/working_space.h"
#include "engine/image/rows.h"

namespace qm {

enum class FrameSearch {
    kReflective,       // prints
    kLargeReflective,  // prints of at least 12 x 12 cm
    kTransparent,      // film and slides on a light table
    kInverted,         // the same with bright mounts
    kAnyTone,          // the same where neither black nor white says anything
    // The largest original alone, and in it the rectangle between the markers of a target.
    kReflectiveRectangle,
    kTransparentRectangle,
    // A calibration target: first a rough outline of it, then its edges inside a given outline.
    kReflectiveTarget,
    kTransparentTarget,
    kReflectiveTargetEdges,
    kTransparentTargetEdges,
};

// Answers with at least one quad: with the whole picture when nothing is found. Corners are pixels
// of the picture and can lie outside it, so callers clamp what they make of them.
//
// The picture is red, green and blue and shows `widthCm` x `heightCm`; without a valid size it is
// one frame. `given` are the outlines whose edges are looked for. Lightness is judged in `space`.
QuadList DetectFramesAndTargets(const Rows<const uint8_t>& picture, double widthCm, double heightCm,
                                FrameSearch search, const QuadList& given = {},
                                const WorkingSpace& space = {});

}  // namespace qm
