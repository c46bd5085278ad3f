// Conversions between gamma-encoded RGB of the working space and CIE Lab by the program's own
// arithmetic, beside those through profiles. Lab files, the densitometer, the calibration and the
// frame detectors use them.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/base/math/matrix.h"
#include "engine/color/working_space.h"
#include "engine/image/rows.h"

namespace qm {

// What 1 of a or b is in the samples of `LabConverter::ConvertRgb16ToLab16`.
constexpr double kDeepLabStep = 65534.0 / 254;

// Constant once it is made, for many threads at once.
class LabConverter {
 public:
    // RGB has the primaries and the white of the space, but this gamma.
    LabConverter(const WorkingSpace& space, double gamma);

    // Single colours: RGB 0 ... 1; XYZ relative to the white, which is 1, 1, 1; L 0 ... 100.
    Vector3 RgbToXyz(const Vector3& rgb) const;
    // Colours that the space doesn't have end at its limits.
    Vector3 XyzToRgb(const Vector3& xyz, bool* isOutOfGamut = nullptr) const;
    static Vector3 XyzToLab(const Vector3& xyz);
    static Vector3 LabToXyz(const Vector3& lab);
    Vector3 RgbToLab(const Vector3& rgb) const { return XyzToLab(RgbToXyz(rgb)); }
    Vector3 LabToRgb(const Vector3& lab, bool* isOutOfGamut = nullptr) const {
        return XyzToRgb(LabToXyz(lab), isOutOfGamut);
    }

    // Rows, in integers. In 8 bits L 100 is 255, a and b have their 0 at 128. In 16 bits L 100 is
    // 65282, a and b have their 0 at 32768: the coding of ICC profiles of version 2. Both may be
    // the same rows.
    void ConvertRgb8ToLab8(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const;
    void ConvertRgb8ToLab16(const Rows<const uint8_t>& in, const Rows<uint16_t>& out) const;
    void ConvertLab8ToRgb8(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const;
    void ConvertLab16ToRgb8(const Rows<const uint16_t>& in, const Rows<uint8_t>& out) const;

    // Rows, in doubles. Attention, another coding: L 100 is 65535, a and b run from -127 at 0 to
    // 127 at 65534.
    void ConvertRgb16ToLab16(const Rows<const uint16_t>& in, const Rows<uint16_t>& out) const;

 private:
    // L and the differences of a and b from 0, all in 16.16 of an 8-bit sample.
    std::array<uint8_t, 3> LabToRgb8(int32_t lightness, int32_t a, int32_t b) const;
    template <class Sample>
    void ConvertLabToRgb8(const Rows<const Sample>& in, const Rows<uint8_t>& out) const;

    double m_gamma;
    Matrix3x3 m_toXyz;  // of linear RGB, relative to the white
    Matrix3x3 m_toRgb;

    // The same for the integer conversions.
    std::array<int32_t, 9> m_matrix;     // x 65536
    std::array<int32_t, 9> m_inverse;    // x 4096
    std::array<int32_t, 3> m_white;      // sums of the rows of `m_matrix`, x 4095
    std::array<uint16_t, 256> m_decode;  // 8 bits to linear 12 bits
    std::array<uint8_t, 4096> m_encode;  // and back
    std::vector<double> m_decode16;      // 16 bits to linear 0 ... 1
};

}  // namespace qm
