/*
 * Converts pixels between RGB with a plain gamma and Lab, by way of XYZ measured against the white
 * of the working space. The constructor turns primaries, white and gamma into matrices and tables;
 * after that the conversions only read them. Conversions from 8-bit RGB, and those back to it from
 * Lab pixels, run in fixed point with 12-bit linear light. RGB of 16 bits and the conversions of
 * single colours use doubles. All image conversions share one loop over the pixels, which knows
 * the layout of the rows.
 */
#include "color/lab_converter.h"

#include <algorithm>
#include <cmath>

#include "base/fixed_point.h"

namespace qm {
namespace {

// Numbers of the integer conversions, 16.16 where nothing else is said.
constexpr int32_t kLinearLimit = 580;           // below this the cube root is a line: 0.008856
constexpr int32_t kLinearOffset = 9039;         // 16 / 116
constexpr int32_t kLinearSlope = 1993;          // 7.787 in 8.8
constexpr int32_t kInverseLinearLimit = 13559;  // 0.206893
constexpr int32_t kInverseLinearSlope = 33;     // 1 / 7.787 in 8.8
constexpr int32_t kLightnessFactor = 4733;      // 116 x 255 / 100 x 16
constexpr int32_t kLightnessOffset = 2673997;   // 16 x 255 / 100
constexpr int32_t kAFactor = 500;
constexpr int32_t kBFactor = 200;

int32_t Round(double value) { return static_cast<int32_t>(std::lround(value)); }

// A function of 0 ... 1 in 4096 steps.
class StepTable {
 public:
    // One entry more than there are steps, so that the last step also has a right neighbour.
    explicit StepTable(double exponent) {
        for (size_t i = 0; i < m_entries.size(); ++i) {
            m_entries[i] = Round(std::pow(static_cast<double>(i) / 4096, exponent) * 65536);
        }
    }
    int32_t Get(int32_t value) const {
        // The upper bits of a 16.16 value choose the step, the lower four weigh its two ends: 24
        // is step 1 and fraction 8, the mean of entries 1 and 2. Values must not be negative, as
        // nothing checks the index from below; both callers send small values through a line
        // instead.
        const int32_t index = value >> 4;
        // 1.0 and all above it give the last entry, which keeps the access to the next one within
        // the table.
        if (index >= 4096) return m_entries.back();
        const int32_t fraction = value & 15;
        return ((16 - fraction) * m_entries[index] + fraction * m_entries[index + 1] + 7) >> 4;
    }

 private:
    std::array<int32_t, 4097> m_entries;
};

// Shared by all converters, as it doesn't depend on the colour space; built on first use.
const StepTable& CubeRoots() {
    static const StepTable table(1.0 / 3);
    return table;
}
const StepTable& Cubes() {
    static const StepTable table(3);
    return table;
}

// XYZ to what L, a and b are differences of.
std::array<int32_t, 3> Compress(const std::array<int32_t, 3>& xyz) {
    const StepTable& roots = CubeRoots();
    std::array<int32_t, 3> result;
    for (int i = 0; i < 3; ++i) {
        // Near zero the root climbs too steeply for the table. Both pieces meet: 580 gives 9039 +
        // 4515 = 13554, just under the limit where `Expand` changes over.
        result[i] = xyz[i] <= kLinearLimit ? kLinearOffset + (xyz[i] * kLinearSlope >> 8)
                                           : roots.Get(xyz[i]);
    }
    return result;
}

int32_t Expand(int32_t value) {
    if (value <= kInverseLinearLimit) {
        // Values below the offset come out negative; `LabToRgb8` clamps only at its end.
        return (kInverseLinearSlope * (value - kLinearOffset) + 128) >> 8;
    }
    return Cubes().Get(value);
}

template <class In, class Out, class Convert>
void ConvertPixels(const Rows<const In>& in, const Rows<Out>& out, Convert convert) {
    // Where the sizes differ, the part that both images have is converted.
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        const In* source = in.Row(row);
        Out* destination = out.Row(row);
        for (int32_t x = 0; x < std::min(in.width, out.width); ++x) {
            // All three samples are read before the first is written, so an image can be converted
            // in place when both sides have the same layout.
            const std::array<Out, 3> pixel =
                convert(source[0], source[in.planeStep], source[2 * in.planeStep]);
            for (int i = 0; i < 3; ++i) destination[i * out.planeStep] = pixel[i];
            source += in.pixelStep;
            destination += out.pixelStep;
        }
    }
}

}  // namespace

