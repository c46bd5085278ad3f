// TIFF files around pixels that are already there: pictures that the page layout exports, and the
// previews inside EPS files. Finished images go through `image_writer.h`.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/formats/written_tags.h"
#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

// Everything that stands before the pixels, which follow in one piece. `source` gives the tags of
// the picture that was exported, if there was one.
std::vector<uint8_t> BuildSimpleTiffHeader(const WrittenPixels& pixels,
                                           std::span<const uint8_t> profile,
                                           const TiffDirectory* source = nullptr);

// Grey, RGB or CMYK, by the number of planes. False leaves an old file as it was.
bool WriteSimpleTiffFile(const std::string& path, const Rows<const uint8_t>& rows, int xResolution,
                         int yResolution, std::span<const uint8_t> profile,
                         const TiffDirectory* source = nullptr);

// How large the preview inside an EPS file is, for an image of this size and resolution (dots per
// inch).
SIZE GetEpsPreviewSize(SIZE image, double resolution);

}  // namespace qm
