// Colour matrices on rows of pixels: 3 x 3 matrices on 8-bit and 16-bit rows (saturation, camera
// colour), and `ColorMatrix`, which converts rows of floats between RGB, CIE XYZ and CIE Lab for
// noise reduction, descreening and calibration.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>

#include "engine/base/math/matrix.h"
#include "engine/image/rows.h"

namespace qm {

// Runs each pixel through the matrix (a row for each output channel), rounded and kept within
// `lowest` .. `highest`. `Sample` is uint8_t or uint16_t; source and destination may be the same
// rows.
template <class Sample>
void ApplyColorMatrix(const Matrix3x3& matrix, const Rows<const Sample>& in,
                      const Rows<Sample>& out, Sample lowest = 0,
                      Sample highest = static_cast<Sample>(-1));

// 1 changes nothing, 0 replaces each channel by the mean of the three.
Matrix3x3 BuildSaturationMatrix(double saturation);
// The same for the position -50 .. 50 that frames store; none when it changes nothing.
std::optional<Matrix3x3> InitSaturationMatrixFromSlider(int position);

// Turns XYZ seen under one white into that seen under D50, as profiles want it: by the Bradford
// method, which scales the responses of the eye's three receptors.
Matrix3x3 BuildAdaptationToD50(const Vector3& white);

class ColorMatrix {
 public:
    // XYZ of red, green and blue at full intensity.
    using Colorants = std::array<std::array<float, 3>, 3>;

    // `rgbScale` is the full intensity of RGB samples, `xyzScale` the Y of white. The row
    // operations look at `cancel` (may be null) after each row.
    explicit ColorMatrix(const Colorants& colorants, float rgbScale = 1, float xyzScale = 1,
                         const std::atomic<bool>* cancel = nullptr);

    // False when the colorants lie in one plane: such a matrix can't be turned round.
    bool IsValid() const { return m_isValid; }

    // Rows of three planes; both may be the same rows. They answer false when `cancel` was set.
    bool ConvertXyzToRgb(const Rows<const float>& in, const Rows<float>& out) const;
    bool ConvertXyzToLab(const Rows<const float>& in, const Rows<float>& out) const;
    bool ConvertRgbToLab(const Rows<const float>& in, const Rows<float>& out) const;
    bool ConvertLabToRgb(const Rows<const float>& in, const Rows<float>& out) const;

 private:
    using Matrix = std::array<float, 9>;

    Matrix m_toXyz{};  // both with the scales inside
    Matrix m_toRgb{};
    std::array<float, 3> m_white{1, 1, 1};  // X, Y and Z, scaled
    const std::atomic<bool>* m_cancel;
    bool m_isValid = true;
};

}  // namespace qm
