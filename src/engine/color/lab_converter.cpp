/*
 * Converts RGB to Lab and back: single colours in doubles, rows with 8-bit RGB in fixed point, and
 * 16-bit RGB rows in doubles with an estimated cube root. The constructor derives the matrices and
 * gamma tables, which the conversions then only read. Towards Lab, `ConvertParts` decodes up to
 * 256 pixels into linear planes, a callback makes them relative to the white, compresses them and
 * encodes Lab, and the part is copied out. The way back takes pixel after pixel through
 * `ConvertPixels` and `LabToRgb8`.
 */
#include "engine/color/lab_converter.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/base/math/fixed_point.h"
#include "engine/base/threads/vector_code.h"
#include "engine/color/pixel_layout.h"
#include "engine/image/fetch_ahead.h"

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
// Unlike L, a and b need no 255 / 100, since 1 of them is one step of an 8-bit sample.
constexpr int32_t kAFactor = 500;
constexpr int32_t kBFactor = 200;

int32_t Round(double value) { return static_cast<int32_t>(std::lround(value)); }

// A function of 0 ... 1 in 4096 steps.
class StepTable {
 public:
    explicit StepTable(double exponent) {
        for (size_t i = 0; i < m_entries.size(); ++i) {
            m_entries[i] = Round(std::pow(static_cast<double>(i) / 4096, exponent) * 65536);
        }
    }
    // `value` is 16.16 and must not be negative. Its lowest 4 bits tell how far it is to the next
    // entry: 32776 lies halfway between entries 2048 and 2049. From 65536 on the last entry
    // answers, because there is no next one; so `Expand` stops at 1.0 for values beyond the white.
    int32_t Get(int32_t value) const {
        const int32_t index = value >> 4;
        if (index >= 4096) return m_entries.back();
        const int32_t fraction = value & 15;
        return ((16 - fraction) * m_entries[index] + fraction * m_entries[index + 1] + 7) >> 4;
    }

 private:
    std::array<int32_t, 4097> m_entries;
};

const StepTable& Cubes() {
    static const StepTable table(3);
    return table;
}

// X, Y or Z from 0 to 1 to what L, a and b are differences of, less `kLinearOffset`.
const std::vector<uint16_t>& CompressedLevels() {
    static const std::vector<uint16_t> table = [] {
        const StepTable roots(1.0 / 3);
        std::vector<uint16_t> levels(65537);
        for (int32_t i = 0; i <= 65536; ++i) {
            // Without the offset taken off, the 65536 of the white wouldn't fit into 16 bits; so
            // it is 56497. `Compress` adds the offset again.
            levels[i] = static_cast<uint16_t>(i <= kLinearLimit ? i * kLinearSlope >> 8
                                                                : roots.Get(i) - kLinearOffset);
        }
        return levels;
    }();
    return table;
}

// The way back from a compressed value to X, Y or Z in 16.16. The line gives 0 at `kLinearOffset`
// and negative results below it, which `LabToRgb8` clamps only after the matrix.
int32_t Expand(int32_t value) {
    if (value <= kInverseLinearLimit) {
        return (kInverseLinearSlope * (value - kLinearOffset) + 128) >> 8;
    }
    return Cubes().Get(value);
}

// The three samples of a pixel are read, and the result is complete, before the first is written;
// this is what lets both be the same rows.
template <class In, class Out, class Convert>
void ConvertPixels(const Rows<const In>& in, const Rows<Out>& out, Convert convert) {
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        const In* source = in.Row(row);
        Out* destination = out.Row(row);
        for (int32_t x = 0; x < std::min(in.width, out.width); ++x) {
            const std::array<Out, 3> pixel =
                convert(source[0], source[in.planeStep], source[2 * in.planeStep]);
            for (int i = 0; i < 3; ++i) destination[i * out.planeStep] = pixel[i];
            source += in.pixelStep;
            destination += out.pixelStep;
        }
    }
}

// Rows become Lab in parts of this many pixels, plane by plane.
constexpr int32_t kPartPixels = 256;
// The three planes follow each other without a gap, `kPartPixels` apart, as the `PlanarRows` in
// `ConvertParts` needs it.
template <class Number>
using Part = std::array<std::array<Number, kPartPixels>, 3>;

