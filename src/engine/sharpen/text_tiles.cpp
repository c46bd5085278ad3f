#include "engine/sharpen/text_tiles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "engine/base/threads/parallel.h"

namespace qm {
namespace {

constexpr int32_t kTile = 25;

// From these colour differences on a pixel is slightly, clearly or strongly coloured.
using ColorLimits = std::array<float, 3>;

struct Limits {
    float textured;      // local deviation in 8-bit levels
    float greyTextured;  // the largest colour difference of grey, here in textured areas
    float greyFlat;
    ColorLimits colors;
};

template <class Sample>
Limits MakeLimits(float sensitivity) {
    constexpr float kFull = Sample(-1);
    const float s = sensitivity / 10;
    const float e = s / 5;
    const float inverse = 1 / e;
    const bool isLow = s < 4;
    return {.textured = std::trunc((s >= 5 ? e : std::sqrt(s) / 2) * 0.1F * 255),
            .greyTextured = kFull * (isLow ? 0.035F : 0.02F) * inverse,
            .greyFlat = kFull * 0.02F * inverse,
            .colors = isLow ? ColorLimits{kFull * 0.045F * inverse, kFull * 0.1F * inverse,
                                          kFull * 0.13F * inverse}
                            : ColorLimits{kFull * 0.04F, kFull * 0.1F, kFull * 0.13F}};
}

// Pixels of a tile by what they look like. Screens of colour prints are coloured, text is grey and
// full of edges.
struct TileCounts {
    int32_t middle = 0;  // weight of middle tones
    int32_t greyTextured = 0;
    int32_t greyFlat = 0;
    std::array<int32_t, 3> coloredTextured{};
    std::array<int32_t, 3> coloredFlat{};
    int64_t levels = 0;

    void CountColor(float difference, const ColorLimits& limits, std::array<int32_t, 3>& counts) {
        for (size_t i = 0; i < limits.size() && difference > limits[i]; ++i) ++counts[i];
    }

