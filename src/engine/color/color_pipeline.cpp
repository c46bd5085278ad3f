/*
 * Turns a chain of lcms stages into steps of its own and runs blocks of up to 256 pixels through
 * them in place, with one plane for each channel. While translating, `Compiler` holds one open
 * piece, either functions or a matrix, joins neighbours of the same kind to it and writes it down
 * when another kind follows or `Take` ends the chain. Curves are sampled into tables and grids
 * copied into nodes of four channels, so converting pixels no longer calls the library. `Evaluate`
 * and `EvaluateBytes` run the finished steps, which don't change any more; the latter replaces a
 * first step of curves by byte tables.
 */
#include "engine/color/color_pipeline.h"

#include <lcms2_plugin.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <functional>
#include <utility>

#include "engine/base/threads/vector_code.h"
#include "engine/color/icc_elements.h"

namespace qm {
namespace {

// A curve is looked up by the bits of its argument as a floating-point number, shifted away from 0:
// the exponent chooses one of 12 octaves, the upper bits of the fraction an entry in it.
constexpr float kLowestKey = 1.0f / 4096;
constexpr int kOctaves = 12;
constexpr int kEntryBits = 9;
constexpr int kRestBits = 23 - kEntryBits;
constexpr uint32_t kLowestBits = std::bit_cast<uint32_t>(kLowestKey);
// 12 octaves of 512 entries make 6144, and one more holds the value at key 1, where a thirteenth
// octave would begin.
constexpr int kCurveEntries = (kOctaves << kEntryBits) + 1;

// Damaged profiles make values that are no numbers; they become 0.
inline float LimitToUnit(float value) { return std::min(std::max(0.0f, value), 1.0f); }

inline float ByteToUnit(uint8_t value) { return static_cast<float>(value) * (1 / 255.0f); }

// Reading the entries stands in a loop of its own, because it is the only step that can't be done
// for many values at once.
QM_WIDE_VECTORS void LookUpCurve(const float* __restrict entries, float* __restrict values,
                                 int32_t count) {
    std::array<int32_t, ColorPipeline::kBlockPixels> indices;
    std::array<float, ColorPipeline::kBlockPixels> rests;
    std::array<float, 2 * ColorPipeline::kBlockPixels> neighbours;
    // For 0.5 the key is 0.5 + 1/8192, in the octave that begins at entry 11 * 512 = 5632. It lies
    // 1/4096 of the way through, an eighth of an entry, so the index is 5632 and the rest 0.125.
    for (int32_t x = 0; x < count; ++x) {
        const float value = LimitToUnit(values[x]);
        const float key = value * (1 - kLowestKey) + kLowestKey;
        const auto bits = static_cast<int32_t>(std::bit_cast<uint32_t>(key) - kLowestBits);
        indices[x] = bits >> kRestBits;
        rests[x] = static_cast<float>(bits & ((1 << kRestBits) - 1)) / (1 << kRestBits);
    }
    // For the value 1 the index is 6144, the last real entry, and the one after it is read too;
    // `MakeCurve` appends a copy for this.
    for (int32_t x = 0; x < count; ++x) {
        std::memcpy(&neighbours[2 * x], entries + indices[x], 2 * sizeof(float));
    }
    for (int32_t x = 0; x < count; ++x) {
        const float lower = neighbours[2 * x];
        values[x] = lower + rests[x] * (neighbours[2 * x + 1] - lower);
    }
}

// One output of a matrix: the inputs are added in their order.
template <int Inputs>
QM_WIDE_VECTORS void SumProducts(const ColorPipeline::Block& inputs, const float* factors,
                                 float offset, float* __restrict output, int32_t count) {
    // `output` is declared to overlap nothing, so it can't be a plane of `inputs`.
    for (int32_t x = 0; x < count; ++x) {
        float sum = offset;
        for (int i = 0; i < Inputs; ++i) sum += factors[i] * inputs[i][x];
        output[x] = sum;
    }
}

// XYZ from 0 to 1 stand for 0 to almost 2.
constexpr double kXyzRange = 1 + 32767.0 / 32768;

// What L, a and b are differences of.
double CompressXyz(double t) {
    // Above 24/116 cubed, about 0.00886, this is the cube root, below it a straight line that
    // carries on under 0. Both give 24/116 where they meet.
    constexpr double kLimit = 24.0 / 116;
    return t > kLimit * kLimit * kLimit ? std::cbrt(t) : 841.0 / 108 * t + 16.0 / 116;
}
double ExpandXyz(double t) {
    // Here the limit is on the compressed side, 24/116 itself, so each branch undoes its
    // counterpart in `CompressXyz`.
    constexpr double kLimit = 24.0 / 116;
    return t > kLimit ? t * t * t : 108.0 / 841 * (t - 16.0 / 116);
}

using GridColor = ColorPipeline::GridColor;

// The channels of a node, which are always worked on together.
using ColorVector [[gnu::vector_size(sizeof(GridColor))]] = float;

// The copy works without the stricter alignment of a vector, which a `GridColor` doesn't promise.
inline ColorVector ReadNode(const GridColor* node) { return std::bit_cast<ColorVector>(*node); }

// Where the colours of a block lie in their cells along one axis.
struct GridAxis {
    std::array<float, ColorPipeline::kBlockPixels> fractions;
    // Kept for each pixel, though all start out equal, because `OrderAxes` exchanges them pixel by
    // pixel.
    std::array<int32_t, ColorPipeline::kBlockPixels> strides;  // to the next node, in colours
};

// Also moves `corners` along this axis to the cells.
QM_WIDE_VECTORS void FindCells(const float* __restrict values, int32_t nodes, int32_t stride,
                               int32_t count, int32_t* __restrict corners,
                               GridAxis& __restrict axis) {
    for (int32_t x = 0; x < count; ++x) {
        const float position = LimitToUnit(values[x]) * static_cast<float>(nodes - 1);
        // The last node begins no cell, so the value 1 belongs to the cell before it: with 33
        // nodes the position is 32, the index 31 and the fraction 1. This needs at least two
        // nodes, which `AddGrid` sees to.
        const int32_t index = std::min(static_cast<int32_t>(position), nodes - 2);
        corners[x] += index * stride;
        axis.fractions[x] = position - static_cast<float>(index);
        axis.strides[x] = stride;
    }
}

// For each colour, the axis with the larger fraction becomes the first.
QM_WIDE_VECTORS void OrderAxes(GridAxis& __restrict first, GridAxis& __restrict second,
                               int32_t count) {
    // All four values are read before any is written, and strides change places under the same
    // condition as fractions, so each fraction keeps the stride of its axis.
    for (int32_t x = 0; x < count; ++x) {
        const float a = first.fractions[x];
        const float b = second.fractions[x];
        const int32_t strideA = first.strides[x];
        const int32_t strideB = second.strides[x];
        first.fractions[x] = a < b ? b : a;
        second.fractions[x] = a < b ? a : b;
        first.strides[x] = a < b ? strideB : strideA;
        second.strides[x] = a < b ? strideA : strideB;
    }
}

template <int Count>
void SortByFraction(GridAxis* axes, int32_t count) {
    // The first two exchanges bring the smallest fraction to the end, the one below orders the
    // other two. 0.1, 0.7, 0.4 becomes 0.7, 0.1, 0.4 and then 0.7, 0.4, 0.1.
    if constexpr (Count == 3) {
        OrderAxes(axes[0], axes[1], count);
        OrderAxes(axes[1], axes[2], count);
    }
    if constexpr (Count >= 2) OrderAxes(axes[0], axes[1], count);
}

// Colour `x` between the nodes from `corner` on. The first axes are taken one by one. The others,
// sorted, lead from the first corner of the cell to the last along the axis with the largest
// fraction first: the corners on this way are those of a tetrahedron around the colour.
template <int Linear, int Sorted>
[[gnu::always_inline]] inline ColorVector Interpolate(const GridColor* corner, const GridAxis* axes,
                                                      int32_t x) {
    // The remaining axes are worked out twice, at this node and at the next one along the first
    // axis, and the results blended. Three linear axes thus read all 8 corners of the cell.
    if constexpr (Linear > 0) {
        const ColorVector color = Interpolate<Linear - 1, Sorted>(corner, axes + 1, x);
        const ColorVector next =
            Interpolate<Linear - 1, Sorted>(corner + axes->strides[x], axes + 1, x);
        return color + axes->fractions[x] * (next - color);
    } else {
        // Each step adds the difference between two corners times the fraction of the axis walked.
        // Fractions of 0.7, 0.4 and 0.1 weigh the four corners with 0.3, 0.3, 0.3 and 0.1; without
        // the sorting, weights could fall below 0.
        ColorVector color = ReadNode(corner);
        for (int axis = 0; axis < Sorted; ++axis) {
            const ColorVector from = ReadNode(corner);
            corner += axes[axis].strides[x];
            color += axes[axis].fractions[x] * (ReadNode(corner) - from);
        }
        return color;
    }
}

template <int Linear, int Sorted>
QM_WIDE_VECTORS void InterpolateBlock(const GridColor* nodes, const int32_t* corners,
                                      const GridAxis* axes, int32_t count,
                                      ColorPipeline::Block& __restrict block) {
    std::array<GridColor, ColorPipeline::kBlockPixels> colors;
    for (int32_t x = 0; x < count; ++x) {
        const ColorVector color = Interpolate<Linear, Sorted>(nodes + corners[x], axes, x);
        std::memcpy(&colors[x], &color, sizeof(color));
    }
    // All four channels are written, also those the grid doesn't have: they become 0, because
    // `AddGrid` leaves them at 0 in each node.
    for (int32_t x = 0; x < count; ++x) {
        for (size_t i = 0; i < block.size(); ++i) block[i][x] = colors[x][i];
    }
}

}  // namespace

// Translates the stages of the library one by one. Neighbouring curves become one, and so do
// neighbouring matrices.
class ColorPipeline::Compiler {
 public:
    using Function = std::function<double(double)>;
    struct Affine {
        int inputs;
        int outputs;
        double factors[kMaxChannels][kMaxChannels];
        double offsets[kMaxChannels];
    };

