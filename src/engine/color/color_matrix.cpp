#include "engine/color/color_matrix.h"

#include <algorithm>
#include <bit>

#include "engine/base/threads/vector_code.h"
#include "engine/color/icc_elements.h"
#include "engine/color/matrix_groups.h"

namespace qm {
namespace {

using FloatGroup = PixelGroup<float>;

// Runs all rows through `kernel(group)`, which changes a group in place; stops when cancelled.
template <class Kernel>
bool ConvertRows(const Rows<const float>& in, const Rows<float>& out,
                 const std::atomic<bool>* cancel, const Kernel& kernel) {
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        ConvertGroups(in, out, row, [&](const FloatGroup& source, FloatGroup& result) {
            result = source;
            kernel(result);
        });
        if (cancel != nullptr && cancel->load(std::memory_order_relaxed)) return false;
    }
    return true;
}

QM_WIDE_VECTORS void Multiply(std::array<float, 9> m, FloatGroup& group) {
    auto& [a, b, c] = group;
    for (int i = 0; i < kGroupPixels; ++i) {
        const float first = m[0] * a[i] + m[1] * b[i] + m[2] * c[i];
        const float second = m[3] * a[i] + m[4] * b[i] + m[5] * c[i];
        const float third = m[6] * a[i] + m[7] * b[i] + m[8] * c[i];
        a[i] = first;
        b[i] = second;
        c[i] = third;
    }
}

// Cube root of a positive number, exact to about one unit in the last place: a first guess by a
// third of the exponent, then two steps of Halley's method.
float CubeRoot(float x) {
    auto root = std::bit_cast<float>(std::bit_cast<uint32_t>(x) / 3 + 709921077u);
    for (int step = 0; step < 2; ++step) {
        const float cube = root * root * root;
        root = root * ((cube + 2 * x) / (2 * cube + x));
    }
    return root;
}

// The response of CIE Lab: a cube root with a straight piece for the darkest values. Both are
// computed before the choice, because a branch would keep the loops from vector instructions.
float LabResponse(float t) {
    const float curve = CubeRoot(t);
    const float line = 7.787f * t + 16.0f / 116;
    return t > 0.008856f ? curve : line;
}

float InverseLabResponse(float f) {
    const float curve = f * f * f;
    const float line = (f - 0.137931f) * 0.12842f;
    return f > 0.206893f ? curve : line;
}

QM_WIDE_VECTORS void XyzToLab(std::array<float, 3> white, FloatGroup& group) {
    auto& [x, y, z] = group;
    for (int i = 0; i < kGroupPixels; ++i) {
        const float fx = LabResponse(x[i] / white[0]);
        const float fy = LabResponse(y[i] / white[1]);
        const float fz = LabResponse(z[i] / white[2]);
        x[i] = 116 * fy - 16;
        y[i] = 500 * (fx - fy);
        z[i] = 200 * (fy - fz);
    }
}

QM_WIDE_VECTORS void LabToXyz(std::array<float, 3> white, FloatGroup& group) {
    auto& [l, a, b] = group;
    for (int i = 0; i < kGroupPixels; ++i) {
        const float fy = (l[i] + 16) / 116;
        const float fx = a[i] / 500 + fy;
        const float fz = fy - b[i] / 200;
        l[i] = white[0] * InverseLabResponse(fx);
        a[i] = white[1] * InverseLabResponse(fy);
        b[i] = white[2] * InverseLabResponse(fz);
    }
}

// Adjugate by determinant; false when the determinant is 0 in single precision.
bool InvertMatrix3x3Float(const std::array<float, 9>& m, std::array<float, 9>& inverse) {
    const auto minor = [&](int a, int b, int c, int d) {
        return static_cast<double>(m[a]) * m[b] - static_cast<double>(m[c]) * m[d];
    };
    const std::array<double, 9> adjugate{minor(4, 8, 5, 7), minor(2, 7, 1, 8), minor(1, 5, 2, 4),
                                         minor(5, 6, 3, 8), minor(0, 8, 2, 6), minor(2, 3, 0, 5),
                                         minor(3, 7, 4, 6), minor(1, 6, 0, 7), minor(0, 4, 1, 3)};
    const auto determinant =
        static_cast<float>(m[0] * adjugate[0] + m[1] * adjugate[3] + m[2] * adjugate[6]);
    if (determinant == 0) return false;
    for (int i = 0; i < 9; ++i) inverse[i] = static_cast<float>(adjugate[i] / determinant);
    return true;
}

}  // namespace

