/*
 * Thins out a picture by taking one pixel of each step x step square, without averaging, into
 * 16-bit planes.
 */
#include "engine/formats/small_picture.h"

#include <algorithm>
#include <span>

#include "engine/formats/image_reader.h"

namespace qm {

SmallPicture ReadSmallPicture(ImageReader& reader, const ImageInfo& info, SIZE wanted) {
    reader.SetOutputBits(16);
    if (info.width < 1 || info.height < 1 || reader.StartRows(0) != kNoImageError) return {};
    // The smaller ratio decides, so both sides reach the wanted size: 6000 x 4000 for 1000 x 1000
    // gives min(6, 4) = 4 and so 1500 x 1000. A picture smaller than wanted gets step 1 and keeps
    // its size.
    const int32_t step = std::max(
        std::min(info.width / std::max(wanted.cx, 1), info.height / std::max(wanted.cy, 1)), 1);
    SmallPicture picture{info.width / step, info.height / step, {}};
    picture.samples.resize(size_t{3} * picture.width * picture.height);
    const Rows<uint16_t> out = PlanarRows(picture.samples.data(), picture.width, picture.height, 3);
    std::vector<uint16_t> row(info.width);
    const std::span bytes(reinterpret_cast<uint8_t*>(row.data()), row.size() * 2);
    // The reader takes all channels of a row at once.
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int channel = 0; channel < 3; ++channel) {
            int32_t delivered = 0;
            // The reader counts rows from 1.
            if (reader.ReadRowChannel(1 + y * step, 0, channel, bytes, delivered) != kNoImageError)
                return {};
            for (int32_t x = 0; x < picture.width; ++x) out.At(x, y, channel) = row[x * step];
        }
    }
    reader.EndRows();
    return picture;
}

}  // namespace qm
