// Clipping paths of the picture that a job reads, for writers that carry them over.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "engine/formats/image_resources.h"
#include "platform/base/types.h"

namespace qm {

struct ImageJob;

// Path `id` (2000 to 2999) among the image resources of the picture, moved to the job's area and
// mirrored and turned with it. Nothing when there is none or it lies wholly outside, and for frames
// that stand askew.
std::optional<ImageResource> SourceReadPathResource(const ImageJob& job,
                                                    std::span<const uint8_t> resources, int id);
// Changes the points of a path from fractions of a picture of this size to fractions of an area in
// it; points outside move to its edge. False when all are outside.
bool RemapPathPointsToArea(std::span<uint8_t> path, const RECT& area, SIZE pictureSize);

}  // namespace qm