    // False for a stage that can't be translated, which makes `Compile` give up the whole chain.
    // The type alone tells which structure `data` points to, so each cast belongs to its case.
    bool Add(const cmsStage* stage) {
        if (cmsStageInputChannels(stage) > kMaxChannels ||
            cmsStageOutputChannels(stage) > kMaxChannels) {
            return false;
        }
        const void* data = cmsStageData(stage);
        switch (cmsStageType(stage)) {
            case cmsSigIdentityElemType:
                return true;
            case cmsSigCurveSetElemType:
                AddCurves(*static_cast<const _cmsStageToneCurvesData*>(data));
                return true;
            case cmsSigMatrixElemType:
                AddMatrix(stage, *static_cast<const _cmsStageMatrixData*>(data));
                return true;
            case cmsSigCLutElemType:
                return AddGrid(*static_cast<const _cmsStageCLutData*>(data));
            case cmsSigXYZ2LabElemType:
                AddXyzToLab();
                return true;
            case cmsSigLab2XYZElemType:
                AddLabToXyz();
                return true;
            default:
                return false;
        }
    }

    std::vector<std::variant<Curves, Matrix, Grid>> Take() {
        Flush();
        return std::move(m_steps);
    }

 private:
    void AddCurves(const _cmsStageToneCurvesData& data) {
        std::vector<Function> functions;
        for (cmsUInt32Number i = 0; i < data.nCurves; ++i) {
            // The function keeps the pointer to the library's curve, not a copy, so `Flush` has to
            // sample it while the chain still exists; `Compile` gets there through `Take`.
            functions.push_back([curve = data.TheCurves[i]](double value) {
                return double{cmsEvalToneCurveFloat(curve, static_cast<float>(value))};
            });
        }
        AddFunctions(std::move(functions));
    }

