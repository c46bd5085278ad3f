#include "engine/color/color_grid.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <limits>
#include <type_traits>

#include "engine/base/threads/vector_code.h"
#include "engine/color/pixel_groups.h"

namespace qm {
namespace {

template <class Sample>
Sample NodeValue(int index) {
    if constexpr (std::is_floating_point_v<Sample>) {
        return NodeValue<uint16_t>(index) / Sample{65535};
    } else {
        constexpr int kFull = std::numeric_limits<Sample>::max();
        return static_cast<Sample>(std::min(index * ((kFull + 1) / (kGridNodes - 1)), kFull));
    }
}

constexpr int32_t kBlueStep = 3;
constexpr int32_t kGreenStep = kGridNodes * kBlueStep;
constexpr int32_t kRedStep = kGridNodes * kGreenStep;

// Splits a sample into the number of a node and the way to the next. For whole numbers the full way
// is so long that every share of a node is a whole number too.
template <class Sample>
struct Split {
    using Number = int32_t;
    static constexpr int kWayBits = 8 * sizeof(Sample) - 5;
    static constexpr Number kFullWay = 2 << kWayBits;
    static Number Node(Sample value) { return value >> kWayBits; }
    static Number Way(Sample value) { return (value & ((1 << kWayBits) - 1)) * 2; }
};
template <>
struct Split<double> {
    using Number = double;
    static constexpr double kFullWay = 1;
    // The last node stands for 65536 steps of a 16-bit sample, the value 1 for 65535. What is no
    // number becomes 0.
    static double Position(double value) {
        return std::min(std::max(0.0, value), 1.0) * (65535.0 / 2048);
    }
    static int32_t Node(double value) { return static_cast<int32_t>(Position(value)); }
    static double Way(double value) { return Position(value) - Node(value); }
};

// The four nodes between which each colour of a group lies, and their shares in it.
template <class Sample>
struct Places {
    using Number = typename Split<Sample>::Number;
    std::array<PixelPlane<int32_t>, 4> nodes;
    std::array<PixelPlane<Number>, 4> shares;
};

// A cell of the grid is divided into five tetrahedra: one in the middle and one at each of the four
// corners that it leaves out. The shares are first worked out for the middle one. If a colour lies
// outside, the share of one node is negative; then the corner opposite of that node takes its
// place.
template <class Sample>
QM_WIDE_VECTORS void FindPlaces(const PixelGroup<Sample>& source, Places<Sample>& places) {
    using Sides = Split<Sample>;
    using Number = typename Sides::Number;
    constexpr int32_t kLastNode = kRedStep + kGreenStep + kBlueStep;
    constexpr int32_t kNodes[4] = {kLastNode, kRedStep, kGreenStep, kBlueStep};
    for (int x = 0; x < kGroupPixels; ++x) {
        const int32_t cell = Sides::Node(source[0][x]) * kRedStep +
                             Sides::Node(source[1][x]) * kGreenStep +
                             Sides::Node(source[2][x]) * kBlueStep;
        const Number red = Sides::Way(source[0][x]);
        const Number green = Sides::Way(source[1][x]);
        const Number blue = Sides::Way(source[2][x]);
        const Number last = (red + green + blue - Sides::kFullWay) / 2;
        const Number shares[4] = {last, red - last, green - last, blue - last};
        const Number outside = std::min(std::min(std::min(shares[0], shares[1]), Number{0}),
                                        std::min(shares[2], shares[3]));
        for (int i = 0; i < 4; ++i) {
            places.nodes[i][x] = cell + (shares[i] < 0 ? kLastNode - kNodes[i] : kNodes[i]);
            places.shares[i][x] = std::abs(shares[i] + outside);
        }
    }
}

// Mixes the colours of the nodes, 8 or 16 bits. The samples of a node are read as one number, with
// one more that doesn't count.
template <class Sample>
QM_WIDE_VECTORS void MixNodes(const ColorGrid<Sample>& grid, const Places<Sample>& places,
                              PixelGroup<Sample>& result) {
    using Color = std::conditional_t<sizeof(Sample) == 1, uint32_t, uint64_t>;
    static_assert(std::endian::native == std::endian::little);
    constexpr int kBits = 8 * sizeof(Sample);
    constexpr uint32_t kFullWay = Split<Sample>::kFullWay;
    const Sample* samples = grid.samples.data();
    std::array<PixelPlane<Color>, 4> colors;
    for (int i = 0; i < 4; ++i) {
#pragma GCC unroll 8
        for (int x = 0; x < kGroupPixels; ++x) {
            std::memcpy(&colors[i][x], samples + places.nodes[i][x], sizeof(Color));
        }
    }
    for (int plane = 0; plane < 3; ++plane) {
        for (int x = 0; x < kGroupPixels; ++x) {
            uint32_t sum = 0;
            for (int i = 0; i < 4; ++i) {
                sum += static_cast<Sample>(colors[i][x] >> plane * kBits) *
                       static_cast<uint32_t>(places.shares[i][x]);
            }
            result[plane][x] = static_cast<Sample>(sum / kFullWay);
        }
    }
}

QM_WIDE_VECTORS void MixNodes(const ColorGridDouble& grid, const Places<double>& places,
                              PixelGroup<double>& result) {
    using Four [[gnu::vector_size(32)]] = double;
    for (int x = 0; x < kGroupPixels; ++x) {
        Four sums{};
        for (int i = 0; i < 4; ++i) {
            Four color;
            std::memcpy(&color, grid.samples.data() + places.nodes[i][x], sizeof(color));
            sums += color * places.shares[i][x];
        }
        for (int i = 0; i < 3; ++i) result[i][x] = std::min(std::max(0.0, sums[i]), 1.0);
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

template <class Sample>
void ApplyColorGrid(const ColorGrid<Sample>& grid, const Rows<const Sample>& in,
                    const Rows<Sample>& out) {
    const int32_t width = std::min(in.width, out.width);
    PixelGroup<Sample> source{};
    PixelGroup<Sample> result;
    Places<Sample> places;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t x = 0; x < width; x += kGroupPixels) {
            const int32_t count = std::min(kGroupPixels, width - x);
            LoadGroup(in, row, x, count, source);
            FindPlaces(source, places);
            MixNodes(grid, places, result);
            StoreGroup(result, out, row, x, count);
        }
    }
}
template void ApplyColorGrid(const ColorGrid8&, const Rows<const uint8_t>&, const Rows<uint8_t>&);
template void ApplyColorGrid(const ColorGrid16&, const Rows<const uint16_t>&,
                             const Rows<uint16_t>&);
template void ApplyColorGrid(const ColorGridDouble&, const Rows<const double>&,
                             const Rows<double>&);

template <class Sample>
ColorGrid<Sample> ConvertColorGrid(const ColorGridDouble& grid) {
    constexpr double kFull = std::numeric_limits<Sample>::max();
    ColorGrid<Sample> result;
    std::ranges::transform(grid.samples, result.samples.begin(), [kFull](double value) {
        return static_cast<Sample>(std::clamp(value * kFull + 0.5, 0.0, kFull));
    });
    return result;
}
template ColorGrid8 ConvertColorGrid(const ColorGridDouble&);
template ColorGrid16 ConvertColorGrid(const ColorGridDouble&);

}  // namespace qm
