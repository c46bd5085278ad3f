#include "engine/color/profile_writer.h"

#include <algorithm>
#include <ctime>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/math/matrix.h"
#include "engine/base/math/table_math.h"
#include "engine/color/color_matrix.h"
#include "engine/color/icc_elements.h"
#include "engine/color/lab_converter.h"

namespace qm {
namespace {

constexpr uint32_t kDescription = IccSignature("desc");
constexpr uint32_t kCopyright = IccSignature("cprt");
constexpr uint32_t kWhitePoint = IccSignature("wtpt");
constexpr std::array<uint32_t, 3> kColorants{IccSignature("rXYZ"), IccSignature("gXYZ"),
                                             IccSignature("bXYZ")};
constexpr std::array<uint32_t, 3> kCurves{IccSignature("rTRC"), IccSignature("gTRC"),
                                          IccSignature("bTRC")};

IccHeader MakeHeader(uint32_t deviceClass, uint32_t colorSpace, uint32_t connectionSpace) {
    IccHeader header;
    header.preferredCmm = IccSignature("Lino");
    header.deviceClass = deviceClass;
    header.colorSpace = colorSpace;
    header.connectionSpace = connectionSpace;
    header.platform = IccSignature("MSFT");
    header.manufacturer = IccSignature("MSFT");
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    const int fields[] = {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                          local.tm_hour,        local.tm_min,     local.tm_sec};
    std::ranges::copy(fields, header.date.begin());
    return header;
}

Vector3 ToXyz(const Chromaticity& color) {
    return {color.x / color.y, 1.0, (1.0 - color.x - color.y) / color.y};
}

// The grid of a calibration as look-up table: relative XYZ on a scale to 2, Lab on that of 16 bits.
std::vector<uint16_t> ConvertGrid(const CalibrationProfileData& data) {
    constexpr std::array<double, 3> kLabScale{65536, 32768, 32768};
    constexpr std::array<double, 3> kLabOffset{0, 1, 1};
    std::vector<uint16_t> grid(data.grid.size());
    for (size_t i = 0; i < grid.size(); ++i) {
        const double value = data.isLab ? (data.grid[i] + kLabOffset[i % 3]) * kLabScale[i % 3]
                                        : data.grid[i] * 32768;
        grid[i] = static_cast<uint16_t>(std::clamp(value + 0.5, 0.0, 65535.0));
    }
    return grid;
}

// XYZ under D50 of one node of the grid.
Vector3 GetColorant(const CalibrationProfileData& data, size_t node) {
    const auto color = data.grid.subspan(node * 3, 3);
    const auto white = data.grid.last(3);
    Vector3 xyz;
    if (data.isLab) {
        xyz = LabConverter::LabToXyz({color[0] * 100, color[1] * 128, color[2] * 128});
    } else {
        for (int i = 0; i < 3; ++i) xyz[i] = white[i] > 0 ? color[i] / white[i] : 0;
    }
    for (int i = 0; i < 3; ++i) xyz[i] = std::max(xyz[i] * kD50White[i], 0.0);
    return xyz;
}

}  // namespace

const ColorProfile& GetLabProfile() {
    static const ColorProfile labProfile = [] {
        IccProfile profile;
        profile.header = MakeHeader(kColorSpaceClass, kLabSpace, kLabSpace);
        const std::vector<uint8_t> identity = BuildLut16Element(MakeIdentityLut16(256, 2, 256));
        profile.SetElement(kDescription, BuildDescElement(""));
        profile.SetElement(kWhitePoint, BuildXyzElement(kD50White));
        profile.SetElement(kCopyright, BuildTextElement(""));
        profile.SetElement(IccSignature("A2B0"), identity);
        profile.SetElement(IccSignature("B2A0"), identity);
        return ColorProfile(std::make_shared<const std::vector<uint8_t>>(profile.Serialize()));
    }();
    return labProfile;
}

IccProfile BuildRgbProfile(std::string_view description, const WorkingSpace& space,
                           std::span<const uint16_t> curve) {
    // The primaries in the amounts that make up the white.
    const Vector3 white = ToXyz(space.white);
    Matrix3x3 colorants;
    for (int i = 0; i < 3; ++i) {
        const Vector3 xyz = ToXyz(space.primaries[i]);
        for (int row = 0; row < 3; ++row) colorants[row * 3 + i] = xyz[row];
    }
    const Vector3 amounts =
        MultiplyMatrix3x3Vector(InvertMatrix3x3(colorants).value_or(Matrix3x3{}), white);
    const Matrix3x3 adaptation = BuildAdaptationToD50(white);

    IccProfile profile;
    profile.header = MakeHeader(kDisplayClass, kRgbSpace, kXyzSpace);
    profile.SetElement(kDescription, BuildDescElement(description));
    profile.SetElement(kCopyright, BuildTextElement("No copyright, use freely"));
    profile.SetElement(kWhitePoint, BuildXyzElement(white));
    for (int i = 0; i < 3; ++i) {
        const Vector3 xyz{colorants[i] * amounts[i], colorants[3 + i] * amounts[i],
                          colorants[6 + i] * amounts[i]};
        profile.SetElement(kColorants[i],
                           BuildXyzElement(MultiplyMatrix3x3Vector(adaptation, xyz)));
    }
    const std::vector<uint8_t> response =
        curve.empty() ? BuildGammaElement(space.gamma) : BuildCurveElement(curve);
    for (const uint32_t signature : kCurves) profile.SetElement(signature, response);
    return profile;
}

bool WriteCalibrationProfile(const CalibrationProfileData& data, const std::string& path) {
    constexpr int kCurveEntries = 256;
    const size_t nodes = data.gridNodes;
    if (nodes < 2 || nodes > 255 || data.grid.size() != nodes * nodes * nodes * 3) return false;

    IccProfile profile;
    profile.header = MakeHeader(kInputClass, kRgbSpace, data.isLab ? kLabSpace : kXyzSpace);
    profile.header.attributes[0] = data.transparentOriginal ? 1 : 0;
    profile.SetElement(kDescription, BuildDescElement(SplitPath(path).name));
    profile.SetElement(kWhitePoint, BuildXyzElement(kD50White));
    const std::array<size_t, 3> primaries{(nodes - 1) * nodes * nodes, (nodes - 1) * nodes,
                                          nodes - 1};
    for (int i = 0; i < 3; ++i) {
        profile.SetElement(kColorants[i], BuildXyzElement(GetColorant(data, primaries[i])));
    }
    for (const uint32_t signature : kCurves) {
        profile.SetElement(signature, BuildGammaElement(data.gamma));
    }
    profile.SetElement(kCopyright, BuildTextElement(kCalibrationRights));

    Lut16 lut = MakeIdentityLut16(kCurveEntries, 2, 2);
    lut.gridPoints = data.gridNodes;
    lut.grid = ConvertGrid(data);
    for (int i = 0; i < 3; ++i) {
        if (data.curves[i].size() > 1) {
            ResampleTable16(lut.inputTables[i], 65536, data.curves[i], 65536);
        }
    }
    const std::vector<uint8_t> table = BuildLut16Element(lut);
    profile.SetElement(IccSignature("A2B0"), table);
    profile.SetElement(IccSignature("A2B1"), table);
    return SaveFileAtomically(path, profile.Serialize());
}

}  // namespace qm
