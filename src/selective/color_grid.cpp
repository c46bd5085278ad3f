#include "selective/color_grid.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <limits>
#include <type_traits>

#include "base/vector_code.h"
#include "color/pixel_layout.h"
#include "selective/apply_corrections.h"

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

constexpr int32_t kPart = 256;  // pixels that are worked on at a time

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

// Where the colours of a part of a row lie in the grid, and the shares of the four nodes in them.
template <class Number>
struct Places {
    std::array<int32_t, kPart> cells;
    std::array<int32_t, kPart> tetrahedra;
    std::array<std::array<Number, kPart>, 4> shares;
};

// Splits a sample into the number of a node and the way to the next. For whole numbers the full way
// is so long that every share of a node is a whole number too.
struct Split8 {
    static constexpr int32_t kFullWay = 16;
    static int32_t Node(uint8_t value) { return value >> 3; }
    static int32_t Way(uint8_t value) { return (value & 7) * 2; }
};
struct Split16 {
    static constexpr int32_t kFullWay = 4096;
    static int32_t Node(uint16_t value) { return value >> 11; }
    static int32_t Way(uint16_t value) { return (value & 2047) * 2; }
};
struct SplitDouble {
    static constexpr double kFullWay = 1;
    // The last node stands for 65536 steps of a 16-bit sample, the value 1 for 65535. What is no
    // number becomes 0.
    static double Position(double value) {
        return std::min(std::max(0.0, value), 1.0) * (65535.0 / 2048);
    }
    static int32_t Node(double value) { return static_cast<int32_t>(Position(value)); }
    static double Way(double value) { return Position(value) - Node(value); }
};

template <class Split, class Sample, class Number>
[[gnu::always_inline]] inline void FindPlaces(const Rows<const Sample>& in,
                                              Places<Number>& places) {
    constexpr Number kFull = Split::kFullWay;
    const int32_t count = in.width;
    const ptrdiff_t step = in.pixelStep;
    std::array<std::array<Sample, kPart>, 3> pixels;
    for (int i = 0; i < 3; ++i) {
        const Sample* source = in.Row(0, i);
        for (int32_t x = 0; x < count; ++x) pixels[i][x] = source[x * step];
    }
    for (int32_t x = 0; x < count; ++x) {
        places.cells[x] = Split::Node(pixels[0][x]) * kRedStep +
                          Split::Node(pixels[1][x]) * kGreenStep +
                          Split::Node(pixels[2][x]) * kBlueStep;
        const Number red = Split::Way(pixels[0][x]);
        const Number green = Split::Way(pixels[1][x]);
        const Number blue = Split::Way(pixels[2][x]);

        // Which tetrahedron it is, and the ways from its corner. Written without branches, so that
        // many pixels are done at once.
        int32_t tetrahedron = 4;
        Number first = (red - green - blue + kFull) / 2;
        Number second = (green - red - blue + kFull) / 2;
        Number third = (blue - red - green + kFull) / 2;
        const auto choose = [&](bool isInside, int32_t index, Number fromRed, Number fromGreen,
                                Number fromBlue) {
            tetrahedron = isInside ? index : tetrahedron;
            first = isInside ? fromRed : first;
            second = isInside ? fromGreen : second;
            third = isInside ? fromBlue : third;
        };
        choose(red + green - blue >= kFull, 3, kFull - red, kFull - green, blue);
        choose(red + blue - green >= kFull, 2, kFull - red, green, kFull - blue);
        choose(green + blue - red >= kFull, 1, red, kFull - green, kFull - blue);
        choose(red + green + blue <= kFull, 0, red, green, blue);
        places.tetrahedra[x] = tetrahedron;
        places.shares[0][x] = kFull - first - second - third;
        places.shares[1][x] = first;
        places.shares[2][x] = second;
        places.shares[3][x] = third;
    }
}