LabConverter::LabConverter(const WorkingSpace& space, double gamma)
    : m_gamma(gamma), m_decode16(65536) {
    // Primaries in the amounts that make up the white.
    Matrix3x3 primaries;
    // Each primary fills one column; its z is what x and y leave of 1.
    for (int i = 0; i < 3; ++i) {
        const auto [x, y] = space.primaries[i];
        primaries[i] = x;
        primaries[3 + i] = y;
        primaries[6 + i] = 1.0 - x - y;
    }
    const Vector3 white{space.white.x, space.white.y, 1.0 - space.white.x - space.white.y};
    // Solves for the amounts of the primaries that together give the white. Primaries without an
    // inverse end as a matrix of zeros.
    const Vector3 amounts =
        MultiplyMatrix3x3Vector(InvertMatrix3x3(primaries).value_or(Matrix3x3{}), white);
    Matrix3x3 matrix;
    for (int i = 0; i < 9; ++i) {
        // i % 3 is the column, so each primary is scaled by its own amount.
        matrix[i] = primaries[i] * amounts[i % 3];
        m_matrix[i] = Round(matrix[i] * 65536);
    }
    const Matrix3x3 inverse = InvertMatrix3x3(matrix).value_or(Matrix3x3{});
    // Only 12 bits of fraction here, against 16 in `m_matrix`; the shifts in `LabToRgb8` count on
    // it.
    for (int i = 0; i < 9; ++i) m_inverse[i] = Round(inverse[i] * 4096);

    for (int row = 0; row < 3; ++row) {
        const int32_t sum = m_matrix[row * 3] + m_matrix[row * 3 + 1] + m_matrix[row * 3 + 2];
        // What a row of the matrix yields for full white, 4095 in each channel. The white's x, y
        // and z add up to 1, so a sum is at most about 65536 and the product stays within 32 bits.
        m_white[row] = sum * 4095;
        for (int i = row * 3; i < row * 3 + 3; ++i) {
            // Every row is divided by its sum, so that white becomes 1, 1, 1. The rounded integers
            // are used here too, which keeps both ways of calculating on the same matrix.
            m_toXyz[i] = sum == 0 ? 0 : static_cast<double>(m_matrix[i]) / sum;
        }
    }
    m_toRgb = InvertMatrix3x3(m_toXyz).value_or(Matrix3x3{});

    for (size_t i = 0; i < m_decode.size(); ++i) {
        // From 8 bits to 12 bits of linear light; the next table leads back. With a gamma of 2,
        // 128 becomes 1032, and 1032 becomes 128 again.
        m_decode[i] = static_cast<uint16_t>(Round(std::pow(i / 255.0, gamma) * 4095));
    }
    for (size_t i = 0; i < m_encode.size(); ++i) {
        m_encode[i] = static_cast<uint8_t>(Round(std::pow(i / 4095.0, 1 / gamma) * 255));
    }
    for (size_t i = 0; i < m_decode16.size(); ++i) m_decode16[i] = std::pow(i / 65535.0, gamma);
}

Vector3 LabConverter::RgbToXyz(const Vector3& rgb) const {
    Vector3 linear;
    // The clamp comes first, since a negative base with a broken exponent gives no number.
    for (int i = 0; i < 3; ++i) linear[i] = std::pow(std::clamp(rgb[i], 0.0, 1.0), m_gamma);
    return MultiplyMatrix3x3Vector(m_toXyz, linear);
}