    void AddFunctions(std::vector<Function> functions) {
        if (m_affine) Flush();
        if (m_functions.empty()) {
            m_functions = std::move(functions);
            return;
        }
        // The new function runs on the result of the old one, held between 0 and 1 as
        // `LookUpCurve` would hold it between two steps. Joining before sampling leaves one
        // interpolation instead of two. Both lists need the same length.
        for (size_t i = 0; i < functions.size(); ++i) {
            m_functions[i] = [first = std::move(m_functions[i]),
                              second = std::move(functions[i])](double value) {
                return second(std::clamp(first(value), 0.0, 1.0));
            };
        }
    }

    void AddMatrix(const cmsStage* stage, const _cmsStageMatrixData& data) {
        Affine affine{static_cast<int>(cmsStageInputChannels(stage)),
                      static_cast<int>(cmsStageOutputChannels(stage)),
                      {},
                      {}};
        for (int row = 0; row < affine.outputs; ++row) {
            for (int i = 0; i < affine.inputs; ++i) {
                affine.factors[row][i] = data.Double[row * affine.inputs + i];
            }
            if (data.Offset != nullptr) affine.offsets[row] = data.Offset[row];
        }
        AddAffine(affine);
    }

    void AddAffine(const Affine& next) {
        if (!m_functions.empty()) Flush();
        if (!m_affine) {
            m_affine = next;
            return;
        }
        // `next` works on the result of the open matrix, so the old offsets go through its factors
        // too. Halving and adding 0.1, then doubling, gives the factor 1 and the offset 0.2.
        // Unlike with curves, nothing is limited in between.
        Affine joined{m_affine->inputs, next.outputs, {}, {}};
        for (int row = 0; row < next.outputs; ++row) {
            joined.offsets[row] = next.offsets[row];
            for (int k = 0; k < next.inputs; ++k) {
                joined.offsets[row] += next.factors[row][k] * m_affine->offsets[k];
                for (int i = 0; i < joined.inputs; ++i) {
                    joined.factors[row][i] += next.factors[row][k] * m_affine->factors[k][i];
                }
            }
        }
        m_affine = joined;
    }

