// Frames on a film strip and windows of slide mounts, found in a piece of a scan that was turned
// upright. The frame detector looks here once it knows what a region is.
#pragma once

#include "engine/base/geometry/polygon_kit.h"
#include "engine/image/rows.h"

namespace qm {

// Cuts a strip into frames of the given size in pixels, by the colour of the unexposed film between
// them. Frames follow each other to the right, or downwards in a vertical strip.
QuadList FindFramesInStrip(const Rows<const uint8_t>& strip, const SIZE& frame, bool isVertical,
                           bool isNegative);

// How the mount around a slide looks: on a light table it is dark, on an inverted scan bright.
enum class MountTone { kDark, kBright };
// The place of the brightest window of the given size, lying or standing, in a piece that shows one
// mount. Empty when the piece's edge doesn't have the mount's tone. Changes the tones of `mount`.
PointList FindWindowInMount(const Rows<uint8_t>& mount, const SIZE& window, MountTone tone);

}  // namespace qm