// `convert(linear, count, lab)` gets what the table `decode` has for the samples.
template <class In, class Linear, class Out, class Convert>
void ConvertParts(const Rows<const In>& in, const Linear* decode, const Rows<Out>& out,
                  Convert convert) {
    // A width of 600 is done in parts of 256, 256 and 88. A part is decoded completely into
    // `linear` before its pixels are written, so here too both may be the same rows.
    const int32_t width = std::min(in.width, out.width);
    Part<Linear> linear;
    Part<Out> lab;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t left = 0; left < width; left += kPartPixels) {
            const int32_t count = std::min(kPartPixels, width - left);
            FetchAhead(in, row, left + 2 * count, count);
            FetchAhead(out, row, left + 2 * count, count);
            for (int plane = 0; plane < 3; ++plane) {
                const In* const from = &in.At(left, row, plane);
#pragma GCC unroll 4
                for (int32_t x = 0; x < count; ++x)
                    linear[plane][x] = decode[from[x * in.pixelStep]];
            }
            // `convert` has to fill the first `count` samples of each plane. The rest of `lab`
            // isn't set, and `CutRow` keeps it out of the copy.
            convert(linear, count, lab);
            CopyChannels<Out>(PlanarRows(lab[0].data(), kPartPixels, 1, 3),
                              CutRow(out, row, left, count));
        }
    }
}

// Linear RGB of 12 bits to what L, a and b are differences of.
QM_WIDE_VECTORS void Compress(const std::array<int32_t, 9>& matrix,
                              const std::array<int32_t, 3>& white, const Part<uint16_t>& linear,
                              int32_t count, Part<int32_t>& __restrict compressed) {
    const uint16_t* const table = CompressedLevels().data();
    for (int i = 0; i < 3; ++i) {
        std::array<int32_t, kPartPixels> indices;
        std::array<uint16_t, kPartPixels> levels;
        for (int32_t x = 0; x < count; ++x) {
            // A grey has the same linear v three times, so each row gives sum x v / (sum x 4095) =
            // v / 4095. Equal values for X, Y and Z are what makes a and b 0. White, with v =
            // 4095, gives 65536.
            const int32_t relative =
                MakeFixedRatio(matrix[i * 3] * linear[0][x] + matrix[i * 3 + 1] * linear[1][x] +
                                   matrix[i * 3 + 2] * linear[2][x],
                               white[i]);
            indices[x] = std::clamp(relative, 0, 65536);
            // Below 0 the line goes on.
            compressed[i][x] = kLinearOffset + (std::min(relative, 0) * kLinearSlope >> 8);
        }
#pragma GCC unroll 4
        for (int32_t x = 0; x < count; ++x) levels[x] = table[indices[x]];
        // For a negative ratio the index was 0, and entry 0 adds nothing to the line set above;
        // otherwise the line has added nothing to the offset.
        for (int32_t x = 0; x < count; ++x) compressed[i][x] += levels[x];
    }
}

// The shift by 4 takes out the 16 in `kLightnessFactor`. White: 4096 x 4733 - 2673997 = 16712371,
// which >> 16 is 255. Black has y = 9039: 564 x 4733 - 2673997 is slightly negative, so L needs
// the clamp even for colours of the space. Adding 32767 rounds a and b to the nearest step.
QM_WIDE_VECTORS void EncodeLab8(const Part<int32_t>& compressed, int32_t count,
                                Part<uint8_t>& __restrict lab) {
    const auto& [x, y, z] = compressed;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t lightness = ((y[i] >> 4) * kLightnessFactor - kLightnessOffset) >> 16;
        const int32_t a = ((x[i] - y[i]) * kAFactor + 32767) >> 16;
        const int32_t b = ((y[i] - z[i]) * kBFactor + 32767) >> 16;
        lab[0][i] = static_cast<uint8_t>(std::clamp(lightness, 0, 255));
        lab[1][i] = static_cast<uint8_t>(std::clamp(a, -128, 127) + 128);
        lab[2][i] = static_cast<uint8_t>(std::clamp(b, -128, 127) + 128);
    }
}

