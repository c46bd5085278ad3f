// Clipping paths of the picture that a job reads, for writers that carry them over.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "formats/image_reader.h"
#include "platform/base/types.h"

namespace qm {

struct JobSource;

// Path `id` (2000 to 2999) moved to the job's area. Nothing when there is none or it lies wholly
// outside.
std::optional<ImageResource> SourceReadPathResource(const JobSource& source, ImageReader& reader,
                                                    int id);
// Changes the points of a path from fractions of a picture of this size to fractions of an area in
// it; points outside move to its edge. False when all are outside.
bool RemapPathPointsToArea(std::span<uint8_t> path, const RECT& area, SIZE pictureSize);

}  // namespace qm