    bool AddGrid(const _cmsStageCLutData& data) {
        // A grid is never joined with anything, so whatever is open has to be written down before
        // it to keep the order of the chain.
        Flush();
        Grid grid;
        grid.inputs = static_cast<int>(data.Params->nInputs);
        grid.outputs = static_cast<int>(data.Params->nOutputs);
        // The library takes the axes of Lab one by one, because grey runs along one of them.
        const bool isLinear = (data.Params->dwFlags & CMS_LERP_FLAGS_TRILINEAR) != 0;
        // Chosen by the number of inputs less one. Up to three are interpolated together; of four,
        // the first is taken by itself and the other three together.
        constexpr decltype(grid.lookUp) kSorted[] = {LookUpGrid<0, 1>, LookUpGrid<0, 2>,
                                                     LookUpGrid<0, 3>, LookUpGrid<1, 3>};
        grid.lookUp = isLinear && grid.inputs == 3 ? LookUpGrid<3, 0> : kSorted[grid.inputs - 1];
        int32_t stride = 1;
        // The last input varies fastest: 17 nodes on each of three axes give the strides 289, 17
        // and 1, and 4913 colours. An axis with a single node has no cell to interpolate in, so
        // such a grid is refused.
        for (int i = grid.inputs - 1; i >= 0; --i) {
            grid.nodes[i] = static_cast<int32_t>(data.Params->nSamples[i]);
            if (grid.nodes[i] < 2) return false;
            grid.strides[i] = stride;
            stride *= grid.nodes[i];
        }
        grid.colors.resize(stride);
        for (int32_t node = 0; node < stride; ++node) {
            // The table packs `outputs` values for each node, while a `GridColor` has room for
            // four. 16-bit entries are scaled to 0 to 1, floats taken as they are.
            for (int i = 0; i < grid.outputs; ++i) {
                const int32_t index = node * grid.outputs + i;
                grid.colors[node][i] = data.HasFloatValues
                                           ? data.Tab.TFloat[index]
                                           : static_cast<float>(data.Tab.T[index]) / 65535;
            }
        }
        m_steps.emplace_back(std::move(grid));
        return true;
    }

    void AddXyzToLab() {
        // Curves reach from 0 to 1, but the reds of some RGB spaces have a Z below 0, and the blues
        // of Lab one above 3, above 5 on dull paper.
        constexpr double kLowest = -0.125;
        // The first matrix squeezes XYZ from -0.125 to 5.875 into 0 to 1, and the functions undo
        // this before dividing by the white. Y = 1 travels as 1.125 / 6 = 0.1875.
        constexpr double kSpan = 6;
        constexpr double kScale = kXyzRange / kSpan;
        constexpr double kOffset = -kLowest / kSpan;
        AddAffine(
            {3, 3, {{kScale, 0, 0}, {0, kScale, 0}, {0, 0, kScale}}, {kOffset, kOffset, kOffset}});
        std::vector<Function> functions;
        for (const double white : kD50White) {
            functions.push_back(
                [white](double value) { return CompressXyz((value * kSpan + kLowest) / white); });
        }
        AddFunctions(std::move(functions));
        // L is stored as a hundredth, a and b as (value + 128) / 255. For white all three
        // compressed values are 1, so L becomes 1.16 - 0.16 = 1, and a and b become 128/255, which
        // stands for 0.
        AddAffine({3,
                   3,
                   {{0, 1.16, 0}, {500.0 / 255, -500.0 / 255, 0}, {0, 200.0 / 255, -200.0 / 255}},
                   {-0.16, 128.0 / 255, 128.0 / 255}});
    }