// Shifts by 8 instead of 16 and so keeps 8 more bits of the same numbers: the white's 16712371
// becomes 65282. Equal x, y and z leave `kZero`, which becomes 32768.
QM_WIDE_VECTORS void EncodeLab16(const Part<int32_t>& compressed, int32_t count,
                                 Part<uint16_t>& __restrict lab) {
    constexpr int32_t kZero = 8388735;  // 32768 and a half, x 256
    const auto encode = [](int32_t value) {
        return static_cast<uint16_t>(std::clamp(value >> 8, 0, 65535));
    };
    const auto& [x, y, z] = compressed;
    for (int32_t i = 0; i < count; ++i) {
        lab[0][i] = encode((y[i] >> 4) * kLightnessFactor - kLightnessOffset);
        lab[1][i] = encode((x[i] - y[i]) * kAFactor + kZero);
        lab[2][i] = encode((y[i] - z[i]) * kBFactor + kZero);
    }
}

// The formula takes its cube root from outside, so that the exact and the estimated way differ in
// nothing else. `cubeRoot` is used just for t above 0.008856; `EstimateCubeRoot` relies on this
// lower limit.
template <class CubeRoot>
[[gnu::always_inline]] inline Vector3 ComputeLab(const Vector3& xyz, CubeRoot cubeRoot) {
    const auto compress = [&](double t) {
        return t > 0.008856 ? cubeRoot(t) : 7.787 * t + 16.0 / 116;
    };
    const double y = compress(xyz[1]);
    return {116 * y - 16, 500 * (compress(xyz[0]) - y), 200 * (y - compress(xyz[2]))};
}

// Cuts off the fraction instead of rounding. For a = 0 the product is 127 x 65534 / 254 = 32767,
// right on the edge of a level, where the smallest error can change the sample.
inline int32_t EncodeDeepLab(int plane, double value) {
    return static_cast<int32_t>(plane == 0
                                    ? std::clamp(value, 0.0, 100.0) * 655.35
                                    : (std::clamp(value, -127.0, 127.0) + 127) * kDeepLabStep);
}

// Within 1e-12 of the cube root for 0.008 ... 8, and unlike `std::cbrt` for many numbers at once.
// The bits of a float are nearly its logarithm, which gives 1 / root within 4 %. Each of Newton's
// steps takes an error e to 2 e^2, or to what the type can hold.
inline double EstimateCubeRoot(double t) {
    // One step towards 1 / cube root. For t = 1 the first guess is about 0.970, and this makes it
    // 0.998: the error of 0.030 becomes 2 x 0.030^2 = 0.0018. Three steps in float reach what a
    // float can hold, and the last, in double, squares that error once more.
    const auto improve = []<class Real>(Real inverse, Real cube) {
        return inverse * (Real{4} / 3 - cube * (Real{1} / 3) * inverse * (inverse * inverse));
    };
    const auto rough = static_cast<float>(t);
    float guess = std::bit_cast<float>(0x54A2FA8C - std::bit_cast<uint32_t>(rough) / 3);
    guess = improve(improve(improve(guess, rough), rough), rough);
    const double inverse = improve(double{guess}, t);
    // t x (1 / root)^2 is the root itself, without a division.
    return t * inverse * inverse;
}

// Estimated roots move L, a and b by less than `kDoubt`. That changes no sample unless one lies as
// near to the next level; those pixels, mostly pure greys, are marked in `isDoubtful`.
QM_WIDE_VECTORS void EstimateDeepLab(const Matrix3x3& toXyz, const Part<double>& linear,
                                     int32_t count, Part<uint16_t>& __restrict lab,
                                     int32_t* __restrict isDoubtful) {
    constexpr double kDoubt = 1e-8;
    for (int32_t x = 0; x < count; ++x) {
        int32_t doubts = 0;
        Vector3 xyz;
        for (int i = 0; i < 3; ++i) {
            xyz[i] = toXyz[i * 3] * linear[0][x] + toXyz[i * 3 + 1] * linear[1][x] +
                     toXyz[i * 3 + 2] * linear[2][x];
            // From 8 on the estimate isn't good enough. Written with `!`, the test is also true
            // for NaN.
            doubts |= !(xyz[i] < 8);
        }
        const Vector3 estimate = ComputeLab(xyz, [](double t) { return EstimateCubeRoot(t); });
        for (int i = 0; i < 3; ++i) {
            // Encodes both ends of the possible error. For a = 0 they give 32766 and 32767, so the
            // pixel is doubtful and `ConvertRgb16ToLab16` computes it again.
            const int32_t level = EncodeDeepLab(i, estimate[i] - kDoubt);
            doubts |= level != EncodeDeepLab(i, estimate[i] + kDoubt);
            lab[i][x] = static_cast<uint16_t>(level);
        }
        isDoubtful[x] = doubts;
    }
}

}  // namespace

