// Why no reader has opened a picture's file, so that a sound picture isn't called damaged.
#pragma once

#include <string>

#include "engine/image/image_error.h"

namespace qm {

ImageError ExplainUnopenedFile(const std::string& path);

}  // namespace qm
