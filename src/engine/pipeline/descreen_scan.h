// The finer image that the final image of a printed page is made from, so that the halftone screen
// can be filtered out.
#pragma once

#include "engine/frames/image_job.h"

namespace qm {

// The same part of the picture at the job's descreen resolution: size, place in the whole picture
// and masks have that scale. Other jobs stay as they are.
ImageJob MakeScanJob(const ImageJob& job);
// Work images of this size are refused before memory is taken for them.
bool IsScanTooLarge(const ImageJob& scan);

}  // namespace qm
