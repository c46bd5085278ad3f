// `ColorPipeline` is one colour conversion as a chain of steps on floats: curves, matrices and
// look-up grids. The colour-management library works the chain out from the profiles. It is run
// here because the library is either exact or fast, not both: its fast form misses dark and
// saturated colours by up to 8 % of the range, its exact form takes more than ten times as long.
#pragma once

#include <lcms2.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

class ColorPipeline {
 public:
    static constexpr int kMaxChannels = 4;
    static constexpr int kBlockPixels = 256;
    // The channels of up to `kBlockPixels` pixels, each from 0 to 1.
    using Block = std::array<std::array<float, kBlockPixels>, kMaxChannels>;
    using GridColor = std::array<float, kMaxChannels>;

    // Null for chains with more channels or with steps that pictures don't need, as those of named
    // colours.
    static std::unique_ptr<const ColorPipeline> Compile(const cmsPipeline* chain);

    // Converts the first `count` pixels in place; may be called from many threads.
    void Evaluate(Block& block, int32_t count) const;
    // The same for a row of at most `kBlockPixels` pixels with 8 bits a sample, which go through
    // the first curves by table.
    void EvaluateBytes(const Rows<const uint8_t>& row, Block& block) const;

 private:
    // A function of 0 ... 1. Its entries lie close together near 0, where colour curves are steep.
    struct Curve {
        std::vector<float> entries;
    };
    struct Curves {
        std::vector<std::shared_ptr<const Curve>> channels;
    };
    struct Matrix {
        int inputs = 0;
        int outputs = 0;
        std::array<std::array<float, kMaxChannels>, kMaxChannels> factors{};  // by output
        std::array<float, kMaxChannels> offsets{};
    };
    struct Grid {
        int inputs = 0;
        int outputs = 0;
        std::array<int32_t, kMaxChannels> nodes{};    // along the axis of each input
        std::array<int32_t, kMaxChannels> strides{};  // in colours
        std::vector<GridColor> colors;
        void (*lookUp)(const Grid& grid, Block& block, int32_t count) = nullptr;
    };
    class Compiler;

    // The first `Linear` inputs are interpolated one by one, the others together.
    template <int Linear, int Sorted>
    static void LookUpGrid(const Grid& grid, Block& block, int32_t count);

    static void Apply(const Curves& curves, Block& block, int32_t count);
    static void Apply(const Matrix& matrix, Block& block, int32_t count);
    static void Apply(const Grid& grid, Block& block, int32_t count);

    void EvaluateFrom(size_t step, Block& block, int32_t count) const;

    std::vector<std::variant<Curves, Matrix, Grid>> m_steps;
    // What the first step makes of each byte, for each channel; empty when it has no curves.
    std::vector<std::array<float, 256>> m_byteCurves;
};

}  // namespace qm
