#include "selective/color_grid.h"

#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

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

// The four nodes around a colour and their shares in it. A cell is divided into five tetrahedra.
template <class Number>
struct CellWeights {
    int nodes[4];  // bit 4: next in red, 2: in green, 1: in blue
    Number shares[4];

    // The fractions run from 0 to `one`, which is even.
    CellWeights(Number red, Number green, Number blue, Number one) {
        if (red + green + blue <= one) {
            Set({0, 1, 2, 4}, {one - red - green - blue, blue, green, red});
        } else if (green + blue - red >= one) {
            Set({3, 2, 1, 7}, {green + blue - red - one, one - blue, one - green, red});
        } else if (red + blue - green >= one) {
            Set({5, 4, 7, 1}, {red + blue - green - one, one - blue, green, one - red});
        } else if (red + green - blue >= one) {
            Set({6, 7, 4, 2}, {red + green - blue - one, blue, one - green, one - red});
        } else {
            const Number a = (red - green - blue + one) / 2;
            const Number b = (green - red - blue + one) / 2;
            const Number c = (blue - red - green + one) / 2;
            Set({7, 4, 2, 1}, {one - a - b - c, a, b, c});
        }
    }

 private:
    void Set(const int (&newNodes)[4], const Number (&newShares)[4]) {
        std::copy_n(newNodes, 4, nodes);
        std::copy_n(newShares, 4, shares);
    }
};

constexpr int kBlueStep = 3;
constexpr int kGreenStep = kGridNodes * kBlueStep;
constexpr int kRedStep = kGridNodes * kGreenStep;

constexpr int NodeOffset(int node) {
    return (node & 4 ? kRedStep : 0) + (node & 2 ? kGreenStep : 0) + (node & 1 ? kBlueStep : 0);
}

template <class Number>
struct Cell {
    int offset;  // of the first node in the grid
    CellWeights<Number> weights;
};

// In all three `one` is so large that every share is a whole number, or a double.
Cell<int32_t> FindCell(uint8_t red, uint8_t green, uint8_t blue) {
    return {(red >> 3) * kRedStep + (green >> 3) * kGreenStep + (blue >> 3) * kBlueStep,
            {(red & 7) * 2, (green & 7) * 2, (blue & 7) * 2, 16}};
}
Cell<int32_t> FindCell(uint16_t red, uint16_t green, uint16_t blue) {
    return {(red >> 11) * kRedStep + (green >> 11) * kGreenStep + (blue >> 11) * kBlueStep,
            {(red & 2047) * 2, (green & 2047) * 2, (blue & 2047) * 2, 4096}};
}
Cell<double> FindCell(double red, double green, double blue) {
    // The last node stands for 65536 steps of a 16-bit sample, the value 1 for 65535.
    constexpr double kScale = 65535.0 / 2048;
    std::array<double, 3> position{red, green, blue};
    std::array<int, 3> index;
    for (int i = 0; i < 3; ++i) {
        // Written so that a value that is no number becomes 0.
        position[i] = (position[i] > 0 ? std::min(position[i], 1.0) : 0) * kScale;
        index[i] = static_cast<int>(position[i]);
        position[i] -= index[i];
    }
    return {index[0] * kRedStep + index[1] * kGreenStep + index[2] * kBlueStep,
            {position[0], position[1], position[2], 1.0}};
}

template <class Sample>
void LookUp(const ColorGrid<Sample>& grid, const Sample* source, ptrdiff_t sourceStep,
            Sample* destination, ptrdiff_t destinationStep) {
    const auto [offset, weights] = FindCell(source[0], source[sourceStep], source[2 * sourceStep]);
    const Sample* nodes[4];
    for (int i = 0; i < 4; ++i) {
        nodes[i] = grid.samples.data() + offset + NodeOffset(weights.nodes[i]);
    }
    for (int plane = 0; plane < 3; ++plane) {
        auto sum = nodes[0][plane] * weights.shares[0] + nodes[1][plane] * weights.shares[1] +
                   nodes[2][plane] * weights.shares[2] + nodes[3][plane] * weights.shares[3];
        if constexpr (std::is_floating_point_v<Sample>) {
            sum = std::clamp(sum, 0.0, 1.0);
        } else {
            sum >>= sizeof(Sample) == 1 ? 4 : 12;
        }
        destination[plane * destinationStep] = static_cast<Sample>(sum);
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
    ApplyRangeTables<uint8_t>(tables, grid.AsRow(), grid.AsRow());
    return grid;
}

template <class Sample>
void ApplyColorGrid(const ColorGrid<Sample>& grid, const Rows<const Sample>& in,
                    const Rows<Sample>& out) {
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        const Sample* source = in.Row(row);
        Sample* destination = out.Row(row);
        for (int32_t x = 0; x < std::min(in.width, out.width); ++x) {
            LookUp(grid, source, in.planeStep, destination, out.planeStep);
            source += in.pixelStep;
            destination += out.pixelStep;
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
