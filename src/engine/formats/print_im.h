// The "PrintIM" block, in which cameras tell printers how the picture is meant.
#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "engine/formats/image_reader.h"

namespace qm {

// Answers the requests of the group kTagPrintIm that have no value yet. `source` and `base` lead to
// the TIFF structure that the block came from: old versions keep values outside the block.
void ParsePrintIm(std::span<ImageTagRequest> requests, std::span<const uint8_t> block,
                  std::endian order, const ByteSource& source, int64_t base);

}  // namespace qm
