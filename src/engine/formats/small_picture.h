// Every so manieth pixel of a deep picture, for measuring it and for quick looks.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/image_info.h"
#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

class ImageReader;

struct SmallPicture {
    int32_t width = 0;
    int32_t height = 0;
    std::vector<uint16_t> samples;  // as the file has them; empty when it can't be read

    Rows<const uint16_t> AsRows() const { return PlanarRows(samples.data(), width, height, 3); }
};

// At least as large as `wanted`, where the picture is. The reader has given its description.
SmallPicture ReadSmallPicture(ImageReader& reader, const ImageInfo& info, SIZE wanted);

}  // namespace qm
