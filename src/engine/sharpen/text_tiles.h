// Finds text and line art on a printed page, tile by tile, so that descreening can leave their
// edges sharp.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

class TextTiles {
 public:
    // Without an image no pixel is protected.
    TextTiles() = default;
    // `texture` holds the local deviation of each pixel in 8-bit levels, row by row.
    template <class Sample>
    TextTiles(const Rows<const Sample>& image, const uint8_t* texture, float sensitivity);

    bool IsEmpty() const { return m_classColumns == 0; }
    bool IsProtected(int32_t x, int32_t y) const {
        return !IsEmpty() &&
               m_protected[static_cast<size_t>(ClassOf(y)) * static_cast<size_t>(m_classColumns) +
                           static_cast<size_t>(ClassOf(x))] != 0;
    }

 private:
    static constexpr int32_t kStep = 17;  // tiles of 25 pixels overlap by 8
    static constexpr int32_t kOverlap = 8;

    struct Tile {
        int32_t score = 0;
        int32_t neighbours = 0;
        float level = 0;  // of the full range
        bool isText = false;
        bool isOrdinary = false;
        bool isDark = false;
    };

    // Pixels that lie in the same tiles have one class along each side: two for each tile, for the
    // pixels that it shares with the tile before it, and for the others.
    static int32_t ClassOf(int32_t pixel) {
        return 2 * (pixel / kStep) + (pixel % kStep >= kOverlap ? 1 : 0);
    }

    Tile& At(int32_t row, int32_t column);
    const Tile& At(int32_t row, int32_t column) const;
    void CountNeighbours(int32_t threshold);
    void MarkText(int32_t threshold);
    bool IsOrdinary(const Tile& before, const Tile& own, int32_t threshold) const;

    int32_t m_rows = 0;
    int32_t m_columns = 0;
    std::vector<Tile> m_tiles;
    int32_t m_classColumns = 0;
    std::vector<uint8_t> m_protected;
};

}  // namespace qm
