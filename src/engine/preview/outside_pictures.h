// Parts of the current image that a zoomed preview doesn't show, at its scale: cloned pixels may
// come from there. They are read when they are first needed and kept for some time.
#pragma once

#include <memory>

#include "engine/preview/preview_picture.h"

namespace qm {

// An area in inches. Null when it can't be read.
std::shared_ptr<const PreviewPicture> FindOutsidePicture(const DoubleRect& area, SIZE size);
// With another preview others are needed.
void ForgetOutsidePictures();

}  // namespace qm