template <class Sample>
void ApplyColorMatrix(const Matrix3x3& matrix, const Rows<const Sample>& in,
                      const Rows<Sample>& out, Sample lowest, Sample highest) {
    const Matrix3x3 limited = LimitFactors(matrix);
    LevelGroup levels;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        ConvertGroups(in, out, row, [&](const auto& source, auto& result) {
            MultiplyGroup(limited, source, levels);
            LimitLevels(levels, lowest, highest, result);
        });
    }
}

template void ApplyColorMatrix(const Matrix3x3&, const Rows<const uint8_t>&, const Rows<uint8_t>&,
                               uint8_t, uint8_t);
template void ApplyColorMatrix(const Matrix3x3&, const Rows<const uint16_t>&, const Rows<uint16_t>&,
                               uint16_t, uint16_t);

Matrix3x3 BuildSaturationMatrix(double saturation) {
    const double other = (1 - saturation) / 3;
    const double own = saturation + other;
    return {own, other, other, other, own, other, other, other, own};
}

std::optional<Matrix3x3> InitSaturationMatrixFromSlider(int position) {
    if (position == 0) return std::nullopt;
    return BuildSaturationMatrix((position + 50) / 50.0);
}

Matrix3x3 BuildAdaptationToD50(const Vector3& white) {
    constexpr Matrix3x3 kReceptors{0.8951, 0.2664, -0.1614, -0.7502, 1.7135,
                                   0.0367, 0.0389, -0.0685, 1.0296};
    const Vector3 from = MultiplyMatrix3x3Vector(kReceptors, white);
    const Vector3 to = MultiplyMatrix3x3Vector(kReceptors, kD50White);
    const Matrix3x3 scale{to[0] / from[0], 0, 0, 0, to[1] / from[1], 0, 0, 0, to[2] / from[2]};
    return MultiplyMatrix3x3(InvertMatrix3x3(kReceptors).value(),
                             MultiplyMatrix3x3(scale, kReceptors));
}

ColorMatrix::ColorMatrix(const Colorants& colorants, float rgbScale, float xyzScale,
                         const std::atomic<bool>* cancel)
    : m_cancel(cancel) {
    const float whiteY = colorants[0][1] + colorants[1][1] + colorants[2][1];
    for (int row = 0; row < 3; ++row) {
        m_white[row] = 0;
        for (int column = 0; column < 3; ++column) {
            m_toXyz[3 * row + column] = colorants[column][row] / whiteY;
            m_white[row] += colorants[column][row];
        }
        m_white[row] = m_white[row] / whiteY * xyzScale;
    }
    m_isValid = whiteY != 0 && InvertMatrix3x3Float(m_toXyz, m_toRgb);
    for (float& value : m_toXyz) value *= xyzScale / rgbScale;
    for (float& value : m_toRgb) value *= rgbScale / xyzScale;
}

bool ColorMatrix::ConvertXyzToRgb(const Rows<const float>& in, const Rows<float>& out) const {
    return ConvertRows(in, out, m_cancel, [&](FloatGroup& group) { Multiply(m_toRgb, group); });
}

bool ColorMatrix::ConvertXyzToLab(const Rows<const float>& in, const Rows<float>& out) const {
    return ConvertRows(in, out, m_cancel, [&](FloatGroup& group) { XyzToLab(m_white, group); });
}

bool ColorMatrix::ConvertRgbToLab(const Rows<const float>& in, const Rows<float>& out) const {
    return ConvertRows(in, out, m_cancel, [&](FloatGroup& group) {
        Multiply(m_toXyz, group);
        XyzToLab(m_white, group);
    });
}

bool ColorMatrix::ConvertLabToRgb(const Rows<const float>& in, const Rows<float>& out) const {
    return ConvertRows(in, out, m_cancel, [&](FloatGroup& group) {
        LabToXyz(m_white, group);
        Multiply(m_toRgb, group);
    });
}

}  // namespace qm