// Adds up the colours of nodes times their shares. Reads one sample more than a node has, because
// four are as quick as one.
template <class Sample, class Number>
class ColorSum {
 public:
    void Add(const Sample* node, Number share) {
        Samples color;
        std::memcpy(&color, node, sizeof(color));
        m_sums += __builtin_convertvector(color, Numbers) * share;
    }
    Sample Get(int plane) const {
        if constexpr (std::is_floating_point_v<Sample>) {
            return std::min(std::max(0.0, m_sums[plane]), 1.0);
        } else {
            return static_cast<Sample>(static_cast<uint32_t>(m_sums[plane]) / Split16::kFullWay);
        }
    }

 private:
    using Samples [[gnu::vector_size(4 * sizeof(Sample))]] = Sample;
    using Numbers [[gnu::vector_size(4 * sizeof(Number))]] = Number;
    Numbers m_sums{};
};
// Two bytes at a time, each with 16 bits of room: sums have 12.
template <>
class ColorSum<uint8_t, int32_t> {
 public:
    void Add(const uint8_t* node, int32_t share) {
        uint32_t color;
        std::memcpy(&color, node, sizeof(color));
        m_sums[0] += (color & 0x00FF00FF) * share;
        m_sums[1] += (color >> 8 & 0x00FF00FF) * share;
    }
    uint8_t Get(int plane) const {
        return static_cast<uint8_t>((m_sums[plane & 1] >> (plane & 2) * 8) / Split8::kFullWay);
    }

 private:
    static_assert(std::endian::native == std::endian::little);
    uint32_t m_sums[2] = {};
};

template <class Sample, class Number>
[[gnu::always_inline]] inline void MixNodes(const ColorGrid<Sample>& grid,
                                            const Places<Number>& places, const Rows<Sample>& out) {
    const int32_t count = out.width;
    const ptrdiff_t pixelStep = out.pixelStep;
    const ptrdiff_t planeStep = out.planeStep;
    const Sample* samples = grid.samples.data();
    Sample* __restrict pixel = out.data;
    for (int32_t x = 0; x < count; ++x) {
        const Sample* cell = samples + places.cells[x];
        const int32_t* nodes = kNodes[places.tetrahedra[x]];
        ColorSum<Sample, Number> sum;
        for (int i = 0; i < 4; ++i) sum.Add(cell + nodes[i], places.shares[i][x]);
        for (int i = 0; i < 3; ++i) pixel[i * planeStep] = sum.Get(i);
        pixel += pixelStep;
    }
}

QM_WIDE_VECTORS void LookUp(const ColorGrid8& grid, const Rows<const uint8_t>& in,
                            const Rows<uint8_t>& out) {
    Places<int32_t> places;
    FindPlaces<Split8>(in, places);
    MixNodes(grid, places, out);
}
QM_WIDE_VECTORS void LookUp(const ColorGrid16& grid, const Rows<const uint16_t>& in,
                            const Rows<uint16_t>& out) {
    Places<int32_t> places;
    FindPlaces<Split16>(in, places);
    MixNodes(grid, places, out);
}
QM_WIDE_VECTORS void LookUp(const ColorGridDouble& grid, const Rows<const double>& in,
                            const Rows<double>& out) {
    Places<double> places;
    FindPlaces<SplitDouble>(in, places);
    MixNodes(grid, places, out);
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
    ApplyRangeTables<uint8_t>(tables, grid.AsRow(), grid.AsRow());
    return grid;
}

template <class Sample>
void ApplyColorGrid(const ColorGrid<Sample>& grid, const Rows<const Sample>& in,
                    const Rows<Sample>& out) {
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t left = 0; left < width; left += kPart) {
            const int32_t count = std::min(kPart, width - left);
            LookUp(grid, CutRow(in, row, left, count), CutRow(out, row, left, count));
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
    std::ranges::transform(grid.samples, result.samples.begin(), [kFull](double value) {
        return static_cast<Sample>(std::clamp(value * kFull + 0.5, 0.0, kFull));
    });
    return result;
}
template ColorGrid8 ConvertColorGrid(const ColorGridDouble&);
template ColorGrid16 ConvertColorGrid(const ColorGridDouble&);

}  // namespace qm