// `gamma` must not be 0, as the way back uses 1 / gamma.
LabConverter::LabConverter(const WorkingSpace& space, double gamma)
    : m_gamma(gamma), m_decode16(65536) {
    // Primaries in the amounts that make up the white.
    const Matrix3x3 primaries = GetPrimariesMatrix(space);
    const Vector3 white{space.white.x, space.white.y, 1.0 - space.white.x - space.white.y};
    const Vector3 amounts =
        MultiplyMatrix3x3Vector(InvertMatrix3x3(primaries).value_or(Matrix3x3{}), white);
    Matrix3x3 matrix;
    for (int i = 0; i < 9; ++i) {
        // Column i % 3 belongs to one primary. Scaled by its amount, the three columns add up to
        // the white.
        matrix[i] = primaries[i] * amounts[i % 3];
        m_matrix[i] = Round(matrix[i] * 65536);
    }
    const Matrix3x3 inverse = InvertMatrix3x3(matrix).value_or(Matrix3x3{});
    for (int i = 0; i < 9; ++i) m_inverse[i] = Round(inverse[i] * 4096);

    for (int row = 0; row < 3; ++row) {
        const int32_t sum = m_matrix[row * 3] + m_matrix[row * 3 + 1] + m_matrix[row * 3 + 2];
        // What the products in `Compress` add up to for white, whose linear samples are 4095.
        m_white[row] = sum * 4095;
        for (int i = row * 3; i < row * 3 + 3; ++i) {
            // Division by the sum takes RGB 1, 1, 1 to XYZ 1, 1, 1. It starts from the rounded
            // `m_matrix`, so that doubles and integers work with the same matrix. The test avoids
            // a division by 0.
            m_toXyz[i] = sum == 0 ? 0 : static_cast<double>(m_matrix[i]) / sum;
        }
    }
    m_toRgb = InvertMatrix3x3(m_toXyz).value_or(Matrix3x3{});

    for (size_t i = 0; i < m_decode.size(); ++i) {
        m_decode[i] = static_cast<uint16_t>(Round(std::pow(i / 255.0, gamma) * 4095));
    }
    for (size_t i = 0; i < m_encode.size(); ++i) {
        m_encode[i] = static_cast<uint8_t>(Round(std::pow(i / 4095.0, 1 / gamma) * 255));
    }
    for (size_t i = 0; i < m_decode16.size(); ++i) m_decode16[i] = std::pow(i / 65535.0, gamma);
}

Vector3 LabConverter::RgbToXyz(const Vector3& rgb) const {
    Vector3 linear;
    // Clamped first, because `std::pow` of a negative number with a broken exponent is NaN.
    for (int i = 0; i < 3; ++i) linear[i] = std::pow(std::clamp(rgb[i], 0.0, 1.0), m_gamma);
    return MultiplyMatrix3x3Vector(m_toXyz, linear);
}

Vector3 LabConverter::XyzToRgb(const Vector3& xyz, bool* isOutOfGamut) const {
    Vector3 rgb = MultiplyMatrix3x3Vector(m_toRgb, xyz);
    bool isClamped = false;
    for (double& value : rgb) {
        const double inside = std::clamp(value, 0.0, 1.0);
        // There is no tolerance: a channel that is above 1 or below 0 by a rounding error counts
        // as outside too.
        isClamped = isClamped || inside != value;
        value = std::pow(inside, 1 / m_gamma);
    }
    if (isOutOfGamut != nullptr) *isOutOfGamut = isClamped;
    return rgb;
}

