/*
 * Corrects colours by looking them up in a grid of nodes spread evenly over red, green and blue,
 * and makes such grids. ApplyColorGrid cuts each row into parts; FindPlaces turns the pixels of a
 * part into four nodes and their shares, and MixNodes adds up the colours of the nodes by these
 * shares. Both rely on the order of samples that MakeIdentityGrid sets: red changes slowest, blue
 * quickest. The remaining functions correct the nodes themselves, blend by a mask or change the
 * number format.
 */
#include "selective/color_grid.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <limits>
#include <type_traits>

#include "base/vector_code.h"
#include "color/pixel_layout.h"
#include "pipeline/fetch_ahead.h"
#include "selective/apply_corrections.h"

namespace qm {
namespace {

// Nodes are 8 apart at 8 bits and 2048 at 16, which puts the last one a step past the largest
// sample, so it is held at the maximum: node 31 is 248, node 32 is 255 rather than 256.
template <class Sample>
Sample NodeValue(int index) {
    if constexpr (std::is_floating_point_v<Sample>) {
        return NodeValue<uint16_t>(index) / Sample{65535};
    } else {
        constexpr int kFull = std::numeric_limits<Sample>::max();
        return static_cast<Sample>(std::min(index * ((kFull + 1) / (kGridNodes - 1)), kFull));
    }
}

constexpr int32_t kPart = 256;  // pixels that are worked on at a time

// Steps count samples, not nodes. They follow the loops of MakeIdentityGrid and have to change
// with them.
constexpr int32_t kBlueStep = 3;
constexpr int32_t kGreenStep = kGridNodes * kBlueStep;
constexpr int32_t kRedStep = kGridNodes * kGreenStep;

// A cell of the grid is divided into five tetrahedra: one at each of four corners, the last in the
// middle. These are the places of their nodes.
constexpr int32_t kNodes[5][4] = {
    {0, kRedStep, kGreenStep, kBlueStep},
    {kGreenStep + kBlueStep, kRedStep + kGreenStep + kBlueStep, kBlueStep, kGreenStep},
    {kRedStep + kBlueStep, kBlueStep, kRedStep + kGreenStep + kBlueStep, kRedStep},
    {kRedStep + kGreenStep, kGreenStep, kRedStep, kRedStep + kGreenStep + kBlueStep},
    {kRedStep + kGreenStep + kBlueStep, kRedStep, kGreenStep, kBlueStep},
};

// The four nodes between which each colour of a part of a row lies, and their shares in it.
template <class Number>
struct Places {
    std::array<std::array<int32_t, kPart>, 4> nodes;
    // For each pixel the four add up to the full way, so MixNodes can divide by a constant or, for
    // doubles, not at all.
    std::array<std::array<Number, kPart>, 4> shares;
};

// Splits a sample into the number of a node and the way to the next. For whole numbers the full way
// is so long that every share of a node is a whole number too.
template <class Sample>
struct Split {
    using Number = int32_t;
    // The top five bits choose the cell, 0 to 31, so the node after it is still in the grid.
    static constexpr int kWayBits = 8 * sizeof(Sample) - 5;
    static constexpr Number kFullWay = 2 << kWayBits;
    static Number Node(Sample value) { return value >> kWayBits; }
    // Doubled to make every way even: the shares in the middle tetrahedron are halves of sums of
    // ways.
    static Number Way(Sample value) { return (value & ((1 << kWayBits) - 1)) * 2; }
};
template <>
struct Split<double> {
    using Number = double;
    static constexpr double kFullWay = 1;
    // The last node stands for 65536 steps of a 16-bit sample, the value 1 for 65535. What is no
    // number becomes 0.
    static double Position(double value) {
        // The order of arguments matters: std::max returns its first one when the other is NaN.
        // The largest position is just below 32, so Node gives at most 31.
        return std::min(std::max(0.0, value), 1.0) * (65535.0 / 2048);
    }
    static int32_t Node(double value) { return static_cast<int32_t>(Position(value)); }
    static double Way(double value) { return Position(value) - Node(value); }
};

// Takes at most kPart pixels. The whole part is read before MixNodes writes any of it, which lets
// source and destination be the same rows.
template <class Sample, class Number>
QM_WIDE_VECTORS void FindPlaces(const Rows<const Sample>& in, Places<Number>& places) {
    using Sides = Split<Sample>;
    constexpr Number kFull = Sides::kFullWay;
    const int32_t count = in.width;
    const ptrdiff_t step = in.pixelStep;
    std::array<std::array<Sample, kPart>, 3> pixels;
    for (int i = 0; i < 3; ++i) {
        const Sample* source = in.Row(0, i);
        for (int32_t x = 0; x < count; ++x) pixels[i][x] = source[x * step];
    }
    for (int32_t x = 0; x < count; ++x) {
        const int32_t cell = Sides::Node(pixels[0][x]) * kRedStep +
                             Sides::Node(pixels[1][x]) * kGreenStep +
                             Sides::Node(pixels[2][x]) * kBlueStep;
        const Number red = Sides::Way(pixels[0][x]);
        const Number green = Sides::Way(pixels[1][x]);
        const Number blue = Sides::Way(pixels[2][x]);

        // Which tetrahedron it is, and the ways from its corner. Written without branches, so that
        // many pixels are done at once.
        std::array<int32_t, 4> nodes{kNodes[4][0], kNodes[4][1], kNodes[4][2], kNodes[4][3]};
        // The middle tetrahedron is assumed until a corner fits. At 8 bits the pixel 12, 20, 6
        // lies in cell 1, 2, 0 with ways 8, 8, 12 of 16. No corner test holds, so the shares are
        // 2, 2 and 6, with 6 left for the node farthest along all axes. On the identity grid red
        // becomes (8 * 8 + 8 * 16) / 16 = 12 again.
        Number first = (red - green - blue + kFull) / 2;
        Number second = (green - red - blue + kFull) / 2;
        Number third = (blue - red - green + kFull) / 2;
        const auto choose = [&](bool isInside, int32_t index, Number fromRed, Number fromGreen,
                                Number fromBlue) {
            for (int i = 0; i < 4; ++i) nodes[i] = isInside ? kNodes[index][i] : nodes[i];
            first = isInside ? fromRed : first;
            second = isInside ? fromGreen : second;
            third = isInside ? fromBlue : third;
        };
        // Each test asks whether the colour is on the corner's side of the plane through that
        // corner's three neighbours. If two tests hold, the colour lies on an edge that both
        // tetrahedra share, and either gives the same mix.
        choose(red + green - blue >= kFull, 3, kFull - red, kFull - green, blue);
        choose(red + blue - green >= kFull, 2, kFull - red, green, kFull - blue);
        choose(green + blue - red >= kFull, 1, red, kFull - green, kFull - blue);
        choose(red + green + blue <= kFull, 0, red, green, blue);
        for (int i = 0; i < 4; ++i) places.nodes[i][x] = cell + nodes[i];
        places.shares[0][x] = kFull - first - second - third;
        places.shares[1][x] = first;
        places.shares[2][x] = second;
        places.shares[3][x] = third;
    }
}

// Mixes the colours of the nodes, 8 or 16 bits. The samples of a node are read as one number, with
// one more that doesn't count.
template <class Sample>
QM_WIDE_VECTORS void MixNodes(const ColorGrid<Sample>& grid, const Places<int32_t>& places,
                              const Rows<Sample>& out) {
    using Color = std::conditional_t<sizeof(Sample) == 1, uint32_t, uint64_t>;
    // The shifts below expect red, the first sample in memory, in the lowest bits.
    static_assert(std::endian::native == std::endian::little);
    constexpr int kBits = 8 * sizeof(Sample);
    constexpr uint32_t kFullWay = Split<Sample>::kFullWay;
    const int32_t count = out.width;
    const ptrdiff_t step = out.pixelStep;
    const Sample* samples = grid.samples.data();
    std::array<std::array<Color, kPart>, 4> colors;
    for (int i = 0; i < 4; ++i) {
#pragma GCC unroll 8
        for (int32_t x = 0; x < count; ++x) {
            // At the last node the fourth sample lies behind the last colour, so the array must be
            // longer than the nodes need.
            std::memcpy(&colors[i][x], samples + places.nodes[i][x], sizeof(Color));
        }
    }
    for (int plane = 0; plane < 3; ++plane) {
        Sample* __restrict destination = out.Row(0, plane);
        for (int32_t x = 0; x < count; ++x) {
            // At most 65535 * 4096 at 16 bits, which fits.
            uint32_t sum = 0;
            for (int i = 0; i < 4; ++i) {
                sum += static_cast<Sample>(colors[i][x] >> plane * kBits) *
                       static_cast<uint32_t>(places.shares[i][x]);
            }
            destination[x * step] = static_cast<Sample>(sum / kFullWay);
        }
    }
}

// The shares add up to 1, so nothing is divided. The fourth lane only fills the register.
QM_WIDE_VECTORS void MixNodes(const ColorGridDouble& grid, const Places<double>& places,
                              const Rows<double>& out) {
    using Four [[gnu::vector_size(32)]] = double;
    for (int32_t x = 0; x < out.width; ++x) {
        Four sums{};
        for (int i = 0; i < 4; ++i) {
            Four color;
            std::memcpy(&color, grid.samples.data() + places.nodes[i][x], sizeof(color));
            sums += color * places.shares[i][x];
        }
        // Only the mixed colour is limited, so nodes outside 0 to 1 count in full.
        for (int i = 0; i < 3; ++i) out.At(x, 0, i) = std::min(std::max(0.0, sums[i]), 1.0);
    }
}

}  // namespace

template <class Sample>
ColorGrid<Sample> MakeIdentityGrid() {
    ColorGrid<Sample> grid;
    Sample* node = grid.samples.data();
    for (int red = 0; red < kGridNodes; ++red) {
        for (int green = 0; green < kGridNodes; ++green) {
            for (int blue = 0; blue < kGridNodes; ++blue) {
                *node++ = NodeValue<Sample>(red);
                *node++ = NodeValue<Sample>(green);
                *node++ = NodeValue<Sample>(blue);
            }
        }
    }
    return grid;
}
template ColorGrid8 MakeIdentityGrid();
template ColorGrid16 MakeIdentityGrid();
template ColorGridDouble MakeIdentityGrid();

ColorGrid8 BuildColorGrid8(const RangeCorrectionRecord& tables) {
    ColorGrid8 grid = MakeIdentityGrid<uint8_t>();
    // The nodes serve as one row of pixels, corrected in place. No place in the image is given, so
    // the mask of the tables stays out of the grid and has to be applied with
    // ApplyMaskedColorGrid.
    ApplyRangeTables<uint8_t>(tables, grid.AsRow(), grid.AsRow());
    return grid;
}

template <class Sample>
void ApplyColorGrid(const ColorGrid<Sample>& grid, const Rows<const Sample>& in,
                    const Rows<Sample>& out) {
    const int32_t width = std::min(in.width, out.width);
    Places<typename Split<Sample>::Number> places;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t left = 0; left < width; left += kPart) {
            const int32_t count = std::min(kPart, width - left);
            FetchAhead(in, row, left + 2 * kPart, kPart);
            FetchAhead(out, row, left + 2 * kPart, kPart);
            FindPlaces(CutRow(in, row, left, count), places);
            MixNodes(grid, places, CutRow(out, row, left, count));
        }
    }
}
template void ApplyColorGrid(const ColorGrid8&, const Rows<const uint8_t>&, const Rows<uint8_t>&);
template void ApplyColorGrid(const ColorGrid16&, const Rows<const uint16_t>&,
                             const Rows<uint16_t>&);
