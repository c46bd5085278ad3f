// The transfer function that a picture file may bring along: how its samples stand to light. Tone
// tables take it in place of a plain gamma.
#pragma once

#include <cstdint>
#include <span>

#include "engine/image/image_info.h"

namespace qm {

// One channel of the values that an `ImageReader` found, at the length of the table and below
// `range`. False when there are none or they don't fit the picture.
bool SourceReadTransferFunction(std::span<const uint16_t> values, const ImageInfo& info,
                                std::span<uint16_t> table, int32_t range, int channel);

}  // namespace qm
