// Conversions between gamma-encoded RGB of the working space and CIE Lab by the program's own
// arithmetic, beside those through profiles. Lab files, the densitometer, the calibration and the
// frame detectors use them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "color/working_space.h"
#include "pipeline/rows.h"

namespace qm {

using ColorTriple = std::array<double, 3>;

class LabConverter {
 public:
    LabConverter(const WorkingSpace& space, double gamma);
    ~LabConverter();

    // Single colours: RGB 0 ... 1; XYZ relative to the white, which is 1, 1, 1; L 0 ... 100.
    ColorTriple RgbToXyz(const ColorTriple& rgb) const;
    ColorTriple XyzToRgb(const ColorTriple& xyz, bool* outOfGamut = nullptr) const;
    static ColorTriple XyzToLab(const ColorTriple& xyz);
    static ColorTriple LabToXyz(const ColorTriple& lab);
    ColorTriple RgbToLab(const ColorTriple& rgb) const;
    ColorTriple LabToRgb(const ColorTriple& lab, bool* outOfGamut = nullptr) const;

    // Rows, in integers. In 8 bits L is 0 ... 255, a and b are offset by 128, or plain int8_t in
    // bytes when `isSigned` is set. In 16 bits L 100 is 65282, a and b are offset by 32768: the
    // coding of ICC version 2, as files and profiles have it. Rows may be converted in place.
    void ConvertRgb8ToLab8(const Rows<const uint8_t>& in, const Rows<uint8_t>& out,
                           bool isSigned) const;
    void ConvertRgb8ToLab16(const Rows<const uint8_t>& in, const Rows<uint16_t>& out) const;
    void ConvertLab8ToRgb8(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const;
    void ConvertLab16ToRgb8(const Rows<const uint16_t>& in, const Rows<uint8_t>& out) const;

    // Rows, in doubles. Attention, another coding: L 100 is 65535, a and b run from -127 at 0 to
    // 127 at 65535; with `isSigned` their 0 is at 0 (two's complement).
    void ConvertRgb16ToLab16(const Rows<const uint16_t>& in, const Rows<uint16_t>& out,
                             bool isSigned) const;

 private:
    struct Tables;
    double m_gamma = 1;
    std::array<double, 9> m_toXyz{};  // of the white sums
    std::array<double, 9> m_fromXyz{};
    std::array<int32_t, 9> m_matrix{};   // RGB to XYZ, 16.16
    std::array<int32_t, 3> m_white{};    // sums of its rows x 4095
    std::array<int32_t, 9> m_inverse{};  // x 4096
    std::shared_ptr<const Tables> m_tables;
};

}  // namespace qm