    void AddLabToXyz() {
        // The compressed values reach from about -0.5 to 1.64, curves only from 0 to 1.
        constexpr double kLowest = -0.5;
        constexpr double kSpan = 2.15;
        // The matrix finds the compressed Y as (L + 16) / 116, X by adding a / 500 and Z by taking
        // away b / 200, each then shifted by 0.5 and divided by 2.15. White gives 1.5 / 2.15,
        // about 0.698, for all three.
        constexpr double kL = 100.0 / 116 / kSpan;
        constexpr double kA = 255.0 / 500 / kSpan;
        constexpr double kB = 255.0 / 200 / kSpan;
        constexpr double kOffset = (16.0 / 116 - kLowest) / kSpan;
        constexpr double kZero = 128.0 / 255;
        AddAffine({3,
                   3,
                   {{kL, kA, 0}, {kL, 0, 0}, {kL, 0, -kB}},
                   {kOffset - kA * kZero, kOffset, kOffset + kB * kZero}});
        std::vector<Function> functions;
        for (const double white : kD50White) {
            // Dividing by `kXyzRange` returns to the encoding in which 1 means almost 2. Results
            // may lie below 0, since a look-up limits the argument but not the entries.
            functions.push_back([scale = white / kXyzRange](double value) {
                return ExpandXyz(value * kSpan + kLowest) * scale;
            });
        }
        AddFunctions(std::move(functions));
    }

    // Writes down what is still open: functions or a matrix.
    void Flush() {
        // At most one of the two is open, because `AddFunctions` and `AddAffine` each write down
        // the other kind first. The order of the two blocks here therefore doesn't matter.
        if (!m_functions.empty()) {
            Curves curves;
            for (const Function& function : m_functions) {
                curves.channels.push_back(MakeCurve(function));
            }
            m_steps.emplace_back(std::move(curves));
            m_functions.clear();
        }
        if (m_affine && !IsIdentity(*m_affine)) {
            Matrix matrix;
            matrix.inputs = m_affine->inputs;
            matrix.outputs = m_affine->outputs;
            for (int row = 0; row < matrix.outputs; ++row) {
                std::ranges::copy(m_affine->factors[row], matrix.factors[row].begin());
            }
            std::ranges::copy(m_affine->offsets, matrix.offsets.begin());
            m_steps.emplace_back(matrix);
        }
        m_affine.reset();
    }

    static bool IsIdentity(const Affine& affine) {
        // About a fifteenth of a 16-bit step, which leaves room for rounding in joined matrices
        // that undo each other.
        constexpr double kNothing = 1e-6;
        if (affine.inputs != affine.outputs) return false;
        for (int row = 0; row < affine.outputs; ++row) {
            if (std::abs(affine.offsets[row]) > kNothing) return false;
            for (int i = 0; i < affine.inputs; ++i) {
                if (std::abs(affine.factors[row][i] - (row == i)) > kNothing) return false;
            }
        }
        return true;
    }

    // Equal curves, as those of most RGB profiles, share their entries.
    std::shared_ptr<const Curve> MakeCurve(const Function& function) {
        Curve curve;
        curve.entries.resize(kCurveEntries + 1);
        // This runs `LookUpCurve` backwards, from entry to bits, key and argument. Entry 0 has the
        // key 1/4096 and gets the function at 0, entry 6144 has the key 1 and gets it at 1.
        for (int i = 0; i < kCurveEntries; ++i) {
            const auto bits = kLowestBits + (static_cast<uint32_t>(i) << kRestBits);
            const double key = std::bit_cast<float>(bits);
            curve.entries[i] =
                static_cast<float>(function((key - kLowestKey) / (1 - double{kLowestKey})));
        }
        curve.entries.back() = curve.entries[kCurveEntries - 1];
        for (const auto& other : m_curves) {
            if (other->entries == curve.entries) return other;
        }
        m_curves.push_back(std::make_shared<const Curve>(std::move(curve)));
        return m_curves.back();
    }