    int32_t Score() const {
        const auto& textured = coloredTextured;
        const auto& flat = coloredFlat;
        auto score = static_cast<int32_t>(6 * greyTextured - 4 * textured[0] - 12.5 * textured[1] -
                                          17.5 * textured[2] - 0.35 * greyFlat - 14 * flat[0] -
                                          17.5 * flat[1] - 21 * flat[2] - 3.5 * middle);
        if (flat[0] + flat[1] + flat[2] < 30) score += static_cast<int32_t>(0.25 * greyFlat);
        return score;
    }
};

template <class Sample>
void CountPixel(const Rows<const Sample>& image, int32_t x, int32_t y, int texture,
                const Limits& limits, TileCounts& counts) {
    constexpr double kFull = Sample(-1);
    const bool isColor = image.planes == 3;
    const auto at = [&](int plane) { return static_cast<int32_t>(image.At(x, y, plane)); };
    const int32_t level = isColor ? (at(0) + at(1) + at(2)) / 3 : at(0);
    const bool isMiddle = level > 0.48 * kFull && level < 0.67 * kFull;
    const bool isTextured = static_cast<float>(texture) > limits.textured;
    counts.levels += level;
    counts.middle += isMiddle;
    if (!isColor) {
        if (isTextured) {
            if (isMiddle) {
                counts.middle += 5;
            } else {
                ++counts.greyTextured;
            }
        } else if (isMiddle) {
            ++counts.coloredFlat[0];
        }
        return;
    }
    const auto difference = static_cast<float>(
        std::max({std::abs(level - at(0)), std::abs(level - at(1)), std::abs(level - at(2))}));
    if (isTextured) {
        if (difference < limits.greyTextured) {
            ++counts.greyTextured;
            if (isMiddle) counts.middle += 2;
            if (level > 0.55 * kFull && level < 0.6 * kFull) counts.middle += 7;
        } else {
            counts.CountColor(difference, limits.colors, counts.coloredTextured);
        }
    } else if (difference < limits.greyFlat) {
        ++counts.greyFlat;
        counts.middle += isMiddle;
    } else {
        counts.CountColor(difference, limits.colors, counts.coloredFlat);
    }
}

}  // namespace

template <class Sample>
TextTiles::TextTiles(const Rows<const Sample>& image, const uint8_t* texture, float sensitivity)
    : m_rows((image.count + kStep - 1) / kStep),
      m_columns((image.width + kStep - 1) / kStep),
      m_tiles(static_cast<size_t>(m_rows) * static_cast<size_t>(m_columns)) {
    const Limits limits = MakeLimits<Sample>(sensitivity);
    ParallelRows(m_rows, [&](int64_t first, int64_t last) {
        for (auto row = static_cast<int32_t>(first); row < last; ++row) {
            for (int32_t column = 0; column < m_columns; ++column) {
                const int32_t top = row * kStep;
                const int32_t left = column * kStep;
                const int32_t bottom = std::min(top + kTile, image.count);
                const int32_t right = std::min(left + kTile, image.width);
                TileCounts counts;
                for (int32_t y = top; y < bottom; ++y) {
                    const uint8_t* const textures = texture + size_t{1} * y * image.width;
                    for (int32_t x = left; x < right; ++x)
                        CountPixel(image, x, y, textures[x], limits, counts);
                }
                // Tiles at the edges have fewer pixels.
                const int32_t pixels = (bottom - top) * (right - left);
                const int32_t growth =
                    column > 0 && pixels < kTile * kTile ? kTile * kTile / pixels + 1 : 1;
                Tile& tile = At(row, column);
                tile.score = growth * counts.Score();
                tile.level = static_cast<float>(counts.levels / pixels) / Sample(-1);
            }
        }
    });
    const auto threshold = static_cast<int32_t>(sensitivity / 50 * 4.3F * kTile);
    CountNeighbours(threshold);
    MarkText(threshold);

    m_classColumns = 2 * m_columns;
    m_protected.resize(m_tiles.size() * 4);
    for (int32_t row = 0; row < 2 * m_rows; ++row) {
        for (int32_t column = 0; column < m_classColumns; ++column) {
            const Tile& own = At(row / 2, column / 2);
            const Tile& before = At((row + 1) / 2 - 1, (column + 1) / 2 - 1);
            m_protected[static_cast<size_t>(row) * static_cast<size_t>(m_classColumns) +
                        static_cast<size_t>(column)] = !IsOrdinary(before, own, threshold);
        }
    }
}

const TextTiles::Tile& TextTiles::At(int32_t row, int32_t column) const {
    row = std::clamp(row, 0, m_rows - 1);
    column = std::clamp(column, 0, m_columns - 1);
    return m_tiles[static_cast<size_t>(row) * static_cast<size_t>(m_columns) +
                   static_cast<size_t>(column)];
}

TextTiles::Tile& TextTiles::At(int32_t row, int32_t column) {
    return const_cast<Tile&>(std::as_const(*this).At(row, column));
}

void TextTiles::CountNeighbours(int32_t threshold) {
    for (int32_t row = 0; row < m_rows; ++row) {
        for (int32_t column = 0; column < m_columns; ++column) {
            const bool isFirstRow = row == 0;
            const bool isFirstColumn = column == 0;
            const bool isLastRow = row == m_rows - 1;
            const bool isLastColumn = column == m_columns - 1;
            int32_t count = 0;
            const auto look = [&](int32_t down, int32_t right) {
                count += At(row + down, column + right).score > threshold;
            };
            if (!isFirstRow && !isFirstColumn) look(-1, -1);
            if (!isLastRow && !isFirstColumn) look(1, -1);
            if (!isLastRow && !isLastColumn) {
                look(1, 1);
                if (!isFirstRow) look(-1, 1);
                if (!isFirstColumn) look(0, -1);
                look(0, 1);
                if (!isFirstRow) look(-1, 0);
                look(1, 0);
            }
            // For the neighbours that tiles at the border don't have.
            const int borders = isFirstRow + isFirstColumn + isLastRow + isLastColumn;
            At(row, column).neighbours = count + std::min(borders, 2);
        }
    }
}

void TextTiles::MarkText(int32_t threshold) {
    if (m_rows <= 5 || m_columns <= 5) return;
    const auto protect = [](Tile& tile) {
        tile.isText = true;
        tile.isOrdinary = false;
    };
    // Areas that are mostly text, and those that are mostly not.
    constexpr int32_t kArea = 5;
    for (int32_t row = 0; row < m_rows; ++row) {
        for (int32_t column = 0; column < m_columns; ++column) {
            int count = 0;
            float level = 0;
            const auto forArea = [&](const auto& body) {
                for (int32_t y = row; y < row + kArea; ++y) {
                    for (int32_t x = column; x < column + kArea; ++x) body(At(y, x));
                }
            };
            forArea([&](const Tile& tile) {
                count += tile.score > threshold;
                level += tile.level;
            });
            Tile& centre = At(row + kArea / 2, column + kArea / 2);
            if (count > 12) {
                forArea([&](Tile& tile) {
                    if (tile.score > -2000) protect(tile);
                });
            } else if (count < 10) {
                centre.isOrdinary = true;
            }
            if (level / (kArea * kArea) < 0.4F) centre.isDark = true;
        }
    }
    // The ends of lines of text, and of upright ones.
    const auto forEnds = [&](int32_t length, int shortest, const auto& at, const auto& body) {
        int run = 0;
        for (int32_t i = 0; i < length; ++i) {
            const bool isInside = at(i).score > threshold;
            if (!isInside && run >= shortest) body(i);
            run = isInside ? run + 1 : 0;
        }
    };
    for (int32_t row = 0; row < m_rows; ++row) {
        const auto at = [&](int32_t column) -> Tile& { return At(row, column); };
        forEnds(m_columns, 5, at, [&](int32_t end) { protect(at(end)); });
    }
    for (int32_t column = 0; column < m_columns; ++column) {
        const auto at = [&](int32_t row) -> Tile& { return At(row, column); };
        forEnds(m_rows, 3, at, [&](int32_t end) {
            for (const int32_t row : {end - 1, end - 2}) {
                protect(At(row, column));
                protect(At(row, column - 1));
            }
        });
    }
    for (Tile& tile : m_tiles) {
        if (tile.score > 3 * threshold) protect(tile);
    }
}

// Whether pixels that lie in these two tiles are filtered like a picture.
bool TextTiles::IsOrdinary(const Tile& before, const Tile& own, int32_t threshold) const {
    if (before.isOrdinary || before.isDark) return true;
    const bool isAlone = before.neighbours <= 1 && own.neighbours <= 1;
    const bool isText = before.isText && !isAlone;
    constexpr int32_t kMostNeighbours = 4;
    return (before.score <= threshold || isAlone) && !isText &&
           before.neighbours <= kMostNeighbours && own.neighbours <= kMostNeighbours;
}

template TextTiles::TextTiles(const Rows<const uint8_t>&, const uint8_t*, float);
template TextTiles::TextTiles(const Rows<const uint16_t>&, const uint8_t*, float);

}  // namespace qm