Vector3 LabConverter::XyzToRgb(const Vector3& xyz, bool* isOutOfGamut) const {
    Vector3 rgb = MultiplyMatrix3x3Vector(m_toRgb, xyz);
    bool isClamped = false;
    for (double& value : rgb) {
        const double inside = std::clamp(value, 0.0, 1.0);
        // An exact comparison: even an excess from rounding counts as out of gamut.
        isClamped = isClamped || inside != value;
        value = std::pow(inside, 1 / m_gamma);
    }
    if (isOutOfGamut != nullptr) *isOutOfGamut = isClamped;
    return rgb;
}

Vector3 LabConverter::XyzToLab(const Vector3& xyz) {
    const auto compress = [](double t) {
        return t > 0.008856 ? std::cbrt(t) : 7.787 * t + 16.0 / 116;
    };
    // Expects XYZ relative to white. For white all three compressed values are 1, which gives L =
    // 100 and a = b = 0.
    const double y = compress(xyz[1]);
    return {116 * y - 16, 500 * (compress(xyz[0]) - y), 200 * (y - compress(xyz[2]))};
}

Vector3 LabConverter::LabToXyz(const Vector3& lab) {
    const auto expand = [](double t) {
        // The inverse of the line and root above: 0.206893 is the cube root of 0.008856, and
        // 0.12842 is 1 / 7.787.
        return t > 0.206893 ? t * t * t : (t - 0.137931) * 0.12842;
    };
    const double y = (lab[0] + 16) / 116;
    return {expand(y + lab[1] / 500), expand(y), expand(y - lab[2] / 200)};
}

std::array<int32_t, 3> LabConverter::Rgb8ToXyz(uint8_t red, uint8_t green, uint8_t blue) const {
    const int32_t linear[] = {m_decode[red], m_decode[green], m_decode[blue]};
    std::array<int32_t, 3> xyz;
    for (int i = 0; i < 3; ++i) {
        // White has `m_white` itself above the line, so its ratio is 1.
        xyz[i] = MakeFixedRatio(m_matrix[i * 3] * linear[0] + m_matrix[i * 3 + 1] * linear[1] +
                                    m_matrix[i * 3 + 2] * linear[2],
                                m_white[i]);
    }
    return xyz;
}

void LabConverter::ConvertRgb8ToLab8(const Rows<const uint8_t>& in, const Rows<uint8_t>& out,
                                     bool isSigned) const {
    // Signed bytes hold -127 ... 127 in two's complement, the others are shifted by 128: an a of
    // -5 is stored as 251 or as 123.
    const int32_t lowest = isSigned ? -127 : -128;
    const int32_t zero = isSigned ? 0 : 128;
    ConvertPixels(in, out, [&](uint8_t red, uint8_t green, uint8_t blue) {
        const auto [x, y, z] = Compress(Rgb8ToXyz(red, green, blue));
        // The 16 in the factor makes up for the shift by 4. A y of 65536 gives 255, and black
        // comes out at -1, which is why the clamp is needed.
        const int32_t lightness = ((y >> 4) * kLightnessFactor - kLightnessOffset) >> 16;
        const int32_t a = ((x - y) * kAFactor + 32767) >> 16;
        const int32_t b = ((y - z) * kBFactor + 32767) >> 16;
        return std::array{static_cast<uint8_t>(std::clamp(lightness, 0, 255)),
                          static_cast<uint8_t>(std::clamp(a, lowest, 127) + zero),
                          static_cast<uint8_t>(std::clamp(b, lowest, 127) + zero)};
    });
}

void LabConverter::ConvertRgb8ToLab16(const Rows<const uint8_t>& in,
                                      const Rows<uint16_t>& out) const {
    constexpr int32_t kZero = 8388735;  // 32768 and a half, x 256
    ConvertPixels(in, out, [&](uint8_t red, uint8_t green, uint8_t blue) {
        const auto [x, y, z] = Compress(Rgb8ToXyz(red, green, blue));
        // Shifts by 8 instead of 16 keep 256 steps for each step of the 8-bit form. Equal x and y
        // give 8388735 >> 8 = 32768, the neutral value.
        const int32_t lab[] = {((y >> 4) * kLightnessFactor - kLightnessOffset) >> 8,
                               ((x - y) * kAFactor + kZero) >> 8,
                               ((y - z) * kBFactor + kZero) >> 8};
        std::array<uint16_t, 3> pixel;
        for (int i = 0; i < 3; ++i) pixel[i] = static_cast<uint16_t>(std::clamp(lab[i], 0, 65535));
        return pixel;
    });
}