    std::vector<Function> m_functions;
    std::optional<Affine> m_affine;
    std::vector<std::shared_ptr<const Curve>> m_curves;
    std::vector<std::variant<Curves, Matrix, Grid>> m_steps;
};

std::unique_ptr<const ColorPipeline> ColorPipeline::Compile(const cmsPipeline* chain) {
    Compiler compiler;
    for (const cmsStage* stage = cmsPipelineGetPtrToFirstStage(chain); stage != nullptr;
         stage = cmsStageNext(stage)) {
        if (!compiler.Add(stage)) return nullptr;
    }
    auto pipeline = std::make_unique<ColorPipeline>();
    pipeline->m_steps = compiler.Take();
    // A chain without steps is valid and leaves blocks as they are; there is no first step to look
    // at below.
    if (pipeline->m_steps.empty()) return pipeline;
    if (const auto* curves = std::get_if<Curves>(&pipeline->m_steps.front())) {
        for (const auto& curve : curves->channels) {
            // Bytes go through the same look-up as floats, so both ways agree. The 256 values just
            // fill the block that `LookUpCurve` can take.
            std::array<float, 256>& table = pipeline->m_byteCurves.emplace_back();
            for (size_t i = 0; i < table.size(); ++i)
                table[i] = ByteToUnit(static_cast<uint8_t>(i));
            LookUpCurve(curve->entries.data(), table.data(), static_cast<int32_t>(table.size()));
        }
    }
    return pipeline;
}

void ColorPipeline::Evaluate(Block& block, int32_t count) const { EvaluateFrom(0, block, count); }

void ColorPipeline::EvaluateBytes(const Rows<const uint8_t>& row, Block& block) const {
    for (int32_t plane = 0; plane < row.planes; ++plane) {
        const uint8_t* const from = row.Row(0, plane);
        float* const to = block[plane].data();
        if (m_byteCurves.empty()) {
            for (int32_t x = 0; x < row.width; ++x) to[x] = ByteToUnit(from[x * row.pixelStep]);
        } else {
            // There is one table for each channel of the first step, so the row may not have more
            // planes than that.
            const float* const table = m_byteCurves[plane].data();
            for (int32_t x = 0; x < row.width; ++x) to[x] = table[from[x * row.pixelStep]];
        }
    }
    EvaluateFrom(m_byteCurves.empty() ? 0 : 1, block, row.width);
}

void ColorPipeline::EvaluateFrom(size_t step, Block& block, int32_t count) const {
    for (; step < m_steps.size(); ++step) {
        std::visit([&](const auto& known) { Apply(known, block, count); }, m_steps[step]);
    }
}

void ColorPipeline::Apply(const Curves& curves, Block& block, int32_t count) {
    for (size_t i = 0; i < curves.channels.size(); ++i) {
        LookUpCurve(curves.channels[i]->entries.data(), block[i].data(), count);
    }
}

void ColorPipeline::Apply(const Matrix& matrix, Block& block, int32_t count) {
    constexpr decltype(&SumProducts<1>) kSums[] = {SumProducts<1>, SumProducts<2>, SumProducts<3>,
                                                   SumProducts<4>};
    // Each output needs all the inputs, so the new planes wait here until the last one is
    // finished.
    Block result;
    for (int row = 0; row < matrix.outputs; ++row) {
        kSums[matrix.inputs - 1](block, matrix.factors[row].data(), matrix.offsets[row],
                                 result[row].data(), count);
    }
    for (int row = 0; row < matrix.outputs; ++row) {
        std::copy_n(result[row].begin(), count, block[row].begin());
    }
}

template <int Linear, int Sorted>
void ColorPipeline::LookUpGrid(const Grid& grid, Block& block, int32_t count) {
    constexpr int kInputs = Linear + Sorted;
    // `FindCells` adds to the corners axis by axis, so they have to start at 0.
    std::array<int32_t, kBlockPixels> corners{};
    GridAxis axes[kInputs];
    for (int i = 0; i < kInputs; ++i) {
        FindCells(block[i].data(), grid.nodes[i], grid.strides[i], count, corners.data(), axes[i]);
    }
    // Only the axes after the linear ones are sorted. `FindCells` has taken all it needs from the
    // block by now, so the results may overwrite it.
    SortByFraction<Sorted>(axes + Linear, count);
    InterpolateBlock<Linear, Sorted>(grid.colors.data(), corners.data(), axes, count, block);
}

void ColorPipeline::Apply(const Grid& grid, Block& block, int32_t count) {
    grid.lookUp(grid, block, count);
}

}  // namespace qm