Vector3 LabConverter::XyzToLab(const Vector3& xyz) {
    return ComputeLab(xyz, [](double t) { return std::cbrt(t); });
}

// Undoes `XyzToLab`: 0.137931 is 16 / 116, and 0.12842 is 1 / 7.787. L 100 with a and b 0 gives y
// = 1 and so the white, 1, 1, 1.
Vector3 LabConverter::LabToXyz(const Vector3& lab) {
    const auto expand = [](double t) {
        return t > 0.206893 ? t * t * t : (t - 0.137931) * 0.12842;
    };
    const double y = (lab[0] + 16) / 116;
    return {expand(y + lab[1] / 500), expand(y), expand(y - lab[2] / 200)};
}

void LabConverter::ConvertRgb8ToLab8(const Rows<const uint8_t>& in,
                                     const Rows<uint8_t>& out) const {
    ConvertParts(in, m_decode.data(), out, [&](const auto& linear, int32_t count, auto& lab) {
        Part<int32_t> compressed;
        Compress(m_matrix, m_white, linear, count, compressed);
        EncodeLab8(compressed, count, lab);
    });
}

void LabConverter::ConvertRgb8ToLab16(const Rows<const uint8_t>& in,
                                      const Rows<uint16_t>& out) const {
    ConvertParts(in, m_decode.data(), out, [&](const auto& linear, int32_t count, auto& lab) {
        Part<int32_t> compressed;
        Compress(m_matrix, m_white, linear, count, compressed);
        EncodeLab16(compressed, count, lab);
    });
}

std::array<uint8_t, 3> LabConverter::LabToRgb8(int32_t lightness, int32_t a, int32_t b) const {
    const int32_t y = (lightness + kLightnessOffset) * 16 / kLightnessFactor;
    const int32_t relative[] = {Expand(y + a / kAFactor), Expand(y), Expand(y - b / kBFactor)};
    int64_t xyz[3];
    // `m_white` holds 65536 x 4095. The 4096 taken out here comes back with `m_inverse`, and the
    // shift by 16 below leaves linear samples of 0 ... 4095.
    for (int i = 0; i < 3; ++i) xyz[i] = (MultiplyFixed(relative[i], m_white[i]) + 2047) >> 12;
    std::array<uint8_t, 3> rgb;
    for (int i = 0; i < 3; ++i) {
        const int64_t linear = (m_inverse[i * 3] * xyz[0] + m_inverse[i * 3 + 1] * xyz[1] +
                                m_inverse[i * 3 + 2] * xyz[2] + 32767) >>
                               16;
        // Colours outside the space end at its limits; the clamp also keeps the index inside the
        // table.
        rgb[i] = m_encode[std::clamp<int64_t>(linear, 0, 4095)];
    }
    return rgb;
}

template <class Sample>
void LabConverter::ConvertLabToRgb8(const Rows<const Sample>& in, const Rows<uint8_t>& out) const {
    // Brings both depths to 16.16 of an 8-bit sample. An a of 129 in 8 bits and of 33024 in 16
    // bits both become 65536, which is 1.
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

void LabConverter::ConvertRgb16ToLab16(const Rows<const uint16_t>& in,
                                       const Rows<uint16_t>& out) const {
    ConvertParts(in, m_decode16.data(), out, [&](const auto& linear, int32_t count, auto& lab) {
        std::array<int32_t, kPartPixels> isDoubtful;
        EstimateDeepLab(m_toXyz, linear, count, lab, isDoubtful.data());
        for (int32_t x = 0; x < count; ++x) {
            if (!isDoubtful[x]) continue;
            // Starts again from the linear samples, which are still in the buffer, with
            // `std::cbrt` and without the shift by `kDoubt`, and overwrites the estimated levels.
            const Vector3 exact = XyzToLab(
                MultiplyMatrix3x3Vector(m_toXyz, {linear[0][x], linear[1][x], linear[2][x]}));
            for (int i = 0; i < 3; ++i) {
                lab[i][x] = static_cast<uint16_t>(EncodeDeepLab(i, exact[i]));
            }
        }
    });
}

}  // namespace qm