// Takes 16.16 numbers, with lightness on a scale of 0 ... 255 and a and b around 0.
std::array<uint8_t, 3> LabConverter::LabToRgb8(int32_t lightness, int32_t a, int32_t b) const {
    const int32_t y = (lightness + kLightnessOffset) * 16 / kLightnessFactor;
    const int32_t relative[] = {Expand(y + a / kAFactor), Expand(y), Expand(y - b / kBFactor)};
    int64_t xyz[3];
    // The white carries the factor 4095, so a shift by 12 leaves XYZ with 16 bits of fraction.
    for (int i = 0; i < 3; ++i) xyz[i] = (MultiplyFixed(relative[i], m_white[i]) + 2047) >> 12;
    std::array<uint8_t, 3> rgb;
    for (int i = 0; i < 3; ++i) {
        // 16 bits of fraction times the 12 of the inverse make 28; the shift leaves 12, the index
        // into `m_encode`. The sum is taken in 64 bits.
        const int64_t linear = (m_inverse[i * 3] * xyz[0] + m_inverse[i * 3 + 1] * xyz[1] +
                                m_inverse[i * 3 + 2] * xyz[2] + 32767) >>
                               16;
        // Colours that RGB can't hold are cut off channel by channel, which also keeps the index
        // within the table.
        rgb[i] = m_encode[std::clamp<int64_t>(linear, 0, 4095)];
    }
    return rgb;
}

template <class Sample>
void LabConverter::ConvertLabToRgb8(const Rows<const Sample>& in, const Rows<uint8_t>& out) const {
    // Brings both depths to 16.16. An a of 138 in 8 bits and of 35328 in 16 bits both become 10 x
    // 65536. The neutral value is the shifted one, so bytes written as signed don't belong here.
    constexpr int32_t kStep = sizeof(Sample) == 1 ? 65536 : 256;
    constexpr int32_t kZero = sizeof(Sample) == 1 ? 128 : 32768;
    ConvertPixels(in, out, [&](Sample lightness, Sample a, Sample b) {
        return LabToRgb8(lightness * kStep, (a - kZero) * kStep, (b - kZero) * kStep);
    });
}

void LabConverter::ConvertLab8ToRgb8(const Rows<const uint8_t>& in,
                                     const Rows<uint8_t>& out) const {
    ConvertLabToRgb8(in, out);
}
void LabConverter::ConvertLab16ToRgb8(const Rows<const uint16_t>& in,
                                      const Rows<uint8_t>& out) const {
    ConvertLabToRgb8(in, out);
}

void LabConverter::ConvertRgb16ToLab16(const Rows<const uint16_t>& in, const Rows<uint16_t>& out,
                                       bool isSigned) const {
    // What is added to a and b: without a sign, neutral lies at 127 steps, not at the 32768 of the
    // conversion from 8 bits.
    const double lowest = isSigned ? 0 : 127;
    ConvertPixels(in, out, [&](uint16_t red, uint16_t green, uint16_t blue) {
        const Vector3 lab = XyzToLab(MultiplyMatrix3x3Vector(
            m_toXyz, {m_decode16[red], m_decode16[green], m_decode16[blue]}));
        std::array<uint16_t, 3> pixel;
        pixel[0] = static_cast<uint16_t>(std::clamp(lab[0], 0.0, 100.0) * 655.35);
        for (int i = 1; i < 3; ++i) {
            const double value = std::clamp(lab[i], -127.0, 127.0) + lowest;
            // The way through int32_t is needed for signed output: a negative double can't be
            // converted to an unsigned type directly, while a negative integer wraps, -300 to
            // 65236.
            pixel[i] = static_cast<uint16_t>(static_cast<int32_t>(value * kDeepLabStep));
        }
        return pixel;
    });
}

}  // namespace qm