template void ApplyColorGrid(const ColorGridDouble&, const Rows<const double>&,
                             const Rows<double>&);

void ApplyMaskedColorGrid(const ColorGrid8& grid, const LayerMask& mask,
                          const Rows<const uint8_t>& in, const Rows<uint8_t>& out,
                          PixelPlace place) {
    const int32_t width = std::min(in.width, out.width);
    std::vector<uint8_t> coverage(width);
    // The corrected row is kept apart, because the blend still needs the source, which would be
    // lost if `out` were the same rows.
    std::vector<uint8_t> corrected(size_t{3} * width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        const Rows<const uint8_t> source = in.Part(row, 1);
        if (!mask.FillCoverage({place.x, place.y + row}, coverage)) {
            CopyChannels(source, out.Part(row, 1));
            continue;
        }
        const Rows<uint8_t> full = PlanarRows(corrected.data(), width, 1, 3);
        ApplyColorGrid(grid, source, full);
        for (int plane = 0; plane < 3; ++plane) {
            for (int32_t x = 0; x < width; ++x) {
                // Each quotient is rounded down by itself, so the sum can't pass 255. With
                // coverage 128, a source of 200 and a corrected 100 give 99 + 50 = 149.
                out.At(x, row, plane) =
                    static_cast<uint8_t>((255 - coverage[x]) * source.At(x, 0, plane) / 255 +
                                         coverage[x] * full.At(x, 0, plane) / 255);
            }
        }
    }
}

template <class Sample>
ColorGrid<Sample> ConvertColorGrid(const ColorGridDouble& grid) {
    constexpr double kFull = std::numeric_limits<Sample>::max();
    ColorGrid<Sample> result;
    // Adding 0.5 rounds to the nearest: 0.5 becomes 128 at 8 bits. The limits hold 1, which gives
    // 255.5, at 255 and catch nodes outside 0 to 1.
    std::ranges::transform(grid.samples, result.samples.begin(), [kFull](double value) {
        return static_cast<Sample>(std::clamp(value * kFull + 0.5, 0.0, kFull));
    });
    return result;
}
template ColorGrid8 ConvertColorGrid(const ColorGridDouble&);
template ColorGrid16 ConvertColorGrid(const ColorGridDouble&);

}  // namespace qm
