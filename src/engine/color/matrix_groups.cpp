/*
 * Multiplies groups of 128 pixels by a 3x3 matrix into 32-bit sums and, as a separate step, limits
 * such sums to a range of samples. A matrix has to pass through `LimitFactors` first;
 * `MultiplyGroup` then fills the levels, and a stage may go on computing with them before
 * `LimitLevels` narrows them. The instances at the end offer both steps for 8 and 16 bits.
 */
#include "engine/color/matrix_groups.h"

#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

template <class Sample>
QM_WIDE_VECTORS void Multiply(Matrix3x3 m, const PixelGroup<Sample>& pixels,
                              LevelGroup& __restrict levels) {
    const auto& [a, b, c] = pixels;
    for (int i = 0; i < kGroupPixels; ++i) {
        // Adding 0.5 and cutting off rounds sums from 0 up to the nearest number: 2.6 becomes 3.
        // Negative ones go towards zero, so -1.2 becomes 0; `LimitLevels` raises those to 0 or
        // more anyway.
        levels[0][i] = static_cast<int32_t>(m[0] * a[i] + m[1] * b[i] + m[2] * c[i] + 0.5);
        levels[1][i] = static_cast<int32_t>(m[3] * a[i] + m[4] * b[i] + m[5] * c[i] + 0.5);
        levels[2][i] = static_cast<int32_t>(m[6] * a[i] + m[7] * b[i] + m[8] * c[i] + 0.5);
    }
}

template <class Sample>
QM_WIDE_VECTORS void Limit(const LevelGroup& levels, int32_t lowest, int32_t highest,
                           PixelGroup<Sample>& __restrict pixels) {
    for (int k = 0; k < 3; ++k) {
        for (int i = 0; i < kGroupPixels; ++i) {
            const int32_t level = levels[k][i];  // a copy, for the sake of vector instructions
            pixels[k][i] = static_cast<Sample>(std::min(std::max(level, lowest), highest));
        }
    }
}

}  // namespace

Matrix3x3 LimitFactors(Matrix3x3 matrix) {
    // Three products of 10000 * 65535 add up to 1,966,050,000, below the 2,147,483,647 that
    // int32_t holds, so the casts in `Multiply` can't overflow. A factor that is no number becomes
    // -10000, as std::max returns its first argument when the comparison fails.
    constexpr double kLargest = 10000;
    // In this order the limits also replace what isn't a number.
    for (double& factor : matrix) factor = std::min(std::max(-kLargest, factor), kLargest);
    return matrix;
}

template <class Sample>
void MultiplyGroup(const Matrix3x3& matrix, const PixelGroup<Sample>& pixels, LevelGroup& levels) {
    Multiply(matrix, pixels, levels);
}

template <class Sample>
void LimitLevels(const LevelGroup& levels, Sample lowest, Sample highest,
                 PixelGroup<Sample>& pixels) {
    Limit(levels, lowest, highest, pixels);
}

template void MultiplyGroup(const Matrix3x3&, const PixelGroup<uint8_t>&, LevelGroup&);
template void MultiplyGroup(const Matrix3x3&, const PixelGroup<uint16_t>&, LevelGroup&);
template void LimitLevels(const LevelGroup&, uint8_t, uint8_t, PixelGroup<uint8_t>&);
template void LimitLevels(const LevelGroup&, uint16_t, uint16_t, PixelGroup<uint16_t>&);

}  // namespace qm
