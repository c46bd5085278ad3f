/*
 * Runs the range tables once over the colours of an identity grid, so that pixels can then be
 * corrected through the grid alone. A mask is applied afterwards, row by row, by mixing source and
 * corrected pixels.
 */
#include "engine/selective/correction_grid.h"

#include <algorithm>
#include <vector>

#include "engine/color/pixel_layout.h"
#include "engine/selective/apply_corrections.h"

namespace qm {

ColorGrid8 BuildColorGrid8(const RangeCorrectionRecord& tables) {
    ColorGrid8 grid = MakeIdentityGrid<uint8_t>();
    ApplyRangeTables<uint8_t>(tables, grid.AsRow(), grid.AsRow());
    return grid;
}

void ApplyMaskedColorGrid(const ColorGrid8& grid, const LayerMask& mask,
                          const Rows<const uint8_t>& in, const Rows<uint8_t>& out,
                          PixelPlace place) {
    const int32_t width = std::min(in.width, out.width);
    std::vector<uint8_t> coverage(width);
    std::vector<uint8_t> corrected(size_t{3} * width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        const Rows<const uint8_t> source = in.Part(row, 1);
        if (!mask.FillCoverage({place.x, place.y + row}, coverage)) {
            CopyChannels(source, out.Part(row, 1));
            continue;
        }
        // Corrected into a buffer of its own, since the mixing below still needs the source.
        const Rows<uint8_t> full = PlanarRows(corrected.data(), width, 1, 3);
        ApplyColorGrid<uint8_t>(grid, source, full);
        for (int plane = 0; plane < 3; ++plane) {
            for (int32_t x = 0; x < width; ++x) {
                // Coverage 0 gives exactly the source and 255 the corrected value. At 128, 100 and
                // 200 become 49 + 100 = 149.
                out.At(x, row, plane) =
                    static_cast<uint8_t>((255 - coverage[x]) * source.At(x, 0, plane) / 255 +
                                         coverage[x] * full.At(x, 0, plane) / 255);
            }
        }
    }
}

}  // namespace qm
