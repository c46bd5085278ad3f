// Reads the barcode below a colour target, which names its production batch and so its reference
// file.
#pragma once

#include <span>
#include <string>

#include "engine/base/geometry/double_quad.h"
#include "engine/image/rows.h"

namespace qm {

// The quad of the target in pixels of the picture. Empty when there is no barcode that can be read.
// Those of camera targets have light bars on a dark strip.
std::string ReadTargetBarcode(const Rows<const uint8_t>& picture, const DoubleQuad& target,
                              bool hasLightBars);

// From the light along the strip, column by column.
std::string DecodeTargetBarcode(std::span<const int> light);

}  // namespace qm
