/*
 * Reads facts from the elements of ICC profiles: which pictures they suit, their gamma, their
 * colorants and their origin. Functions that get an `IccProfile` work on one that is already open
 * and answer with false or nothing when an element doesn't serve. `GetWorkingColorants` and
 * `IsOwnCalibrationProfile` open a path first and have a fixed answer for when that fails. Numbers
 * in profiles are big-endian, so the fields whose values matter are read that way.
 */
#include "engine/color/profile_inspection.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/math/fixed_point.h"
#include "engine/base/math/polynomial_model.h"
#include "engine/color/profile_writer.h"

namespace qm {
namespace {

double RoundToHundredths(double value) { return std::floor(value * 100 + 0.5) / 100; }

bool IsSrgb(const IccProfile& profile) { return profile.GetDescription().starts_with("sRGB"); }

// The exponent of the power that comes nearest to the curve; 1 for curves that are none.
double FitGamma(std::span<const uint8_t> entries) {
    // Needs at least two entries, or the division by `count - 1` fails; `GetProfileGamma` deals
    // with none and one before.
    const size_t count = entries.size() / 2;
    SampleTable samples(1);
    for (size_t i = 0; i < count; ++i) {
        const double x = static_cast<double>(i) / static_cast<double>(count - 1);
        const double y = *ReadField<uint16_t>(entries, i * 2, std::endian::big) / 65535.0;
        // For y = x^g, log y = g * log x, so the gamma is the slope of a line through the
        // logarithms: x = 0.5 and y = 0.2176 give -1.525 / -0.693 = 2.2. Points near 0 are left
        // out, as their logarithms run off to minus infinity.
        if (x > 1e-6 && y > 1e-6) samples.Append(std::array{std::log(x)}, std::log(y));
    }
    PolynomialModel line(0, 1, 1);
    if (!line.Fit(samples)) return 1;
    const double slope = line.Coefficients()[1];
    // A falling curve has a negative slope and so counts as 1, like everything else outside this
    // range.
    return slope > 0.9 && slope < 5 ? RoundToHundredths(slope) : 1;
}

// An element whose bytes were lost begins with zeros in place of its type.
bool HasElements(const IccProfile& profile, std::initializer_list<uint32_t> signatures) {
    return std::ranges::all_of(signatures, [&](uint32_t signature) {
        // Only zero or not is asked, so the byte order doesn't matter. An element too short for a
        // type counts as lost.
        return ReadField<uint32_t>(profile.GetElement(signature), 0).value_or(0) != 0;
    });
}

}  // namespace

bool DescribesPicture(const IccProfile& profile, int channels) {
    // This table suffices for RGB and grey. Without it RGB needs all three colorants and curves,
    // and grey its one curve; for CMYK there is no substitute.
    const bool hasTable = HasElements(profile, {IccSignature("A2B0")});
    switch (profile.header.colorSpace) {
        case kRgbSpace:
            return (channels == 1 || channels == 3) &&
                   (hasTable || HasElements(profile, {IccSignature("rXYZ"), IccSignature("gXYZ"),
                                                      IccSignature("bXYZ"), IccSignature("rTRC"),
                                                      IccSignature("gTRC"), IccSignature("bTRC")}));
        case kGreySpace:
            return channels == 1 && (hasTable || HasElements(profile, {IccSignature("kTRC")}));
        case kCmykSpace:
            return channels == 4 && hasTable;
        default:
            return false;
    }
}

std::optional<float> GetProfileGamma(const IccProfile& profile) {
    // The sRGB curve has the exponent 2.4 but starts with a straight piece, and as a whole comes
    // close to a power of 2.2. Its parametric form would give 2.4 below.
    if (IsSrgb(profile)) return 2.2f;
    // The green curve speaks for the whole profile; red, blue and the grey kTRC aren't looked at.
    FieldReader reader(profile.GetElement(IccSignature("gTRC")), std::endian::big);
    const uint32_t type = reader.Read<uint32_t>();
    reader.Skip(4);
    if (type == IccSignature("para")) {
        const uint16_t function = reader.Read<uint16_t>();
        reader.Skip(2);
        const Fixed gamma = reader.Read<Fixed>();
        // Functions 0 to 4 all have the exponent as their first parameter, so one read serves for
        // each. Other kinds are unknown and give no gamma.
        if (reader.Failed() || function > 4) return std::nullopt;
        return static_cast<float>(FixedToDouble(gamma));
    }
    const uint32_t count = reader.Read<uint32_t>();
    if (type != IccSignature("curv") || reader.Failed()) return std::nullopt;
    // By the ICC format a curve without entries is the identity.
    if (count == 0) return 1.0f;
    // Widened before it is doubled: in 32 bits, 0x80000001 * 2 would wrap to 2, and a damaged
    // count would pass as a tiny table.
    const std::span<const uint8_t> entries = reader.ReadBytes(size_t{count} * 2);
    if (reader.Failed()) return std::nullopt;
    // A single entry isn't a point of the curve but the exponent in 256ths: 563 / 256 = 2.199,
    // rounded to 2.2.
    if (count == 1) {
        const uint16_t gamma = *ReadField<uint16_t>(entries, 0, std::endian::big);
        return static_cast<float>(RoundToHundredths(gamma / 256.0));
    }
    return static_cast<float>(FitGamma(entries));
}

// Tells whether the curve itself is a plain power or the identity. Tables and functions with
// further parameters are merely approximated by one exponent.
bool FollowsItsGamma(const IccProfile& profile) {
    FieldReader reader(profile.GetElement(IccSignature("gTRC")), std::endian::big);
    const uint32_t type = reader.Read<uint32_t>();
    reader.Skip(4);
    if (type == IccSignature("para")) return reader.Read<uint16_t>() == 0;  // the kind of function
    return type == IccSignature("curv") && reader.Read<uint32_t>() <= 1;    // the entries
}

std::optional<std::array<float, 3>> ReadXyzElement(const IccProfile& profile, uint32_t signature) {
    // Type and reserved bytes take 8, three numbers of 4 bytes the other 12. The exact size keeps
    // the reads at 8, 12 and 16 inside the element, so they need no check.
    constexpr size_t kElementSize = 20;
    const std::span<const uint8_t> element = profile.GetElement(signature);
    if (element.size() != kElementSize) return std::nullopt;
    std::array<float, 3> xyz;
    for (int i = 0; i < 3; ++i) {
        const Fixed value = *ReadField<Fixed>(element, 8 + 4 * i, std::endian::big);
        xyz[i] = static_cast<float>(FixedToDouble(value));
    }
    return xyz;
}

std::optional<ColorMatrix::Colorants> ReadProfileColorants(const IccProfile& profile) {
    ColorMatrix::Colorants colorants;
    constexpr std::array kSignatures{IccSignature("rXYZ"), IccSignature("gXYZ"),
                                     IccSignature("bXYZ")};
    for (int i = 0; i < 3; ++i) {
        const auto xyz = ReadXyzElement(profile, kSignatures[i]);
        // One unreadable colorant discards all three, so a caller never gets a partly filled
        // matrix.
        if (!xyz) return std::nullopt;
        colorants[i] = *xyz;
    }
    return colorants;
}

ColorMatrix::Colorants GetWorkingColorants(const std::string& path) {
    if (const auto profile = ColorProfile(path).Open()) {
        if (const auto colorants = ReadProfileColorants(*profile)) return *colorants;
    }
    // One XYZ triple for each primary, red first, in the order of `ReadProfileColorants`. The Y
    // values 0.3111, 0.6257 and 0.0632 add up to 1, the luminance of white.
    return {
        {{0.6097f, 0.3111f, 0.0195f}, {0.2053f, 0.6257f, 0.0609f}, {0.1492f, 0.0632f, 0.7446f}}};
}

bool IsOwnCalibrationProfile(const std::string& path) {
    const auto profile = ColorProfile(path).Open();
    if (!profile) return false;
    const std::span<const uint8_t> rights = profile->GetElement(IccSignature("cprt"));
    // Covers the raw bytes of the element, its type included, and takes the length from the span,
    // since the text needn't end with a zero. The name may stand anywhere in it.
    const std::string_view text(reinterpret_cast<const char*>(rights.data()), rights.size());
    const std::string_view maker = "Harrowdel";
    return text.find(maker) != text.npos;
}

// The path isn't checked here; what happens with a file that can't be read is up to
// `CreateIcmTransform`.
std::shared_ptr<const IcmTransform> CreateTransformToLab(const std::string& path, int32_t intent) {
    return CreateIcmTransform(ColorProfile(path), GetLabProfile(), intent);
}

}  // namespace qm
